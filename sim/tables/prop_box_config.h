#pragma once
#include <span>

#include "sim/tables/arguments.h"
#include "sim/tables/table.h"

// Loot boxes: their contents, and which ones appear where. Drawing uses the frame's generator: simulation thread only.
namespace sim {

// A group of contents of a box or resource.
struct BoxResItemData {
    std::string Name;
    std::string Nums;
    std::string Qualitites; // pairs of quality id and weight
    RECORD(BoxResItemData, 0, Name, Nums, Qualitites)

    std::vector<int32_t> _Nums, _Qualitites; // parsed from the text fields
};

struct PropBoxData {
    int32_t Id = 0;
    std::string Name;
    int32_t WaitOpenTime = 0;
    int32_t OpenTime = 0;
    std::vector<BoxResItemData> Items;
    std::string MinCounts;
    std::string MaxCounts;
    std::vector<FixedVector2> PropPoints;
    RECORD(PropBoxData, 0, Id, Name, WaitOpenTime, OpenTime, Items, MinCounts, MaxCounts, PropPoints)

    std::vector<int32_t> _MinCounts, _MaxCounts; // parsed from the text fields
};

struct PropBoxResourceData {
    int32_t Id = 0;
    std::string Name;
    std::string Boxs;
    std::string Weights;
    std::vector<FixedVector3> Points; // possible positions of the boxes
    RECORD(PropBoxResourceData, 0, Id, Name, Boxs, Weights, Points)

    std::vector<int32_t> _boxs, _weights; // parsed from the text fields
};

struct PropBoxRData {
    int32_t Id = 0;
    int32_t Weight = 0;
    int32_t Min = 0;
    int32_t Max = 0;
};

class PropBoxConfig : public SimAsset {
  public:
    std::vector<PropBoxData> PropBoxs;
    std::vector<PropBoxResourceData> PropBoxResources;
    TABLE(PropBoxConfig, PropBoxs, PropBoxResources)

    static void InitConfig(FrameCore& f);
    static const PropBoxData& GetPropBoxData(int32_t boxId);
    static const PropBoxResourceData& GetPropBoxResourceData(int32_t resourceId);

    // Reads a list of id, weight, min and max.
    static void GetPropBoxRList(std::span<const int32_t> list, std::vector<PropBoxRData>& back);
    // The weight is 0 if the id isn't found.
    static PropBoxRData GetPropBoxRData(std::span<const ArgumentValue> list, int32_t id);
    // Draws ids until the list has `count` of them.
    static void GetPropBoxIdList(Frame& f, int32_t count, std::vector<int32_t>& ids,
                                 const std::vector<PropBoxRData>& entries);
    static int32_t GetCountById(const std::vector<int32_t>& ids, int32_t id);
    // Appends `count` ids, drawn from pairs of id and weight.
    static void GetResourceByWeights(Frame& f, int32_t count, std::span<const ArgumentValue> pairs,
                                     std::vector<int32_t>& back);
};

} // namespace sim
