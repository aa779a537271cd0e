#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Modifiers of the tactical prop that an entity carries.
namespace sim {

enum class TacPropertyType : int32_t { CoolDown, ThrowDistance };
ENUM_NAMES(TacPropertyType, CoolDown, ThrowDistance)

struct TacFilter {
    int32_t Id = 0;
    std::string Name; // by which graphs mean it
    TacPropertyType Type{};
    std::string TacIds; // of the tactical props it is for
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(TacFilter, 0, Id, Name, Type, TacIds, FixedValue, Ratio, CorrectedValue)

    std::vector<int32_t> _TacIds; // parsed
};

class TacFilterConfig : public SimAsset {
  public:
    std::vector<TacFilter> Filters;
    TABLE(TacFilterConfig, Filters)

    static void InitConfig(FrameCore& f);
    static const TacFilter& GetFilter(int32_t id);
    // The modifiers of a tactical prop, in table order.
    static const std::vector<const TacFilter*>& GetFilterDIct(int32_t tacId);
    // Cooldown and throw distance of the tactical prop carried; nothing without one.
    static void UpdateAllFilter(ThreadFrameView f, EntityHandle entity);
};

} // namespace sim
