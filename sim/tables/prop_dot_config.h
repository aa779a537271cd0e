#pragma once
#include <span>

#include "sim/tables/arguments.h"
#include "sim/tables/table.h"

// Positions of props and loot boxes in a scene.
namespace sim {

enum class PropDotCreateType : int32_t { OnlyGaming, OnlyMatching, All };
ENUM_NAMES(PropDotCreateType, OnlyGaming, OnlyMatching, All)

struct PropDotData {
    int32_t ResourceId = 0;
    FixedVector3 Point;
    FixedVector3 Angles;
    PropDotCreateType CreateType{};
    RECORD(PropDotData, 0, ResourceId, Point, Angles, CreateType)
};

struct PropBoxDotData {
    int32_t Id = 0;
    FixedVector3 Point;
    FixedVector3 Angles;
    PropDotCreateType CreateType{};
    RECORD(PropBoxDotData, 0, Id, Point, Angles, CreateType)
};

class PropDotConfig : public SimAsset {
  public:
    std::vector<PropDotData> PropDots;
    std::vector<PropBoxDotData> PropBoxDots;
    TABLE(PropDotConfig, PropDots, PropBoxDots)

    static void InitConfig(FrameCore& f);
    static const std::vector<PropDotData>& GetPropDots();
    static const std::vector<PropBoxDotData>& GetPropBoxDots();
    // Draws a value from pairs of value and weight; 0 if nothing can be drawn. Simulation thread only.
    static int32_t GetCount(Frame& f, std::span<const int32_t> pairs);
    static int32_t GetCount(Frame& f, std::span<const ArgumentValue> pairs);
};

} // namespace sim
