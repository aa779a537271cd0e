#include "sim/tables/prop_box_config.h"

#include "sim/model/frame.h"
#include "sim/tables/table_load.h"
#include "sim/tables/weights.h"

namespace sim {
namespace {

TableIndex<PropBoxData> s_propBoxDict;
TableIndex<PropBoxResourceData> s_brDict;
TableStatics s_propBoxStatics(s_propBoxDict, s_brDict);

} // namespace

TABLE_ASSET(PropBoxConfig)

void PropBoxConfig::InitConfig(FrameCore& f) {
    if (s_propBoxDict) return;
    auto table = FindInvariantTable<PropBoxConfig>(f, "PropBoxConfig");
    TableIndex<PropBoxData> boxes = BuildIndex(table, table->PropBoxs, &PropBoxData::Id, [](PropBoxData& data) {
        data._MaxCounts = ParseBarred(data.MaxCounts);
        data._MinCounts = ParseBarred(data.MinCounts);
        for (BoxResItemData& item : data.Items) {
            item._Nums = ParseInts(item.Nums);
            item._Qualitites = ParseInts(item.Qualitites);
        }
    });
    s_brDict = BuildIndex(table, table->PropBoxResources, &PropBoxResourceData::Id, [](PropBoxResourceData& data) {
        data._boxs = ParseBarred(data.Boxs);
        data._weights = ParseBarred(data.Weights);
    });
    s_propBoxDict = std::move(boxes);
}

const PropBoxData& PropBoxConfig::GetPropBoxData(int32_t boxId) {
    return s_propBoxDict.Get(boxId, "PropBoxConfig__GetPropBoxData__error__");
}
const PropBoxResourceData& PropBoxConfig::GetPropBoxResourceData(int32_t resourceId) {
    return s_brDict.Get(resourceId, "PropBoxConfig__GetPropBoxResourceData__error__");
}

void PropBoxConfig::GetPropBoxRList(std::span<const int32_t> list, std::vector<PropBoxRData>& back) {
    for (size_t i = 0; i + 3 < list.size(); i += 4) back.push_back({list[i], list[i + 1], list[i + 2], list[i + 3]});
}

PropBoxRData PropBoxConfig::GetPropBoxRData(std::span<const ArgumentValue> list, int32_t id) {
    for (size_t i = 0; i + 3 < list.size(); i += 4)
        if (ToInt(list[i]) == id) return {id, ToInt(list[i + 1]), ToInt(list[i + 2]), ToInt(list[i + 3])};
    return {id, 0, 0, 0};
}

void PropBoxConfig::GetPropBoxIdList(Frame& f, int32_t count, std::vector<int32_t>& ids,
                                     const std::vector<PropBoxRData>& entries) {
    int32_t cap = 0; // sum of all maxima; also applies to each single entry
    for (const PropBoxRData& entry : entries) cap += entry.Max;
    while (int32_t(ids.size()) != count && int32_t(ids.size()) != cap) {
        int drawn = DrawWeighted(f, int(entries.size()), [&](int i) {
            const PropBoxRData& entry = entries[size_t(i)];
            return GetCountById(ids, entry.Id) < cap ? entry.Weight : 0;
        });
        if (drawn < 0 || int32_t(ids.size()) > count) return LogNothingToDraw("GetPropBoxIdList");
        ids.push_back(entries[size_t(drawn)].Id);
    }
}

int32_t PropBoxConfig::GetCountById(const std::vector<int32_t>& ids, int32_t id) {
    return int32_t(std::count(ids.begin(), ids.end(), id));
}

void PropBoxConfig::GetResourceByWeights(Frame& f, int32_t count, std::span<const ArgumentValue> pairs,
                                         std::vector<int32_t>& back) {
    for (int32_t n = 0; n < count; ++n) {
        int drawn = DrawWeighted(f, int(pairs.size() / 2), [&](int i) { return ToInt(pairs[size_t(i) * 2 + 1]); });
        if (drawn >= 0) back.push_back(ToInt(pairs[size_t(drawn) * 2]));
    }
}

} // namespace sim
