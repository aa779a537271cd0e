#include <gtest/gtest.h>

#include "common/log.h"
#include "lockstep/nav/navigation.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/setup/content_frame.h"

// Checks the game's own content: references between files must exist, and positions on maps must be reachable.
namespace sim::tests {
namespace {

template <class Fn>
void Exists(const std::string& where, Fn&& look) {
    try {
        look();
    } catch (const std::exception& error) {
        ADD_FAILURE() << where << " has an invalid reference: " << error.what();
    }
}
#define EXISTS(expression) Exists(where, [&] { (void)(expression); })

void CheckGraph(int32_t id, const std::string& where) {
    if (id != 0) EXISTS(SdGraphConfig::GetSdGraph(id));
}
void CheckPairs(const std::vector<ArgumentValue>& pairs, const std::string& where) {
    for (size_t i = 0; i < pairs.size(); i += 2) EXISTS(PropConfig::GetPropDataById(ToInt(pairs[i])));
}
void CheckQualities(const std::vector<int32_t>& pairs, const std::string& where) {
    EXPECT_EQ(pairs.size() % 2, 0u) << where;
    for (size_t i = 0; i < pairs.size(); i += 2) EXISTS(QualityConfig::GetQualityDataById(pairs[i]));
}

TEST(Content, TableReferencesExist) {
    ContentFrame l("Harbour");
    AssetRegistry& assets = *l.Assets;
    for (const AvatarData& a : AvatarConfig::RoleDict()) {
        std::string where = a.Name;
        EXPECT_NE(DamageableConfig::GetData(a.DamageableId).Health, 0) << where;
        EXPECT_FALSE(MovableConfig::GetData(a.MoveId).IsNull()) << where;
        EXISTS(AbilityConfig::GetAbilityDataById(a.AbilityId));
        EXISTS(WeaponConfig::GetData(a.DefaultWeaponId));
        for (const ArgumentValue& id : a._WeaponIds) EXISTS(WeaponConfig::GetData(ToInt(id)));
        CheckPairs(a._PropIds, where);
        CheckPairs(a._ExtraProps, where);
        for (int32_t id : a.GraphIds) CheckGraph(id, where);
    }
    CheckGraph(assets.Find<AvatarConfig>("DB/Combat/Invariant/AvatarConfig")->GraphId, "AvatarConfig");
    for (const AbilityData& a : assets.Find<AbilityConfig>("DB/Combat/Invariant/AbilityConfig")->Abilitys) {
        std::string where = a.Name;
        CheckGraph(a.GraphId, where);
        EXISTS(ConditionConfig::GetData(a.ConditionId));
        if (a.IndicatorID > 0) EXISTS(IndicatorConfig::GetIndicatorDataById(a.IndicatorID));
    }
    for (const BuffData& b : assets.Find<BuffConfig>("DB/Combat/Invariant/BuffConfig")->Buffs)
        CheckGraph(b.GraphId, b.Name);
    for (int32_t id : WeaponConfig::AllWeaponIds()) {
        const WeaponData& w = WeaponConfig::GetData(id);
        std::string where = "weapon " + std::to_string(id);
        EXISTS(PropConfig::GetPropDataById(id));
        EXISTS(IndicatorConfig::GetIndicatorDataById(w.IndicatorID));
        for (int32_t graph : w.GraphIds) CheckGraph(graph, where);
        CheckGraph(w.BulletGraphId, where);
    }
    for (const PropData& p : assets.Find<PropConfig>("DB/Combat/Invariant/Prop/PropConfig")->Props) {
        std::string where = p.Name;
        EXPECT_GT(p.Id, 10000) << where;
        if (p.PropType == PropType::Weapon) EXISTS(WeaponConfig::GetData(p.Id));
        if (p.PropType != PropType::Tactical) continue;
        const TacticalPropData& t = TacticalPropConfig::GetData(p.Id);
        EXISTS(ConditionConfig::GetData(t.ConditionId));
        if (t.IndicatorID > 0) EXISTS(IndicatorConfig::GetIndicatorDataById(t.IndicatorID));
        if (t.NeedCreateEntity) EXISTS(PrototypeConfig::GetPrototype(t.PrototypeKey));
        CheckGraph(t.GraphId, where);
    }
    for (const NpcData& n : NpcConfig::NpcLookup()) {
        std::string where = n.Name;
        CheckGraph(n.SdGraphId, where);
        if (n.FallingPropId) EXISTS(ResourceConfig::GetResourceDataById(n.FallingPropId));
        if (n.FallingBoxId) EXISTS(PropBoxConfig::GetPropBoxResourceData(n.FallingBoxId));
    }
    for (const QualityData& q : assets.Find<QualityConfig>("DB/Combat/Invariant/QualityConfig")->Qualities) {
        std::string where = q.Name;
        EXPECT_EQ(q._weights.size() % 3, 0u) << where;
        for (size_t i = 0; i < q._weights.size(); i += 3) EXISTS(PropConfig::GetPropDataById(q._weights[i]));
    }
    auto* boxes = assets.Find<PropBoxConfig>("DB/Combat/Invariant/PropBoxConfig");
    for (const PropBoxData& b : boxes->PropBoxs)
        for (const BoxResItemData& item : b.Items) CheckQualities(item._Qualitites, b.Name);
    for (const PropBoxResourceData& r : boxes->PropBoxResources) {
        std::string where = r.Name;
        std::vector<PropBoxRData> entries;
        PropBoxConfig::GetPropBoxRList(PropBoxConfig::GetPropBoxResourceData(r.Id)._boxs, entries);
        EXPECT_FALSE(entries.empty()) << where;
        for (const PropBoxRData& entry : entries) EXISTS(PropBoxConfig::GetPropBoxData(entry.Id));
    }
    for (const ResourceData& r : assets.Find<ResourceConfig>("DB/Combat/Invariant/ResourceConfig")->Resources)
        for (const ResItemData& item : r.Items) CheckQualities(item._Qualitites, r.Name);
    for (int32_t level = 0; level <= 10; ++level) EXPECT_EQ(AILevelConfig::GetAILevelDataById(level).Level, level);
    EXPECT_NE(assets.Find(AssetId{2}), nullptr) << "settings for path finding";
}

TEST(Content, EveryEventOfGraphsIsListed) { // unlisted events are never raised
    ContentFrame l("Harbour");
    for (const SdNodeClass* each : SdNodeClass::All()) {
        auto memory = std::make_unique<std::byte[]>(each->Size);
        SdNode* node = each->Make(memory.get());
        EXPECT_TRUE(!dynamic_cast<SdEvent*>(node) || each->EventKey() > 0) << each->Name;
        node->~SdNode();
    }
}

class ContentMap : public testing::TestWithParam<std::string> {
  protected:
    void SetUp() override {
        ASSERT_NE(l.Map, nullptr);
        EXPECT_EQ(l.Map->SceneName, GetParam());
        m_mesh = l.Map->FindNavMesh("NavMesh");
        ASSERT_NE(m_mesh, nullptr);
        ASSERT_FALSE(BirthConfig::AllGroups().empty());
    }
    void TearDown() override { EXPECT_EQ(common::SimLog::ErrorCount(), m_errors); }

    template <class Table>
    const Table& OfMap(const std::string& name) {
        return *l.Assets->Find<Table>("DB/Combat/Variable/" + GetParam() + "/" + name);
    }
    void Reach(FixedVector3 point, const std::string& what) const { // reachable from the first spawn point
        const FixedVector2 first = BirthConfig::AllGroups()[0].Points.at(0);
        point.Y = 0;
        EXPECT_TRUE(m_mesh->Contains(point))
            << what << " is not on the navigation mesh: " << ToText(point.X) << ", " << ToText(point.Z);
        std::vector<FixedVector3> path;
        m_mesh->FindPath({first.X, 0, first.Y}, point, NavRegionMask::Default(), path, 256);
        EXPECT_TRUE(!path.empty() && (path.back() - point).SqrLength() < 1)
            << "no path to " << what << ": " << ToText(point.X) << ", " << ToText(point.Z);
    }

    const int64_t m_errors = common::SimLog::ErrorCount();
    ContentFrame l{GetParam()};
    const NavigationMesh* m_mesh = nullptr;
};
INSTANTIATE_TEST_SUITE_P(, ContentMap, testing::ValuesIn(MapNames()), [](const auto& info) { return info.param; });

TEST_P(ContentMap, PlacesCanBeReached) {
    for (const BirthGroupData& g : BirthConfig::AllGroups()) {
        EXPECT_GE(g.Id, 1) << g.Name;
        EXPECT_GE(g.Points.size(), 3u) << g.Name;
        for (FixedVector2 p : g.Points) Reach({p.X, 0, p.Y}, g.Name);
    }
    for (const PropDotData& dot : PropDotConfig::GetPropDots()) {
        std::string where = "PropDotConfig";
        Reach(dot.Point, "a prop");
        EXISTS(ResourceConfig::GetResourceDataById(dot.ResourceId));
    }
    for (const PropBoxDotData& dot : PropDotConfig::GetPropBoxDots()) {
        std::string where = "PropDotConfig";
        Reach(dot.Point, "a box");
        EXISTS(PropBoxConfig::GetPropBoxResourceData(dot.Id));
    }
    EXPECT_FALSE(AirdropConfig::AllPoints().empty());
    for (const AirdropPoint& p : AirdropConfig::AllPoints()) Reach(p.Point, "air drop " + std::to_string(p.Id));
    const auto& config = OfMap<WayPointConfig>("WayPointConfig");
    for (const WayPointData& p : config.WayPointDatas) Reach(p.Point, "way point " + std::to_string(p.Id));
    for (const WayPointPath& path : config.WayPointPaths)
        EXPECT_EQ(WayPointConfig::GetWayPointPath(path.Id).WayPoints.size(), path.WayPoints.size())
            << "path " << path.Id << " has a broken link";
    std::vector<const NpcSpawnData*> spawns;
    NpcSpawnConfig::GetNpcSpawnData(ESpawnType::All, spawns);
    for (const NpcSpawnData* spawn : spawns) {
        std::string where = "spawn " + std::to_string(spawn->Id);
        for (const RandomWeight& id : spawn->IdWeights) EXISTS(NpcConfig::GetNpcData(id.Value));
        for (const RandomWeight& path : spawn->SpawnWeights)
            if (path.Value >= 0) EXISTS(WayPointConfig::GetWayPointPath(path.Value));
    }
}

TEST_P(ContentMap, InteractablesAreReachable) {
    for (const TeleportData& t : InteractionConfig::GetTeleporters()) {
        Reach(t.Point, "teleporter");
        EXPECT_FALSE(t.OutPoints.empty());
        EXPECT_TRUE(t.Count < 1 || !t.OtherPoints.empty()) << "characters beyond Count need OtherPoints";
        for (const auto* exits : {&t.OutPoints, &t.OtherPoints})
            for (const TeleportPointData& exit : *exits)
                // Characters keep their offset from the teleporter, up to its radius.
                for (FixedVector3 side :
                     {FixedVector3{}, FixedVector3{t.Distance, 0, 0}, FixedVector3{-t.Distance, 0, 0},
                      FixedVector3{0, 0, t.Distance}, FixedVector3{0, 0, -t.Distance}})
                    Reach(exit.Point + side, "teleporter exit");
    }
    for (const BoosterData& b : InteractionConfig::GetBoosterDict()) {
        Reach(b.position, "booster");
        CheckGraph(b.graphId, "a booster");
    }
    for (const PropSpawnerData& p : InteractionConfig::GetPropSpawnerDict()) {
        std::string where = "a prop spawner";
        Reach(p.position, where);
        EXISTS(PropConfig::GetPropDataById(p.propId));
    }
    for (const MachineData& m : InteractionConfig::GetMachineDict()) {
        Reach(m.point, "machine");
        CheckGraph(m.graphId, "a machine");
    }
    std::string where = "StaticColliderConfig";
    for (int32_t index : OfMap<StaticColliderConfig>("StaticColliderConfig").StaticColliders)
        EXISTS(l.Map->StaticColliders.at(size_t(index)));
    CheckGraph(PoisonCircleConfig::GetGraphId(), "PoisonCircleConfig");
    EXPECT_GE(PoisonCircleConfig::GetMaxIndex(), 0);
}

// The phase before the fight must be longer than the client's screens. Hero ids must be consecutive from 1001, since
// the ids of skins and death boxes are derived from them.
TEST(Content, PhaseTimesAndHeroIdsMatchTheClient) {
    const struct {
        const char* Map;
        int32_t Ticks;
    } cases[] = {{"Harbour", 240}, {"Quarry", 420}, {"Orchard", 300}};
    for (const auto& c : cases) {
        ContentFrame content(c.Map);
        EXPECT_GE(BirthConfig::BanWaitTime1, c.Ticks) << c.Map;
        EXPECT_GE(BirthConfig::BanInteractTime1, BirthConfig::BanWaitTime1) << c.Map;
        for (int32_t next = 1001; int32_t id : AvatarConfig::AvatarIds()) EXPECT_EQ(id, next++);
    }
}

} // namespace
} // namespace sim::tests
