#include "sim/tables/quality_config.h"

#include "sim/tables/table_load.h"
#include "sim/tables/weights.h"

namespace sim {
namespace {

TableIndex<QualityData> s_qualityDict;
TableStatics s_qualityStatics(s_qualityDict);

// A weight list, divided into groups of (id, weight) or (id, weight, value).
struct Groups {
    std::span<const int32_t> List;
    int Size;
    int Count() const { return int(List.size()) / Size; }
    int32_t Id(int i) const { return List[size_t(i * Size)]; }
    int32_t Weight(int i) const { return List[size_t(i * Size + 1)]; }
    PropInfo Info(int i) const { return {Id(i), List[size_t(i * Size + 2)]}; }
    int Draw(Frame& f) const {
        return DrawWeighted(f, Count(), [&](int i) { return Weight(i); });
    }
};

} // namespace

TABLE_ASSET(QualityConfig)

void QualityConfig::InitConfig(FrameCore& f) {
    if (s_qualityDict) return;
    auto table = FindInvariantTable<QualityConfig>(f, "QualityConfig");
    s_qualityDict = BuildIndex(table, table->Qualities, &QualityData::Id,
                               [](QualityData& data) { data._weights = ParseBarred(data.Weights); });
}

const QualityData& QualityConfig::GetQualityDataById(int32_t qualityId) {
    return s_qualityDict.Get(qualityId, "QualityConfig__GetQualityDataById__error__");
}

int32_t QualityConfig::GetQualityId(Frame& f, std::span<const int32_t> pairs) {
    Groups groups{pairs, 2};
    int drawn = groups.Draw(f);
    return drawn < 0 ? 0 : groups.Id(drawn);
}

void QualityConfig::GetResourceByQuality(Frame& f, int32_t count, std::vector<int32_t>& list, const QualityData& data) {
    Groups groups{data._weights, 2};
    bool repeats = !data.IsMutex || int32_t(data._weights.size()) < 2 * count;
    while (int32_t(list.size()) < count) {
        int drawn = DrawWeighted(f, groups.Count(), [&](int i) {
            bool taken = !repeats && std::find(list.begin(), list.end(), groups.Id(i)) != list.end();
            return taken ? 0 : groups.Weight(i);
        });
        if (drawn < 0) return LogNothingToDraw("GetResourceByQuality");
        list.push_back(groups.Id(drawn));
    }
}

std::vector<int32_t> QualityConfig::GetResourceByQualityId(Frame& f, int32_t count, int32_t qualityId) {
    std::vector<int32_t> list;
    GetResourceByQuality(f, count, list, GetQualityDataById(qualityId));
    return list;
}

void QualityConfig::GetNewResourceByQualityId(Frame& f, int32_t count, int32_t qualityId, std::vector<PropInfo>& back) {
    Groups groups{GetQualityDataById(qualityId)._weights, 3};
    for (int32_t n = 0; n < count; ++n)
        if (int drawn = groups.Draw(f); drawn >= 0) back.push_back(groups.Info(drawn));
}

void QualityConfig::GetTempResourceByQualityId(Frame& f, std::vector<PropInfo>& list, int32_t count, int32_t qualityId,
                                               int32_t limitCount) {
    if (int32_t(list.size()) >= limitCount) return;
    const QualityData& data = GetQualityDataById(qualityId);
    std::vector<int32_t> left = data._weights;
    bool isMutex = data.IsMutex && int32_t(left.size()) >= 3 * count;
    for (int32_t n = 0; n < count && int32_t(list.size()) < limitCount; ++n) GetTemp(f, list, left, isMutex);
}

bool QualityConfig::GetTemp(Frame& f, std::vector<PropInfo>& list, std::vector<int32_t>& triples, bool isMutex) {
    Groups groups{triples, 3};
    int drawn = groups.Count() == 0 ? -1 : groups.Draw(f);
    if (drawn < 0) return true;
    list.push_back(groups.Info(drawn));
    if (isMutex) triples.erase(triples.begin() + drawn * 3, triples.begin() + drawn * 3 + 3);
    return true;
}

bool QualityConfig::InTempPropInfo(const std::vector<PropInfo>& list, int32_t propId) {
    return std::any_of(list.begin(), list.end(), [&](const PropInfo& info) { return info.Id == propId; });
}

} // namespace sim
