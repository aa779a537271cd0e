#pragma once
#include <gtest/gtest.h>

#include "common/json.h"
#include "sim/graphs/sd_graph.h"
#include "sim/model/state_dev.h"
#include "tests/sim/battle_fixture.h"

// Runs small graphs on the characters of a battle:
//     NodeBattle b;
//     b.Node(R"("Class": "SdSetDamage", "Health": 50, "Target": "test.Other")");
//     b.Node(R"("Class": "SdGetNearFoes", "Radius": 9, "Next": "note"},
//               "note": {"Class": "TestNote", "List": "node.Entities")");
namespace sim::tests {

// Provides values that a test has set.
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

// Appends the text of its inputs to Seen.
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
        if (auto* list = List.Get<int32_t>()) {
            note("[");
            for (int32_t value : *list) note(std::to_string(value));
            note("]");
        }
    }
};

// Appends the name of a link to TestNote::Seen, to record the path of a chain.
struct TestLink : SdAction {
    SdIn<SdPortObj<std::string_view>> Link;
    SD_NODE(TestLink, SdAction, Link)
    void Do(const SdContext&) override {
        TestNote::Seen += (TestNote::Seen.empty() ? "" : " ") + std::string(Link.Value());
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

    // Runs a node named "node" on Me. `fields` can define more nodes after it. Returns the text that TestNote
    // collected.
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
    // Runs a node on Me, with all links and outputs wired that aren't in `fields`. Returns the links in the order in
    // which they ran, then the values of the outputs, as in "True Next 7". "Next" is omitted if it is the only link.
    std::string ResultOf(const std::string& fields) {
        size_t from = fields.find(R"("Class": ")") + 10;
        const SdNodeClass* nodeClass = SdNodeClass::Find(fields.substr(from, fields.find('"', from) - from));
        if (!nodeClass) return "no such class";
        auto isFree = [&](const SdNodeClass::Field& field) {
            return fields.find("\"" + std::string(field.Name) + "\"") == fields.npos;
        };
        std::string notes, first;
        auto note = [&](std::string_view field, const std::string& input) {
            std::string name = "note " + std::string(field);
            notes += "}, \"" + name + R"(": {"Class": "TestNote", ")" + input + R"(": "node.)" + std::string(field) +
                     "\"" + (first.empty() ? "" : R"(, "Next": ")" + first + "\"");
            first = name;
        };
        const auto& all = nodeClass->Fields;
        for (auto field = all.rbegin(); field != all.rend(); ++field) {
            if (field->What != SdNodeClass::Field::Kind::Out) continue;
            if (field->Port == &sd::PortTypeOf<SdPortInt>) note(field->Name, "Int");
            if (field->Port == &sd::PortTypeOf<SdPortFP>) note(field->Name, "Number");
            if (field->Port == &sd::PortTypeOf<SdPortV2>) note(field->Name, "V2");
            if (field->Port == &sd::PortTypeOf<SdPortV3>) note(field->Name, "V3");
            if (field->Port == &sd::PortTypeOf<SdPortEntity>) note(field->Name, "Entity");
            if (field->Port == &sd::PortTypeOf<SdPortList>) note(field->Name, "List");
        }
        std::vector<std::string> links;
        for (const auto& field : all)
            if (field.What == SdNodeClass::Field::Kind::Link && isFree(field)) links.emplace_back(field.Name);
        bool hasNext = std::find(links.begin(), links.end(), "Next") != links.end();
        std::string text = fields, linkNodes;
        for (const std::string& link : links) {
            text += ", \"" + link + R"(": "to )" + link + "\"";
            linkNodes +=
                R"(}, "to )" + link + R"(": {"Class": "TestLink", "Link": ")" + (links.size() > 1 ? link : "") + "\"";
            if (!first.empty() && (!hasNext || link == "Next")) linkNodes += R"(, "Next": ")" + first + "\"";
        }
        std::string seen = Node(text + linkNodes + notes);
        return seen.starts_with(' ') ? seen.substr(1) : seen;
    }
    template <class Component>
    Component& Get(EntityHandle entity) {
        return Frame.Get<Component>(entity);
    }
};

// Joins values, as in "3 (1, 2) other".
template <class... T>
std::string Join(const T&... values) {
    std::string text;
    auto append = [&](const auto& value) {
        if (!text.empty()) text += " ";
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, EntityHandle>)
            text += TestNote::NameOf(value);
        else if constexpr (requires { ToText(value); })
            text += ToText(value);
        else
            text += std::to_string(int64_t(value));
    };
    (append(values), ...);
    return text;
}

// A node and its expected result: the text that TestNote collected, then the result of After.
struct NodeCase {
    const char* Fields;
    const char* Expected;
    std::string (*After)(NodeBattle&) = nullptr;
    void (*Before)(NodeBattle&) = nullptr;
};
template <class Run>
void CheckNodes(std::initializer_list<NodeCase> cases, const Run& run) {
    for (const NodeCase& c : cases) {
        NodeBattle b;
        if (c.Before) c.Before(b);
        std::string seen = run(b, c.Fields);
        if (c.After) seen += (seen.empty() ? "" : " ") + c.After(b);
        EXPECT_EQ(seen, c.Expected) << c.Fields;
    }
}
inline void CheckNodes(std::initializer_list<NodeCase> cases) {
    CheckNodes(cases, [](NodeBattle& b, const char* fields) { return b.Node(fields); });
}
// Like CheckNodes, with NodeBattle::See.
inline void CheckSeen(std::initializer_list<NodeCase> cases) {
    CheckNodes(cases, [](NodeBattle& b, const char* fields) { return b.ResultOf(fields); });
}

} // namespace sim::tests
