#include "sim/tables/birth_config.h"

#include <numeric>

#include "lockstep/assets/map.h"
#include "sim/model/frame.h"
#include "sim/model/poison_circle.h"
#include "sim/tables/table_load.h"
#include "sim/tables/weights.h"

namespace sim {
namespace {

PerScene<std::shared_ptr<const BirthConfig>> s_birthTable;
PerScene<TableIndex<BirthGroupData>> s_birthDict;

// Draws an unused value at random. If all are used, clears `used` and draws from all. Returns -1 if `all` is empty.
int32_t DrawUnused(Frame& f, const std::vector<int32_t>& all, std::vector<int32_t>& used) {
    std::vector<int32_t> left;
    for (int32_t each : all)
        if (std::find(used.begin(), used.end(), each) == used.end()) left.push_back(each);
    if (left.empty()) {
        used.clear();
        left = all;
    }
    return left.empty() ? -1 : left[size_t(f.RNGNext(0, int32_t(left.size())))];
}

} // namespace

TABLE_ASSET(BirthConfig)

void BirthConfig::InitConfig(FrameCore& f) {
    auto table = FindRulesTable<BirthConfig>(f);
    TableIndex<BirthGroupData> groups = BuildIndex(table, table->Groups, &BirthGroupData::Id);
    if (table->Groups.empty()) throw common::DataError(LocationOf(*table, &table->Groups) + ": nobody can start");
    for (const BirthGroupData& group : table->Groups)
        if (group.Points.empty())
            throw common::DataError(LocationOf(*table, &group.Points) + ": nobody can start here");
    s_birthDict = std::move(groups);
    s_birthTable = table;
    Length1 = table->Length;
    GameModel1 = table->GameModel;
    WaitTime1 = table->WaitTime;
    BanInteractTime1 = table->BanInteractTime;
    BanWaitTime1 = table->BanWaitTime;
    RebirthInterval1 = table->RebirthInterval;
    RebirthType1 = table->RebirthType;
    IsAITraining = table->m_IsAITraining;
}

const std::vector<BirthGroupData>& BirthConfig::AllGroups() { return RecordsOf(*s_birthTable, &BirthConfig::Groups); }
const BirthGroupData& BirthConfig::GetData(int32_t groupId) { return s_birthDict->GetOrEmpty(groupId); }

FixedVector2 BirthConfig::GetPoint(int32_t groupId, int32_t index) {
    const BirthGroupData* group = s_birthDict->Find(groupId);
    if (!group) return {};
    if (index < 0 || index >= int32_t(group->Points.size())) throw common::ArgumentOutOfRangeError("index");
    return group->Points[size_t(index)];
}

bool BirthConfig::GetGroups(Frame& f, std::vector<const BirthGroupData*>& list, bool safe) {
    FixedVector2 center;
    FixedNum limit = FixedNum::Max();
    if (safe) {
        EntityHandle entity = f.Global()->PoisonCircleEntity;
        if (!f.Exists(entity)) return false;
        center = f.Get<Pose3D>(entity).Position.XZ();
        limit = f.Get<PoisonCircle>(entity).CurrRadius;
    }
    for (const BirthGroupData& group : AllGroups())
        if (Distance(group.Center, center) <= limit) list.push_back(&group);
    return true;
}

int32_t BirthConfig::GetRandomGroupId(Frame& f, std::vector<int32_t>& used,
                                      const std::vector<const BirthGroupData*>* candidates) {
    std::vector<int32_t> ids;
    if (candidates && !candidates->empty())
        for (const BirthGroupData* group : *candidates) ids.push_back(group->Id);
    else
        for (const BirthGroupData& group : AllGroups()) ids.push_back(group.Id);
    int32_t id = DrawUnused(f, ids, used);
    if (id < 0) LogNothingToDraw("GetRandomGroupId");
    return std::max(0, id);
}

int32_t BirthConfig::GetRandomPointIndex(Frame& f, std::vector<int32_t>& used, int32_t groupId) {
    std::vector<int32_t> indexes(GetData(groupId).Points.size());
    std::iota(indexes.begin(), indexes.end(), 0);
    int32_t index = DrawUnused(f, indexes, used);
    if (index < 0) LogNothingToDraw("GetRandomPointIndex");
    return index;
}

} // namespace sim
