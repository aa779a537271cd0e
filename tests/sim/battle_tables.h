#pragma once
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/graphs/graphs_frame.h"

// Edits a table of the battle, for one test.
namespace sim::tests {

template <class Table, class Edit>
void EditTable(Battle& b, const std::string& name, const Edit& edit) {
    edit(*b.Context.Assets().Find<Table>("Resources/DB/Combat/Invariant/" + name));
    ConfigUtils::Reset();
    b.Context.Scene = nullptr;
    ConfigUtils::InitConfig(b.Frame);
}

// Adds a state graph with these nodes, which may include TestStep. Returns its id.
inline int32_t AddGraph(Battle& b, const std::string& nodes) {
    int32_t id = 0;
    EditTable<SdGraphConfig>(b, "SdGraphConfig", [&](SdGraphConfig& table) {
        id = int32_t(table.SdGraphs.size()) + 1;
        auto graph = std::make_unique<SdGraph>();
        std::string text = "{\"ID\":" + std::to_string(id) + ",\"Nodes\":{" + nodes + "}}";
        graph->Read(common::JsonDocument::Parse(text, "a test's graph").Root());
        const SdGraph* added = graph.get();
        b.Context.Assets().Add(std::move(graph), "Graphs/Test" + std::to_string(id));
        table.SdGraphs.push_back(AssetRef<SdGraph>(added));
        table.Loaded(b.Context.Assets());
    });
    TestStep::Seen.clear();
    TestStep::Does.clear();
    return id;
}

// Adds a state graph that records the names of these events. Heard returns them.
inline int32_t AddListener(Battle& b, std::initializer_list<const char*> events) {
    std::string nodes;
    for (const std::string event : events)
        nodes += (nodes.empty() ? "" : ",") +
                 ("\"" + event + "\":{\"Class\":\"" + event + "\",\"Next\":\"note " + event) + "\"},\"note " + event +
                 "\":{\"Class\":\"TestStep\",\"Text\":\"" + event + "\"}";
    return AddGraph(b, nodes);
}
inline std::vector<std::string> Heard() { return std::exchange(TestStep::Seen, {}); }

} // namespace sim::tests
