#include "sim/setup/references.h"

#include "common/log.h"
#include "lockstep/assets/entity_template.h"
#include "sim/bots/ai_check.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/ai_data.h"
#include "sim/model/component_list.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/equipment_config.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/harm_filter_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/pick_cost_filter_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/recover_filter_config.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"

namespace sim {
namespace {

std::string TextOf(int32_t id) { return std::to_string(id); }
std::string TextOf(const std::string& key) { return key; }

// Checks the references in the fields of one table.
template <class Table>
class Checker {
  public:
    explicit Checker(std::shared_ptr<const Table> table) : m_table(std::move(table)) {}
    const Table* operator->() const { return m_table.get(); }

    template <class Field>
    [[noreturn]] void Fail(const Field& field, const std::string& what) const {
        throw common::DataError(LocationOf(*m_table, &field) + ": " + what);
    }
    // look: a lookup function that throws if the id doesn't exist.
    template <class Field, class Id, class Result>
    void Exists(const Field& field, std::string_view what, const Id& id, Result (*look)(Id)) const {
        ExistsBy(field, what, id, [&] { look(id); });
    }
    template <class Field, class Id, class Fn>
    void ExistsBy(const Field& field, std::string_view what, const Id& id, Fn&& look) const {
        try {
            look();
        } catch (const common::Error&) {
            Fail(field, TableReferences::Missing(what, TextOf(id)));
        }
    }

    // Logs an error but continues loading: for references that may be missing.
    template <class Field>
    void Report(const Field& field, const std::string& what) const {
        SimLog::Error("{0}: {1}", LocationOf(*m_table, &field), what);
    }

    // Logs a warning: for unused names that are probably typing errors.
    template <class Field>
    void Warn(const Field& field, const std::string& what) const {
        SimLog::Warn("{0}: {1}", LocationOf(*m_table, &field), what);
    }

    template <class Field>
    void Graph(const Field& field, int32_t id) const { // 0: no graph
        if (id != 0) Exists(field, "state graph", id, &SdGraphConfig::GetSdGraph);
    }
    void Graph(const int32_t& id) const { Graph(id, id); }
    template <class Field>
    void Prop(const Field& field, int32_t id) const {
        Exists(field, "prop", id, &PropConfig::GetPropDataById);
    }
    void Condition(const int32_t& id) const {
        if (id != 0) Exists(id, "condition", id, &ConditionConfig::GetData);
    }
    void Indicator(const int32_t& id) const {
        if (id > 0) Exists(id, "indicator", id, &IndicatorConfig::GetIndicatorDataById);
    }
    // Pairs of prop and count. A last prop without a count is ignored.
    void PropPairs(const std::string& field, const std::vector<ArgumentValue>& pairs) const {
        for (size_t i = 0; i + 1 < pairs.size(); ++i) {
            int32_t number = Number(field, pairs[i]);
            if (i % 2 == 0) Prop(field, number);
        }
    }
    int32_t Number(const std::string& field, const ArgumentValue& value) const {
        if (!std::holds_alternative<FixedNum>(value)) Fail(field, "expected numbers, found a vector");
        return ToInt(value);
    }
    // Pairs of quality and weight.
    void Qualities(const std::string& field, const std::vector<int32_t>& pairs) const {
        for (size_t i = 0; i + 1 < pairs.size(); i += 2)
            if (pairs[i + 1] > 0) Exists(field, "quality", pairs[i], &QualityConfig::GetQualityDataById);
    }
    void Grants(const LevelGrants& grants) const {
        auto filters = [&]<class Filter>(const std::string& field, const std::vector<int32_t>& ids,
                                         const Filter& (*look)(int32_t)) {
            for (int32_t id : ids) Exists(field, "modifier", id, look);
        };
        filters(grants.HarmFilterIds, grants.HarmIds, &HarmFilterConfig::GetFilter);
        filters(grants.RecoverFilterIds, grants.RecoverIds, &RecoverFilterConfig::GetFilter);
        filters(grants.AvatarFilterIds, grants.AvatarIds, &AvatarFilterConfig::GetFilter);
        filters(grants.WeaponFilterIds, grants.WeaponIds, &WeaponFilterConfig::GetFilter);
        filters(grants.PickCostFilterIds, grants.PickCostIds, &PickCostFilterConfig::GetFilter);
        for (int32_t id : grants.GIds) Graph(grants.GraphIds, id);
    }
    template <class Data>
    void Planners(const AssetRegistry& assets, const Data& data) const {
        for (const AssetId& id : data.GOAPRootGUID) Asset(assets, id, "GOAPRoot");
        for (const AssetId& id : data.GOAPBbiGUID) Asset(assets, id, "AIBlackboardInitializer");
        AICoreSystem::CheckBlackboardKeys(assets, data);
    }

  private:
    void Asset(const AssetRegistry& assets, const AssetId& id, std::string_view className) const {
        if (!id.IsValid()) return;
        const SimAsset* asset = assets.Find(id);
        if (!asset || asset->ClassName() != className)
            Fail(id, (asset ? asset->Path : ToText(id)) + " is no " + std::string(className));
    }

    std::shared_ptr<const Table> m_table;
};

template <class Table>
Checker<Table> Invariant(FrameCore& f, std::string_view name = Table::TypeName) {
    return Checker<Table>(FindInvariantTable<Table>(f, name));
}
template <class Table>
Checker<Table> OfScene(FrameCore& f) {
    return Checker<Table>(FindSceneTable<Table>(f));
}

// Checks that templates have the components that the code creating the entity writes to.
void CheckTemplates(FrameCore& f) {
    auto table = Invariant<PrototypeConfig>(f);
    auto check = [&](const std::string& path, const EntityTemplate* made, std::initializer_list<int> components) {
        if (!made)
            return table.Report(path, "there is no template " + path + ", so entities of this kind can't be created");
        for (int component : components)
            if (!made->Holds(component))
                throw common::DataError(lockstep::LocationOf(*made, "Components") + ": " +
                                        std::string(ComponentRegistry::Get()[component].Name) + " is missing");
    };
    constexpr int pose = ComponentId<Pose3D>, obstacle = ComponentId<Obstacle>, model = ComponentId<ModelContainer>;
    check(table->GeneralPath, PrototypeConfig::GeneralPrototype, {pose});
    check(table->BulletPath, PrototypeConfig::BulletPrototype, {pose, obstacle, model});
    check(table->StateDevBulletPath, PrototypeConfig::StateDevBulletPrototype, {pose, obstacle, model});
    check(table->AvatarPath, PrototypeConfig::AvatarPrototype, {pose});
    check(table->NpcPath, PrototypeConfig::NpcPrototype, {pose});
    check(table->BossPath, PrototypeConfig::BossPrototype, {pose});
    check(table->PoisonCirclePath, PrototypeConfig::PoisonCirclePrototype, {pose, ComponentId<PoisonCircle>});
    check(table->MissilePath, PrototypeConfig::MissilePrototype, {pose});
    check(table->TurretPath, PrototypeConfig::TurretPrototype, {pose});
    for (const ProtoTypeData& data : table->ProtoTypes) check(data.Path, PrototypeConfig::GetPrototype(data.key), {});
}

void CheckCharacters(FrameCore& f) {
    auto avatars = Invariant<AvatarConfig>(f);
    avatars.Graph(avatars->GraphId);
    for (const AvatarData& data : avatars->Avatars) {
        avatars.Exists(data.AbilityId, "ability", data.AbilityId, &AbilityConfig::GetAbilityDataById);
        if (data.DamageableId != 0 && DamageableConfig::GetData(data.DamageableId).Id == 0)
            avatars.Report(data.DamageableId, "there is no health record " + std::to_string(data.DamageableId));
        if (data.MoveId != 0 && MovableConfig::GetData(data.MoveId).IsNull())
            avatars.Report(data.MoveId, "there is no movement record " + std::to_string(data.MoveId));
        avatars.Prop(data.DefaultWeaponId, data.DefaultWeaponId);
        for (const ArgumentValue& id : data._WeaponIds)
            avatars.Prop(data.WeaponIds, avatars.Number(data.WeaponIds, id));
        avatars.PropPairs(data.PropIds, data._PropIds);
        avatars.PropPairs(data.ExtraProps, data._ExtraProps);
        for (int32_t id : data.GraphIds) avatars.Graph(data.GraphId, id);
        avatars.Planners(f.Assets(), data);
    }
    auto levels = Invariant<AvatarLevelConfig>(f);
    for (const AvatarLevelData& data : levels->Levels) levels.Grants(data);
    auto equipment = Invariant<EquipmentConfig>(f);
    for (const EquipmentData& data : equipment->Equipments) equipment.Grants(data);

    auto npcs = Invariant<NpcConfig>(f);
    for (const NpcData& data : npcs->NpcDatas) {
        npcs.Graph(data.SdGraphId);
        if (data.FallingPropId != 0)
            npcs.Exists(data.FallingPropId, "resource", data.FallingPropId, &ResourceConfig::GetResourceDataById);
        npcs.Planners(f.Assets(), data);
    }
}

void CheckItems(FrameCore& f) {
    auto abilities = Invariant<AbilityConfig>(f);
    for (const AbilityData& data : abilities->Abilitys) {
        abilities.Graph(data.GraphId);
        abilities.Condition(data.ConditionId);
        abilities.Indicator(data.IndicatorID);
    }
    auto buffs = Invariant<BuffConfig>(f);
    for (const BuffData& data : buffs->Buffs) buffs.Graph(data.GraphId);
    auto weapons = Invariant<WeaponConfig>(f, "Prop/WeaponConfig");
    for (const WeaponData& data : weapons->Weapons) {
        for (const int32_t& id : data.GraphIds) weapons.Graph(id);
        weapons.Graph(data.BulletGraphId);
    }
    auto props = Invariant<PropConfig>(f, "Prop/PropConfig");
    for (const PropData& data : props->Props) {
        if (data.PropType == PropType::Weapon) props.Exists(data.Id, "weapon", data.Id, &WeaponConfig::GetData);
        if (data.PropType == PropType::Tactical)
            props.Exists(data.Id, "tactical prop", data.Id, &TacticalPropConfig::GetData);
    }
    if (!AvatarConfig::RoleDict().empty() && PropConfig::GetTacVolumeId() < 0)
        props.Fail(props->Props, "avatars need a prop of the type TacVolume");
    auto tacticals = Invariant<TacticalPropConfig>(f, "Prop/TacticalPropConfig");
    for (const TacticalPropData& data : tacticals->TacticalProps) {
        tacticals.Graph(data.GraphId);
        tacticals.Condition(data.ConditionId);
        if (data.NeedCreateEntity && !data.PrototypeKey.empty())
            tacticals.ExistsBy(data.PrototypeKey, "template", data.PrototypeKey,
                               [&] { PrototypeConfig::GetPrototype(data.PrototypeKey); });
    }
}

void CheckKeys(FrameCore& f) {
    auto graphs = Invariant<SdGraphConfig>(f);
    for (size_t i = 1; i < graphs->EventKeys.size(); ++i) // index 0 means no event
        if (!SdNodeClass::Find(graphs->EventKeys[i])) graphs.Warn(graphs->EventKeys[i], "there is no such event");
    for (const ExtraHarmKeyData& data : graphs->ExtraHarmKeys)
        for (const std::string* name : {&data.FixedValueKey, &data.RatioKey, &data.CorrectedValueKey})
            if (!name->empty() && SdGraphConfig::GetVarKey(*name) < 0) graphs.Warn(*name, "there is no such variable");
}

void CheckLoot(FrameCore& f) {
    auto qualities = Invariant<QualityConfig>(f);
    for (const QualityData& data : qualities->Qualities) {
        // The list consists of pairs or triples, and its reader accepts both: one of them must be valid.
        auto unknown = [&](size_t size) -> const int32_t* {
            for (size_t i = 0; i < data._weights.size(); i += size)
                if (!PropConfig::TryGet(data._weights[i])) return &data._weights[i];
            return nullptr;
        };
        size_t count = data._weights.size();
        if (count % 2 != 0 && count % 3 != 0) qualities.Fail(data.Weights, "the last group is too short");
        const int32_t* id = count % 3 == 0 ? unknown(3) : unknown(2);
        if (id && (count % 6 != 0 || unknown(2))) qualities.Prop(data.Weights, *id);
    }
    auto fruits = Invariant<FruitConfig>(f, "FruitAssetConfig");
    for (const FruitDataInternal& data : fruits->Fruits)
        fruits.ExistsBy(data.PrototypeKey, "template", data.PrototypeKey,
                        [&] { PrototypeConfig::GetPrototype(data.PrototypeKey); });
    auto boxes = Invariant<PropBoxConfig>(f);
    for (const PropBoxData& data : boxes->PropBoxs)
        for (const BoxResItemData& item : data.Items) boxes.Qualities(item.Qualitites, item._Qualitites);
    for (const PropBoxResourceData& data : boxes->PropBoxResources)
        for (size_t i = 0; i + 3 < data._boxs.size(); i += 4)
            boxes.Exists(data.Boxs, "box", data._boxs[i], &PropBoxConfig::GetPropBoxData);
    auto resources = Invariant<ResourceConfig>(f);
    for (const ResourceData& data : resources->Resources)
        for (const ResItemData& item : data.Items) resources.Qualities(item.Qualitites, item._Qualitites);
}

// Each path is used once. If all are taken, an NPC has no path.
bool MayLackPath(const NpcSpawnData& data) {
    int32_t maxCount = 0, paths = 0;
    for (const RandomWeight& count : data.CountWeights)
        if (count.Weight > 0) maxCount = std::max(maxCount, count.Value);
    for (const RandomWeight& path : data.SpawnWeights) paths += path.Weight > 0 && path.Value >= 0;
    return maxCount > paths;
}

void CheckSpawns(FrameCore& f) {
    auto spawns = OfScene<NpcSpawnConfig>(f);
    for (const NpcSpawnData& data : spawns->NpcSpawDatas) {
        for (const RandomWeight& npc : data.IdWeights) // below 0: no NPC
            if (npc.Value >= 0) spawns.ExistsBy(npc.Value, "NPC", npc.Value, [&] { NpcConfig::GetNpcData(npc.Value); });
        for (const auto* weights : {&data.CountWeights, &data.IdWeights})
            if (std::ranges::none_of(*weights, [](const RandomWeight& each) { return each.Weight > 0; }))
                spawns.Warn(*weights, "no Weight is above 0, so no NPC spawns");
        for (const RandomWeight& path : data.SpawnWeights) // below 0: no path
            if (path.Value >= 0) spawns.Exists(path.Value, "way path", path.Value, &WayPointConfig::GetWayPointPath);
    }
    if (AirdropConfig::AllPoints().empty() &&
        std::any_of(spawns->NpcSpawDatas.begin(), spawns->NpcSpawDatas.end(), MayLackPath)) {
        auto airdrops = OfScene<AirdropConfig>(f);
        airdrops.Fail(airdrops->Points, "NPCs without a path need air-drop points");
    }
}

} // namespace

std::string TableReferences::Missing(std::string_view what, const std::string& id) {
    // The graph's file may exist without being listed.
    return common::Format("there is no {0} {1}{2}", what, id, what == "state graph" ? " in SdGraphConfig" : "");
}

void TableReferences::CheckInvariant(FrameCore& f) {
    CheckTemplates(f);
    CheckCharacters(f);
    CheckItems(f);
    CheckLoot(f);
    CheckKeys(f);
    CheckGraphs(f);
}

void TableReferences::CheckScene(FrameCore& f) {
    auto circle = OfScene<PoisonCircleConfig>(f);
    std::vector<int32_t> graphs;
    auto runs = [&graphs](const auto& table, const int32_t& id) {
        table.Graph(id);
        if (id != 0) graphs.push_back(id);
    };
    runs(circle, circle->GraphId);
    auto dots = OfScene<PropDotConfig>(f);
    for (const PropDotData& data : dots->PropDots)
        if (data.ResourceId != 0)
            dots.Exists(data.ResourceId, "resource", data.ResourceId, &ResourceConfig::GetResourceDataById);
    for (const PropBoxDotData& data : dots->PropBoxDots)
        dots.Exists(data.Id, "box group", data.Id, &PropBoxConfig::GetPropBoxResourceData);
    auto zones = OfScene<InteractionConfig>(f);
    for (const BoosterData& data : zones->Boosters) runs(zones, data.graphId);
    for (const MachineData& data : zones->Machines) runs(zones, data.graphId);
    CheckPatrolPaths(std::move(graphs));
    for (const PropSpawnerData& data : zones->PropSpawners) zones.Prop(data.propId, data.propId);
    CheckSpawns(f);
    if (BirthConfig::GameModel1 != GameModel::Versus) return;
    auto versus = OfScene<VersusGameConfig>(f);
    for (const VersusPhase& phase : versus->VersusPhasesConfig)
        if (phase.Score.size() < versus->fruitIDConfig.size()) versus.Fail(phase.Score, "every fruit needs a price");
}

} // namespace sim
