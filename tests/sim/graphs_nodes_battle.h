#pragma once
#include <gtest/gtest.h>

#include "common/json.h"
#include "sim/graphs/sd_graph.h"
#include "sim/model/state_dev.h"
#include "tests/sim/battle_fixture.h"

// Runs small graphs on the characters of a battle.
//     NodeBattle b;
//     b.Node(R"("Class": "SdSetDamage", "Health": 50, "Target": "test.Other")");
//     b.Node(R"("Class": "SdGetNearFoes", "Radius": 9, "Next": "note"}, "note": {"Class": "TestNote", "List":
//     "node.Entities")");
namespace sim::tests {

// Gives what a test has put here.
struct TestInputs : SdAction {
    SdOut<SdPortEntity> Other, Nobody;
    SdOut<SdPortObj<HarmInfo>> Harm;
    SD_NODE(TestInputs, SdAction, Other, Nobody, Harm)

    static inline EntityHandle TheOther;
    static inline HarmInfo TheHarm;
    void Do(const SdContext&) override {
        Other = TheOther;
        Nobody = EntityHandle();
        Harm = TheHarm;
    }
};

// Writes down its inputs, one after the other.
struct TestNote : SdAction {
    SdIn<SdPortInt> Int;
    SdIn<SdPortFP> Number;
    SdIn<SdPortV2> V2;
    SdIn<SdPortV3> V3;
    SdIn<SdPortBool> Bool;
    SdIn<SdPortEntity> Entity;
    SdIn<SdPortList> List;
    SD_NODE(TestNote, SdAction, Int, Number, V2, V3, Bool, Entity, List)

    static inline std::string Seen;
    static inline std::map<EntityHandle, std::string, bool (*)(EntityHandle, EntityHandle)> Names{
        [](EntityHandle a, EntityHandle b) { return a.Raw() < b.Raw(); }};
    static std::string NameOf(EntityHandle entity) {
        auto found = Names.find(entity);
        return found != Names.end() ? found->second : entity ? ToText(entity) : "none";
    }
    void Do(const SdContext&) override {
        auto note = [](const std::string& text) { Seen += (Seen.empty() ? "" : " ") + text; };
        if (Int) note(std::to_string(Int.Value()));
        if (Number) note(ToText(Number.Value()));
        if (V2) note(ToText(V2.Value()));
        if (V3) note(ToText(V3.Value()));
        if (Bool) note(Bool.Value() ? "true" : "false");
        if (Entity) note(NameOf(Entity.Value()));
        if (auto* list = List.Get<EntityHandle>()) {
            note("[");
            for (EntityHandle entity : *list) note(NameOf(entity));
            note("]");
        }
    }
};

struct NodeBattle : Battle {
    explicit NodeBattle(FixedVector3 other = {0, 0, 2}) : Me(Character(0, 1)), Other(Character(1, 2, other)) {
        TestNote::Seen.clear();
        TestNote::Names.clear();
        TestNote::Names[Me] = "me";
        TestNote::Names[Other] = "other";
        TestInputs::TheOther = Other;
        TestInputs::TheHarm = {HarmSource::Weapon, 100, false, WeaponHarmType::Pistol, Me};
    }
    EntityHandle Me, Other; // two characters of different squads

    // The fields of a node named "node", which runs on Me; further nodes may follow. Returns what TestNote wrote.
    std::string Node(const std::string& fields) { return NodeOn(Me, fields); }
    std::string NodeOn(EntityHandle entity, const std::string& fields) {
        SdGraph graph;
        std::string text =
            R"({"ID": 1, "Nodes": {"test": {"Class": "TestInputs", "Next": "node"}, "node": {)" + fields + "}}}";
        graph.Read(common::JsonDocument::Parse(std::move(text), "test").Root());
        SdGraph::Lease copy(graph);
        SdLink::Run((*copy)[0], SdContext(Frame, entity, StateDevInst()));
        return std::exchange(TestNote::Seen, {});
    }
    template <class Component>
    Component& Get(EntityHandle entity) {
        return Frame.Get<Component>(entity);
    }
};

// "3 (1, 2) other"
template <class... T>
std::string Say(const T&... values) {
    std::string text;
    auto say = [&](const auto& value) {
        if (!text.empty()) text += " ";
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, EntityHandle>)
            text += TestNote::NameOf(value);
        else if constexpr (requires { ToText(value); })
            text += ToText(value);
        else
            text += std::to_string(int64_t(value));
    };
    (say(values), ...);
    return text;
}

// A node, and what it leaves behind: what TestNote wrote, then what After says.
struct NodeCase {
    const char* Fields;
    const char* Expected;
    std::string (*After)(NodeBattle&) = nullptr;
    void (*Before)(NodeBattle&) = nullptr;
};
inline void CheckNodes(std::initializer_list<NodeCase> cases) {
    for (const NodeCase& c : cases) {
        NodeBattle b;
        if (c.Before) c.Before(b);
        std::string seen = b.Node(c.Fields);
        if (c.After) seen += (seen.empty() ? "" : " ") + c.After(b);
        EXPECT_EQ(seen, c.Expected) << c.Fields;
    }
}

} // namespace sim::tests
