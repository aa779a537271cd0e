#include <gtest/gtest.h>

#include "common/json.h"
#include "sim/graphs/sd_graph.h"
#include "sim/tables/poison_circle_config.h"
#include "tests/sim/tables/tables_frame.h"

// Loading checks the references from state-graph nodes to tables.
namespace sim::tests {
namespace {

// Loads the small tables with other nodes in the example graph. Node "Reset steps" is in line 12 of its file.
std::string Load(const std::string& nodes) {
    ConfigUtils::Reset();
    auto assets = TableFrame::NewAssets();
    TableFrame t(assets, false);
    std::string text = R"({"ID": 1, "Nodes": {)" + nodes + "}}";
    assets->Find<SdGraph>("Graphs/Example")->Read(common::JsonDocument::Parse(std::move(text), "nodes").Root());
    // Makes the map run the graph.
    assets->Find<PoisonCircleConfig>("DB/Combat/Variable/Small/PoisonCircleConfig")->GraphId = 1;
    std::string error;
    try {
        ConfigUtils::InitConfig(t.Frame);
    } catch (const common::DataError& failure) {
        error = failure.what();
    }
    ConfigUtils::Reset();
    return error.substr(error.rfind('/') + 1);
}

TEST(GraphReferences, InvalidIdsAreReported) {
    const struct {
        const char* Node;
        const char* Error;
    } cases[] = {
        {R"("Class": "SdAddBuff", "BuffId": 1)", ""},
        {R"("Class": "SdAddBuff", "BuffId": 99)", "BuffId: there is no buff 99"},
        {R"("Class": "SdAddBuff")", "BuffId: a buff is needed"},
        {R"("Class": "SdAddGraph")", ""},
        {R"("Class": "SdAddGraph", "GraphID": 7)", "GraphID: there is no state graph 7 in SdGraphConfig"},
        {R"("Class": "SdAddFilter", "Type": "Harm", "id": 99)", "id: there is no modifier 99"},
        {R"("Class": "SdCreateNpc", "WayPathId": 3)", "WayPathId: there is no way path 3"},
        {R"("Class": "SdCreateSpellObj", "SpellId": 18)", ""},
        {R"("Class": "SdCreateSpellObj", "SpellId": 19)", "SpellId: there is no spell 19"},
        {R"("Class": "SdAddProp2", "propIDPort": "Draw.BackValue")", ""}, // the id comes from another node
        {R"("Class": "SdAddProp", "Props": "99999,5")", "Props: there is no prop 99999"},
        {R"("Class": "SdCreateDamageable", "ProtoTypeKey": "No")", "ProtoTypeKey: there is no template No"},
        {R"("Class": "SdDispatchNewbieEvent", "KeyName": "Move")", ""},
        {R"("Class": "SdDispatchNewbieEvent", "KeyName": "Mvoe")",
         "KeyName: there is no control \"Mvoe\": SdGraphConfig lists them as NewbieKeys"},
        {R"("Class": "SdDispatchGameEvent", "KeyName": "Alarm")", ""},
        {R"("Class": "SdDispatchGameEvent", "KeyName": "Alram")", "KeyName: no graph handles the event \"Alram\""},
    };
    for (const auto& each : cases) {
        std::string error = Load(R"("Draw": {"Class": "SdGetFRNG"}, )"
                                 R"("On alarm": {"Class": "SdGameEvent", "KeyName": "Alarm"}, "Reset steps": {)" +
                                 std::string(each.Node) + "}");
        EXPECT_EQ(error, *each.Error ? "Example.json:12: Nodes.Reset steps." + std::string(each.Error) : "")
            << each.Node;
    }
}

} // namespace
} // namespace sim::tests
