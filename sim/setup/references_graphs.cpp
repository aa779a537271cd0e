#include <algorithm>
#include <set>

#include "common/log.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/sd_var_filter_config.h"
#include "sim/model/filter.h"
#include "sim/setup/references.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/arguments.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/harm_filter_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/pick_cost_filter_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/recover_filter_config.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"

// Checks the ids in state-graph nodes. IdFields lists each node field whose lookup fails if the id is missing.
namespace sim {
namespace {

using Field = SdNodeClass::Field;

// A node of a graph, as loaded from its file.
struct GraphNode {
    const SdNodes& Nodes;
    const SdNodes::Layout::Node& At;

    template <class T>
    const T& Get(const Field& field) const {
        return *Nodes.At<T>(At.Offset + field.Offset);
    }
    template <class T>
    const T& Get(std::string_view field) const {
        return Get<T>(*At.Class->FindField(field));
    }
    bool IsWired(std::string_view input) const { return Get<const void*>(input) != nullptr; }
    // Value of a plain field, or constant of an input port; 0 if another node provides it.
    int32_t Int(const Field& field) const {
        if (field.What == Field::Kind::Value) return Get<int32_t>(field);
        const SdPortInt* port = Get<const SdPortInt*>(field);
        return port ? port->Value : 0;
    }
};

void LookUpFilter(FilterType type, int32_t id) {
    switch (type) {
    case FilterType::Harm:
        return void(HarmFilterConfig::GetFilter(id));
    case FilterType::Recover:
        return void(RecoverFilterConfig::GetFilter(id));
    case FilterType::Avatar:
        return void(AvatarFilterConfig::GetFilter(id));
    case FilterType::Weapon:
        return void(WeaponFilterConfig::GetFilter(id));
    case FilterType::SdVar:
        return void(SdVarFilterConfig::GetFilter(id));
    case FilterType::Tac:
        return void(TacFilterConfig::GetFilter(id));
    case FilterType::PickCost:
        return void(PickCostFilterConfig::GetFilter(id));
    }
}

// Lookup functions; each throws if the id doesn't exist.
using Lookup = void (*)(const GraphNode& node, int32_t id);
void Ability(const GraphNode&, int32_t id) { AbilityConfig::GetAbilityDataById(id); }
void Box(const GraphNode&, int32_t id) { PropBoxConfig::GetPropBoxData(id); }
void Buff(const GraphNode&, int32_t id) { BuffConfig::GetBuffDataById(id); }
void Fruit(const GraphNode&, int32_t id) { PrototypeConfig::GetPrototype(FruitConfig::GetData(id).PrototypeKey); }
void Graph(const GraphNode&, int32_t id) { SdGraphConfig::GetSdGraph(id); }
void Modifier(const GraphNode& node, int32_t id) { LookUpFilter(node.Get<FilterType>("Type"), id); }
void Npc(const GraphNode&, int32_t id) {
    if (id > 0) NpcConfig::GetNpcData(id); // below 1: no NPC
}
void Prop(const GraphNode&, int32_t id) { PropConfig::GetPropDataById(id); }
void Resource(const GraphNode&, int32_t id) { ResourceConfig::GetResourceDataById(id); }
// The casting NPC is only known during the battle, so any NPC with the spell will do.
void Spell(const GraphNode&, int32_t id) {
    auto casts = [id](const NpcData& npc) {
        return std::ranges::find(npc.NpcSpells, id, &NpcSpell::SpellId) != npc.NpcSpells.end();
    };
    if (id >= 0 && std::ranges::none_of(NpcConfig::NpcLookup(), casts)) throw common::KeyNotFoundError("no such spell");
}
void Weapon(const GraphNode&, int32_t id) { WeaponConfig::GetData(id); }

struct IdField {
    std::string_view Class, Name, What;
    sim::Lookup Lookup;
    std::string_view NeededWithout = {}; // an id is required unless this input is wired
};
constexpr std::string_view Always = "-";
constexpr IdField IdFields[] = {
    {"SdChangeAbility", "AbilityId", "ability", &Ability},
    {"SdChangeAbility", "AbilityIdPort", "ability", &Ability},
    {"SdAddBuff", "BuffId", "buff", &Buff, Always},
    {"SdRemoveBuffLayer", "BuffId", "buff", &Buff, Always},
    {"SdAddFilter", "id", "modifier", &Modifier},
    {"SdAddFilter", "InputId", "modifier", &Modifier},
    {"SdRemoveFilter", "id", "modifier", &Modifier},
    {"SdRemoveFilter", "InputId", "modifier", &Modifier},
    {"SdGetFilterData", "Id", "modifier", &Modifier, "InputId"},
    {"SdGetFilterData", "InputId", "modifier", &Modifier},
    {"SdAddGraph", "Id", "state graph", &Graph},
    {"SdAddGraph", "GraphID", "state graph", &Graph},
    {"SdCreateEntity", "GraphId", "state graph", &Graph},
    {"SdCreateMissile", "GraphId", "state graph", &Graph},
    {"SdCreateMissile", "InputGraphId", "state graph", &Graph},
    {"SdCreateTurret", "GraphId", "state graph", &Graph},
    {"SdCreateTurret", "InputGraphId", "state graph", &Graph},
    {"SdCreateBullet", "BulletGraphId", "state graph", &Graph},
    {"SdCreateBullet", "BulletId", "bullet", [](const GraphNode&, int32_t) {}, "InputBulletId"},
    {"SdCreateNpc", "NpcId", "NPC", &Npc},
    {"SdCreateNpc", "CreateNpcId", "NPC", &Npc},
    {"SdCreateSpellObj", "SpellId", "spell", &Spell},
    {"SdFallingProp", "Id", "resource", &Resource},
    {"SdInExclusiveWeapon", "WeaponId", "weapon", &Weapon},
    {"SdCreateProp", "PropId", "prop", &Prop},
    {"SdAddProp2", "PropId", "prop", &Prop, "propIDPort"},
    {"SdAddProp2", "propIDPort", "prop", &Prop},
    {"SdCreatePropBox", "BoxId", "box", &Box},
    {"SdCreateDeathDrop", "BoxId", "box", &Box, Always},
    {"SdCreateDeathDrop2", "BoxId", "box", &Box, Always},
    {"SdAddFruit", "FruitId", "fruit", &Fruit, "FruitIdPort"},
    {"SdAddFruit", "FruitIdPort", "fruit", &Fruit},
};

class GraphChecker {
  public:
    // Names of the game events that any graph handles.
    using GameEvents = std::set<std::string>;

    explicit GraphChecker(const SdGraph& graph) : m_graph(graph) {}

    void Check(const GraphNode& node, const GameEvents& handled) const {
        for (const IdField& each : IdFields) {
            if (each.Class != node.At.Class->Name) continue;
            int32_t id = node.Int(*node.At.Class->FindField(each.Name));
            bool isNeeded =
                each.NeededWithout == Always || (!each.NeededWithout.empty() && !node.IsWired(each.NeededWithout));
            if (id == 0 && !isNeeded) continue;
            if (id == 0) Fail(node, each.Name, "a " + std::string(each.What) + " is needed");
            Exists(node, each.Name, each.What, std::to_string(id), [&] { each.Lookup(node, id); });
        }
        for (const Field& field : node.At.Class->Fields) {
            if (field.What != Field::Kind::Value || field.Value != sd::SdValueKind::Key) continue;
            const std::string& name = node.Get<SdVarKey>(field).Name;
            if (!name.empty() && SdGraphConfig::GetVarKey(name) < 0)
                Fail(node, field.Name, "there is no variable \"" + name + "\": SdGraphConfig lists them as VarKeys");
        }
        if (node.At.Class->Name == "SdDispatchNewbieEvent") {
            const auto& key = node.Get<std::string>("KeyName");
            if (SdGraphConfig::GetNewbieKey(key) < 0)
                Fail(node, "KeyName", "there is no control \"" + key + "\": SdGraphConfig lists them as NewbieKeys");
        }
        if (node.At.Class->Name == "SdDispatchGameEvent") {
            const auto& key = node.Get<std::string>("KeyName");
            if (!handled.contains(key)) Fail(node, "KeyName", "no graph handles the event \"" + key + "\"");
        }
        if (node.At.Class->Name == "SdCreateEntity" || node.At.Class->Name == "SdCreateDamageable") {
            const auto& key = node.Get<std::string>("ProtoTypeKey");
            Exists(node, "ProtoTypeKey", "template", key, [&] { PrototypeConfig::GetPrototype(key); });
        }
        if (node.At.Class->Name == "SdAddProp") {
            for (int32_t id : CombatUtils::ParseIntArguments(node.Get<std::string>("Weapons")))
                Exists(node, "Weapons", "prop", std::to_string(id), [&] { Prop(node, id); });
            std::vector<int32_t> pairs = CombatUtils::ParseIntArguments(node.Get<std::string>("Props"));
            for (size_t i = 0; i + 1 < pairs.size(); i += 2)
                Exists(node, "Props", "prop", std::to_string(pairs[i]), [&] { Prop(node, pairs[i]); });
        }
    }

    void CheckPatrolPath(const GraphNode& node) const {
        if (node.At.Class->Name != "SdCreateNpc") return;
        const auto path = node.Get<int32_t>("WayPathId");
        if (path >= 1)
            Exists(node, "WayPathId", "way path", std::to_string(path), [&] { WayPointConfig::GetWayPointPath(path); });
    }

  private:
    [[noreturn]] void Fail(const GraphNode& node, std::string_view field, const std::string& what) const {
        throw common::DataError(LocationOf(m_graph, "Nodes." + node.At.Name + "." + std::string(field)) + ": " + what);
    }
    template <class Fn>
    void Exists(const GraphNode& node, std::string_view field, std::string_view what, const std::string& id,
                Fn&& look) const {
        try {
            look();
        } catch (const common::Error&) {
            Fail(node, field, TableReferences::Missing(what, id));
        }
    }

    const SdGraph& m_graph;
};

} // namespace

void TableReferences::CheckGraphs(FrameCore& f) {
    auto forEachNode = [graphs = FindInvariantTable<SdGraphConfig>(f, "SdGraphConfig"), &f](auto&& fn) {
        for (const AssetRef<SdGraph>& link : graphs->SdGraphs) {
            const auto& graph = static_cast<const SdGraph&>(*f.Assets().Find(link.Id));
            for (const SdNodes::Layout::Node& node : graph.Nodes().GetLayout().Nodes)
                fn(graph, GraphNode{graph.Nodes(), node});
        }
    };
    GraphChecker::GameEvents handled;
    forEachNode([&](const SdGraph&, const GraphNode& node) {
        if (node.At.Class->Name == "SdGameEvent") handled.insert(node.Get<std::string>("KeyName"));
    });
    forEachNode([&](const SdGraph& graph, const GraphNode& node) { GraphChecker(graph).Check(node, handled); });
}

void TableReferences::CheckPatrolPaths(std::vector<int32_t> graphs) {
    for (size_t i = 0; i < graphs.size(); ++i) {
        const SdGraph& graph = SdGraphConfig::GetSdGraph(graphs[i]);
        for (const SdNodes::Layout::Node& at : graph.Nodes().GetLayout().Nodes) {
            const GraphNode node{graph.Nodes(), at};
            GraphChecker(graph).CheckPatrolPath(node);
            for (const IdField& each : IdFields) {
                if (each.Lookup != &Graph || each.Class != at.Class->Name) continue;
                const int32_t id = node.Int(*at.Class->FindField(each.Name));
                if (id != 0 && std::ranges::find(graphs, id) == graphs.end()) graphs.push_back(id);
            }
        }
    }
}

} // namespace sim
