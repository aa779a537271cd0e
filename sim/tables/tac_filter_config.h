#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Modifiers of the tactical prop in an entity's backpack.
namespace sim {

enum class TacPropertyType : int32_t { CoolDown, ThrowDistance };
ENUM_NAMES(TacPropertyType, CoolDown, ThrowDistance)

struct TacFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
    TacPropertyType Type{};
    std::string TacIds; // ids of the tactical props that the modifier applies to
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(TacFilter, 0, Id, Name, Type, TacIds, FixedValue, Ratio, CorrectedValue)

    std::vector<int32_t> _TacIds; // parsed from TacIds
};

class TacFilterConfig : public SimAsset {
  public:
    std::vector<TacFilter> Filters;
    TABLE(TacFilterConfig, Filters)

    static void InitConfig(FrameCore& f);
    static const TacFilter& GetFilter(int32_t id);
    // Modifiers for a tactical prop, in table order.
    static const std::vector<const TacFilter*>& GetFilterDIct(int32_t tacId);
    // Recomputes cooldown and throw distance of the entity's tactical prop. Does nothing if there is none.
    static void UpdateAllFilter(ThreadFrameView f, EntityHandle entity);
};

} // namespace sim
