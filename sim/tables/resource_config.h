#pragma once
#include "sim/tables/table.h"

// Resource groups of the map: positions, and items whose props are drawn by quality.
namespace sim {

struct ResItemData {
    std::string Name;
    std::string Nums;
    std::string Qualitites; // pairs of quality id and weight
    std::vector<FixedVector3> Points;
    RECORD(ResItemData, 0, Name, Nums, Qualitites, Points)

    std::vector<int32_t> _Nums, _Qualitites; // parsed from the text fields
};

struct ResourceData {
    int32_t Id = 0;
    std::string Name;
    std::vector<FixedVector3> CommunalPoints;
    std::vector<ResItemData> Items;
    RECORD(ResourceData, 0, Id, Name, CommunalPoints, Items)
};

class ResourceConfig : public SimAsset {
  public:
    std::vector<ResourceData> Resources;
    TABLE(ResourceConfig, Resources)

    static void InitConfig(FrameCore& f);
    static const ResourceData& GetResourceDataById(int32_t resourceId);
};

} // namespace sim
