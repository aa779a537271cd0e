#include <gtest/gtest.h>

#include "common/content.h"
#include "common/errors.h"
#include "common/json.h"
#include "sim/graphs/sd_graph.h"
#include "sim/model/compare.h"
#include "sim/model/frame.h"
#include "sim/model/state_dev.h"
#include "tests/content_folder.h"

namespace sim::nodes {
namespace {

std::vector<std::string> s_seen;

// A node with every kind of field, which records its inputs.
struct TestProbe : SdAction {
    std::string Text;
    FixedNum Number;
    FixedVector3 Place;
    SdBranchOp Op{};
    SdIn<SdPortInt> Count;
    SdIn<SdPortList> List;
    SdOut<SdPortInt> Twice;
    SdOut<SdPortList> Made;
    std::vector<SdLink> Children;
    SD_NODE(TestProbe, SdAction, Text, Number, Place, Op, Count, List, Twice, Made, Children)

    SdLink Execute(const SdContext& context) override {
        std::string list = List.Get<int32_t>() ? std::to_string(List.Get<int32_t>()->size()) : "none";
        s_seen.push_back(Text + " " + std::to_string(Count.Value()) + " " + list);
        Twice = Count.Value() * 2;
        if (Made) Made->Fill<int32_t>().assign(size_t(Count.Value()), 7);
        for (const SdLink& child : Children) child.Execute(context);
        return SdAction::Execute(context);
    }
};
struct TestNeedy : SdAction {
    SdNeeded<SdPortEntity> Target;
    SD_NODE(TestNeedy, SdAction, Target)
};

} // namespace
} // namespace sim::nodes

namespace sim {
namespace {

std::unique_ptr<SdGraph> Graph(const std::string& json) {
    auto graph = std::make_unique<SdGraph>();
    graph->Read(common::JsonDocument::Parse(json, "g.json").Root());
    return graph;
}
std::unique_ptr<SdGraph> GraphOf(const std::string& nodes) { return Graph("{\"ID\": 1, \"Nodes\": {" + nodes + "}}"); }

// What the TestProbe nodes of the first node's chain record.
std::vector<std::string> Seen(const SdNodes& nodes) {
    static FrameContextUser context{FrameSharedContext::Settings()};
    static Frame frame(context);
    nodes::s_seen.clear();
    SdLink::Run(nodes[0], SdContext(frame, {}, StateDevInst()));
    return nodes::s_seen;
}

constexpr const char* Chain = R"(
    "a": {"Class": "TestProbe", "Text": "a", "Count": 3, "Next": "b"},
    "b": {"Class": "Vorlan.TestProbe", "Text": "b", "Count": "a.Twice", "List": "a.Made", "Children": ["c", "c"]},
    "c": {"Class": "TestProbe", "Text": "c", "Count": "five.SdPortInt", "List": "b.Made"},
    "five": {"Class": "SdDefInt", "Val": 5}
)";
const std::vector<std::string> ChainFinds{"a 3 none", "b 6 3", "c 5 6", "c 5 6"};

TEST(SdGraphReader, EachCopyPassesValuesAlongItsLinks) {
    std::unique_ptr<SdGraph> graph = GraphOf(Chain);
    SdGraph::Lease outer(*graph);
    EXPECT_EQ(Seen(*outer), ChainFinds);
    SdGraph::Lease nested(*graph);
    EXPECT_EQ(Seen(*nested), ChainFinds);
    EXPECT_NE(&*outer, &*nested);
}

TEST(SdGraphReader, ACopyStartsFromTheValuesOfANewOne) {
    // An output that is read before its node has run must not hold the value of an earlier run.
    std::unique_ptr<SdGraph> graph = GraphOf(R"(
        "early": {"Class": "TestProbe", "Text": "early", "Count": "late.Twice", "List": "late.Made", "Next": "late"},
        "late": {"Class": "TestProbe", "Text": "late", "Count": 4})");
    const SdNodes* first = nullptr;
    for (int run = 0; run < 3; ++run) {
        SdGraph::Lease copy(*graph);
        if (!first) first = &*copy;
        EXPECT_EQ(&*copy, first);
        EXPECT_EQ(Seen(*copy), (std::vector<std::string>{"early 0 none", "late 4 none"}));
    }
}

TEST(SdGraphReader, TheCompactFormGivesTheSameGraph) {
    common::JsonDocument text = common::JsonDocument::Parse("{" + std::string(Chain) + "}", "g.json");
    std::string packed = SdGraph::Pack(text.Root());
    std::unique_ptr<SdGraph> graph = Graph("{\"ID\": 1, \"Buffer\": \"" + packed + "\"}");
    EXPECT_EQ(Seen(graph->Nodes()), ChainFinds);
    for (size_t damaged : {size_t(0), size_t(20), packed.size() / 2}) {
        std::string broken = packed;
        broken[damaged] = broken[damaged] == 'A' ? 'B' : 'A';
        EXPECT_THROW(Graph("{\"ID\": 1, \"Buffer\": \"" + broken + "\"}"), common::DataError) << damaged;
    }
}

TEST(SdGraphReader, NamesAreResolvedToIds) {
    common::SetContentFolder(TestContentFolder);
    std::unique_ptr<SdGraph> graph = GraphOf(R"(
        "by name": {"Class": "SdAddBuff", "BuffId": "Shielded"},
        "by number": {"Class": "SdAddBuff", "BuffId": 3},
        "a list": {"Class": "SdAddProp", "Props": [[31001, 60], [33001, 2]]})");
    const SdNodes::Layout& layout = graph->Nodes().GetLayout();
    auto at = [&]<class T>(int node, std::string_view field, T) {
        const SdNodes::Layout::Node& each = layout.Nodes[size_t(node)];
        return *graph->Nodes().At<T>(each.Offset + each.Class->FindField(field)->Offset);
    };
    EXPECT_EQ(at(0, "BuffId", int32_t()), 3);
    EXPECT_EQ(at(1, "BuffId", int32_t()), 3);
    EXPECT_EQ(at(2, "Props", std::string()), "31001,60,33001,2");
}

TEST(SdGraphReader, ErrorsNameTheirPlace) {
    struct Case {
        const char* Nodes;
        const char* Error;
    };
    for (Case c : {
             Case{R"("a": {"Class": "Nothing"})", "Nodes.a.Class: there is no node class Nothing"},
             Case{R"("a": {"Class": "TestProbe", "Speed": 1})", "Nodes.a.Speed: TestProbe has no such field"},
             Case{R"("a": {"Class": "TestProbe", "Next": "b"})", "Nodes.a.Next: there is no node \"b\""},
             Case{R"("a": {"Class": "TestProbe", "Op": "Equal"})", "Nodes.a.Op"},
             Case{R"("a": {"Class": "TestProbe", "Count": 1.5})", "Nodes.a.Count"},
             Case{R"("a": {"Class": "TestProbe", "Count": "a"})", "written as \"Node.Output\""},
             Case{R"("a": {"Class": "SdAddBuff", "BuffId": "Slwo"})", "Nodes.a.BuffId: there is no buff \"Slwo\""},
             Case{R"("a": {"Class": "TestProbe", "Count": "a.Count"})", "TestProbe has no output Count"},
             Case{R"("a": {"Class": "TestProbe", "Count": "a.Made"})", "another kind of value"},
             Case{R"("a": {"Class": "TestProbe", "List": [1]})", "only another node's output fits here"},
             Case{R"("a": {"Class": "TestProbe", "Twice": 1})", "an output isn't set here"},
             Case{R"("a": {"Class": "TestNeedy"})", "Nodes.a: the input Target is needed"},
             Case{R"("a": {"Class": "TestProbe", "Next": "b"}, "b": {"Class": "TestProbe", "Next": "c"},
                     "c": {"Class": "TestProbe", "Next": "b"})",
                  "Nodes.c.Next: it leads back to where it comes from"},
         })
        try {
            GraphOf(c.Nodes);
            ADD_FAILURE() << c.Nodes;
        } catch (const common::DataError& error) {
            EXPECT_NE(std::string(error.what()).find(c.Error), std::string::npos) << error.what();
        }
}

TEST(SdGraphReader, EveryClassCanBeReadWithoutFields) {
    for (const SdNodeClass* each : SdNodeClass::All()) {
        std::string nodes = "\"a\": {\"Class\": \"" + std::string(each->Name) + "\"";
        bool isNeedy = false;
        for (const auto& field : each->Fields) isNeedy |= field.What == SdNodeClass::Field::Kind::Needed;
        if (isNeedy) continue;
        EXPECT_NO_THROW(GraphOf(nodes + "}")) << each->Name;
    }
}

} // namespace
} // namespace sim
