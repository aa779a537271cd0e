#include <gtest/gtest.h>

#include "common/json.h"
#include "common/log.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/state_dev.h"
#include "sim/tables/config_utils.h"
#include "tests/content_folder.h"
#include "tools/battle/local_battle.h"

// A graph that handles every event and fails each time, on every entity of a whole battle.
namespace sim::tests {

struct TestFault : SdAction {
    SD_NODE(TestFault, SdAction)
    static inline bool Fails = false;
    static inline int Runs = 0;
    void Do(const SdContext&) override {
        ++Runs;
        if (Fails) throw common::InvalidOperationError("on purpose");
    }
};

namespace {

constexpr int32_t GraphId = 9001;

// A node for every event, with the failing node behind each of its links.
std::string Nodes() {
    std::string nodes = R"("fault": {"Class": "TestFault"})";
    for (const SdNodeClass* each : SdNodeClass::All()) {
        if (each->EventKey() < 1) continue;
        nodes += ", \"" + std::string(each->Name) + R"(": {"Class": ")" + std::string(each->Name) + "\"";
        for (const SdNodeClass::Field& field : each->Fields)
            if (field.What == SdNodeClass::Field::Kind::Link)
                nodes += ", \"" + std::string(field.Name) + R"(": "fault")";
        if (each->FindField("ExecuteNum")) nodes += R"(, "ExecuteNum": 1000)"; // repeats all the time
        nodes += "}";
    }
    return nodes;
}

// Adds the graph to the tables during its lifetime.
class AddedGraph {
  public:
    explicit AddedGraph(Frame& frame) : m_frame(frame), m_assets(frame.Context().Config().Assets) {
        static const SdGraph* s_graph = nullptr; // kept, since the assets are shared by the whole process
        if (!s_graph) {
            auto graph = std::make_unique<SdGraph>();
            std::string text = R"({"ID": )" + std::to_string(GraphId) + R"(, "Nodes": {)" + Nodes() + "}}";
            graph->Read(common::JsonDocument::Parse(text, "a test's graph").Root());
            s_graph = graph.get();
            m_assets->Add(std::move(graph), "Graphs/Fault");
        }
        Table().SdGraphs.push_back(AssetRef<SdGraph>(s_graph));
        Reload();
    }
    ~AddedGraph() {
        Table().SdGraphs.pop_back();
        Reload();
    }

  private:
    SdGraphConfig& Table() { return *m_assets->Find<SdGraphConfig>("DB/Combat/Invariant/SdGraphConfig"); }
    void Reload() {
        Table().Loaded(*m_assets);
        ConfigUtils::Reset();
        m_frame.Context().Scene = nullptr;
        ConfigUtils::InitConfig(m_frame);
    }
    Frame& m_frame;
    std::shared_ptr<AssetRegistry> m_assets;
};

std::vector<uint64_t> Checksums(const std::string& mode, bool fails) {
    tools::BattleOptions options;
    options.Mode = mode;
    options.Players = 12;
    options.Team = 2;
    options.Seed = 5;
    tools::LocalBattle battle(options);
    AddedGraph graph(battle.Frame());
    TestFault::Fails = fails;
    TestFault::Runs = 0;

    std::vector<uint64_t> sums;
    for (int tick = 0; tick < 30 * 60 * 10 && !battle.IsOver(); ++tick) {
        battle.Tick();
        for (auto [entity, container] : battle.Frame().All<StateDevContainer>()) {
            bool isThere = false;
            for (auto [id, inst] : battle.Frame().Resolve(container->StateDevDict)) isThere |= inst.Id == GraphId;
            if (!isThere) StateDevSystem::AddStateDev(battle.Frame(), entity, GraphId, 0);
        }
        if (tick % 30 == 0) sums.push_back(battle.Frame().Checksum());
    }
    EXPECT_TRUE(battle.IsOver());
    EXPECT_GT(TestFault::Runs, 10'000);
    return sums;
}

TEST(FailingGraph, DoesNotChangeTheRestOfTheBattle) {
    SetContentFolder(SourceContentFolder);
    for (const std::string mode : {"battle", "versus"}) {
        std::vector<uint64_t> sound = Checksums(mode, false);
        common::SimLog::Init(nullptr, nullptr, nullptr, nullptr);
        std::vector<uint64_t> failing = Checksums(mode, true);
        common::SimLog::Reset();
        EXPECT_GT(sound.size(), 60u);
        EXPECT_TRUE(sound == failing) << mode;
    }
}

} // namespace
} // namespace sim::tests
