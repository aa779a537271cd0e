#include "engine/scene/template.h"

#include <gtest/gtest.h>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/scene.h"
#include "engine/scene/ui_event.h"
#include "tests/engine/temp_content.h"

namespace engine {
namespace {

enum class Shape : uint8_t { Round, Square };
ENUM_NAMES(Shape, Round, Square)

struct Sign : Component {
    std::string text;
    Color color;
    Shape shape = Shape::Round;
    uint8_t small = 0;
    int Calls = 0;
    void SetText(const std::string& to) { text = to; }
    void Call() { ++Calls; }
};
COMPONENT(Sign, Component, text, color, shape, small, SetText, Call)

struct Board : Component {
    Ref<Sign> title;
    Ref<Object> row;
    std::vector<int> steps{1};
    UIEvent<> onClick;
    UIEvent<const std::string&> onText;
};
COMPONENT(Board, Component, title, row, steps, onClick, onText)

struct Named { // methods of a second base class can be bound, too
    std::string alias;
    void Rename(std::string_view to) { alias = to; }
};
struct Mixed : Component, Named {};
COMPONENT(Mixed, Component, alias, Rename)

struct Templates : testing::Test {
    TempContent Content;
    void TearDown() override { Scene::Quit(); }
};

TEST_F(Templates, FillFieldsReferencesAndEvents) {
    Content.Write("UI/Kit.json", R"({
        "Label": {"Name": "Label", "Sign": {"text": "plain", "color": "#102030"}},
        "Row": {"Name": "Row", "Children": [{"Template": "UI/Kit|Label"}]}})");
    Content.Write("Packages/Board.json", R"t({"Name": "Board", "Layer": 5, "Rotation": [0, 90, 0],
        "Board": {"title": "#Top/Title", "row": "UI/Kit|Row", "steps": [3, 4],
                  "onClick": ["#Title.Call", "#Title.SetText(clicked)"], "onText": ["#.Rename", "#Title.Call"]},
        "Mixed": "first field",
        "Children": [{"Name": "Top", "Children": [
            {"Template": "UI/Kit|Label", "Name": "Title", "Sign": {"shape": "Square"}}]}],
        "Set": {"Title": {"Active": false, "Scale": 2}}})t");
    Object& made = Instantiate(Template("Assets/Packages/Board.prefab"));
    Board& board = *made.Get<Board>();
    Sign& title = *board.title;
    EXPECT_EQ(&title.Owner(), made.Find("Top/Title"));
    EXPECT_EQ(title.text, "plain");
    EXPECT_EQ(title.color, (Color{0x10, 0x20, 0x30, 255}));
    EXPECT_EQ(title.shape, Shape::Square);
    EXPECT_FALSE(title.Owner().IsActive());
    EXPECT_EQ(made.Layer, 5);
    EXPECT_EQ(board.steps, (std::vector{3, 4}));
    EXPECT_EQ(Instantiate(*board.row, &made).Find("Label")->Get<Sign>()->text, "plain");
    board.onClick.Raise();
    EXPECT_EQ(title.Calls, 1);
    EXPECT_EQ(title.text, "clicked");
    board.onText.Raise("given");
    EXPECT_EQ(made.Get<Mixed>()->alias, "given");
    EXPECT_EQ(title.Calls, 2);
    EXPECT_NE(made.Get<Named>(), nullptr);
}

TEST_F(Templates, RepeatExpandsListItems) {
    const std::unique_ptr<Object> made(&ReadTemplate(R"t({
        "Board": {"onClick": [{"Repeat": [2, 4], "Each": "#Row{n}.SetText({n} of 4)"}], "steps": [7, {"Repeat": 2, "Each": 8}]},
        "Children": [{"Name": "Row1"}, {"Repeat": [2, 4], "Each": {"Name": "Row{n}", "Sign": {}}}, {"Name": "Foot"}]})t",
                                                     "t"));
    Board& board = *made->Get<Board>();
    board.onClick.Raise();
    EXPECT_EQ(board.steps, (std::vector{7, 8, 8}));
    std::string found;
    for (const Object* child : made->Children()) {
        const Sign* sign = child->Get<Sign>();
        found += child->Name + (sign ? ": " + sign->text : "") + "; ";
    }
    EXPECT_EQ(found, "Row1; Row2: 2 of 4; Row3: 3 of 4; Row4: 4 of 4; Foot; ");
}

TEST_F(Templates, ErrorsNameFileLineAndField) {
    Content.Write("Bad.json", "{\n\"Sign\": {\"txt\": 1}}");
    Content.Write("Loop.json", R"({"Template": "Loop"})");
    std::string folder = common::ContentFolder();
    std::pair<std::string, std::string> cases[] = {
        {R"({"Sgn": {}})", "t:1: Sgn: no component class Sgn"},
        {R"({"Sign": {"txt": "a"}})", "t:1: Sign.txt: Sign has no such field"},
        {"{\n\"Sign\": {\"color\": \"red\"}}", "t:2: Sign.color: no colour named red"},
        {R"({"Sign": {"color": "#12"}})", "t:1: Sign.color: expected \"#RRGGBB\", \"#RRGGBBAA\" or a colour's name"},
        {R"({"Sign": {"shape": "Oval"}})", "t:1: Sign.shape: expected one of Round, Square"},
        {R"({"Layer": "Nowhere"})", "t:1: Layer: no such layer"},
        {R"({"Rect": ["Middle", 1]})", "t:1: Rect[0]: no such place in a rectangle"},
        {R"({"Board": {"title": "#Top"}})", "t:1: Board.title: no object #Top in this template"},
        {R"({"Board": {"title": "#"}})", "t:1: Board.title: # has no Sign"},
        {R"({"Board": {"onClick": ["#.Clock"]}})",
         "t:1: Board.onClick[0]: no component of # has a method Clock; the COMPONENT line of its class lists them"},
        {R"({"Sign": {}, "Board": {"onClick": ["#.SetText"]}})",
         "t:1: Board.onClick[0]: SetText takes other arguments than the event gives"},
        {R"({"Children": [{"Name": "A"}, {"Name": "B"}, {"Name": "A"}]})",
         "t:1: Children[2].Name: this list has a child of that name already"},
        {R"({"Children": [{"Repeat": 2}]})", "t:1: Children[0]: Each is missing"},
        {R"({"Children": [{}, {"Repeat": [3, 1], "Each": {}}]})",
         "t:1: Children[1].Repeat[1]: 1 is not between 3 and 1000"},
        {"{\"Children\": [{}, {\"Repeat\": 2, \"Each\":\n{\"Sgn\": {}}}]}",
         "t:2: Children[1].Sgn: no component class Sgn"},
        {R"({"Children": [{"Template": "Bad"}]})",
         "t:1: Children[0].Template: " + folder + "/Bad.json:2: Sign.txt: Sign has no such field"},
        {R"({"Template": "Loop"})",
         "t:1: Template: " + folder + "/Loop.json:1: Template: template Loop contains itself"},
    };
    for (const auto& [text, problem] : cases) {
        try {
            delete &ReadTemplate(text, "t");
            ADD_FAILURE() << text;
        } catch (const common::DataError& error) {
            EXPECT_EQ(error.what(), problem);
        }
    }
    EXPECT_THROW(ReadTemplate(R"({"Sign": {"small": 256}})", "t"), common::DataError);
}

struct Level {
    int16_t need = 0;
    Shape shape = Shape::Round;
    glm::vec2 at{0};
    RECORD(Level, 0, need, shape, at)
};
struct LevelConfig {
    std::vector<Level> levels;
    Asset<Object> badge;
    Ref<Object> node;
    RECORD(LevelConfig, 0, levels, badge, node)
};
TEST_F(Templates, DataAssetsFollowTheSameRules) {
    Content.Write("Levels.json", R"({"Class": "LevelConfig", "badge": "UI/Badge", "node": "Node",
        "levels": [{"need": -20, "shape": "Square"}, {"at": [1, 2]}]})");
    Content.Write("Node.json", R"({"Name": "Node"})");
    auto config = ReadData<LevelConfig>("Assets/Levels.asset");
    EXPECT_EQ(config.levels[0].need, -20);
    EXPECT_EQ(config.levels[0].shape, Shape::Square);
    EXPECT_EQ(config.levels[1].at.y, 2);
    EXPECT_EQ(config.badge.Path, "UI/Badge");
    EXPECT_EQ(config.node->Name, "Node");
    EXPECT_THROW(ReadData<Level>("Levels"), common::InvalidCastError);
}

TEST_F(Templates, ScenesLoadAtOnceOrAsynchronously) {
    Content.Write("Scenes/Login.json", R"({"Name": "Login"})");
    Content.Write("Scenes/Lobby.json", R"({"Children": [{"Template": "Part"}]})");
    Content.Write("Scenes/Broken.json", R"({"Nobody": {}})");
    Content.Write("Part.json", R"({"Name": "Part"})");
    std::string story;
    struct Listener {
    } listener;
    Scene::Loaded.Add([&](const std::string& name) { story += "+" + name + " "; }, &listener);
    Scene::Unloaded.Add([&](const std::string& name) { story += "-" + name + " "; }, &listener);
    Scene::ActiveChanged.Add([&](auto& from, auto& to) { story += from + ">" + to + " "; }, &listener);
    std::string before = Scene::ActiveName();

    Ref<Object> kept = &NewObject("kept", &NewObject("parent")), lost = kept->Parent();
    KeepOverLoads(*kept);
    Scene::Load("Login");
    EXPECT_TRUE(lost);
    Scene::Step(0.01f);
    EXPECT_TRUE(kept);
    EXPECT_FALSE(lost);
    EXPECT_TRUE(Scene::Find("Login"));
    EXPECT_EQ(Scene::ActiveName(), "Login");
    story.clear();

    auto load = Scene::LoadAsync("Lobby");
    load->AllowActivation = false;
    for (int i = 0; i < 10; ++i) Scene::Step(0.01f);
    EXPECT_FLOAT_EQ(load->Progress(), 0.9f);
    EXPECT_FALSE(load->IsDone());
    EXPECT_EQ(Scene::ActiveName(), "Login");
    load->AllowActivation = true;
    Scene::Step(0.01f);
    EXPECT_TRUE(load->IsDone());
    EXPECT_EQ(load->Progress(), 1);
    EXPECT_TRUE(Scene::Find("Part"));
    EXPECT_EQ(story, "-Login Login>Lobby +Lobby ");

    for (const char* name : {"Nowhere", "Broken", "../Login"}) {
        auto failed = Scene::LoadAsync(name);
        for (int i = 0; i < 10 && !failed->IsDone(); ++i) Scene::Step(0.01f); // a slow machine needs several frames
        EXPECT_TRUE(failed->IsDone() && failed->HasFailed()) << name;
    }
    EXPECT_TRUE(Scene::Find("Part"));

    Scene::LoadAsync("Login", LoadMode::Add);
    Scene::Step(0.01f);
    EXPECT_TRUE(Scene::Find("Part") && Scene::Find("Login"));
    Scene::Unload("Login");
    EXPECT_TRUE(Scene::Find("Login")); // unloaded at the end of the frame: the caller may belong to that scene
    Scene::Step(0.01f);
    EXPECT_TRUE(Scene::Find("Part") && !Scene::Find("Login"));
    EXPECT_EQ(Scene::ActiveName(), "Lobby");

    Scene::LoadAsync("Login");
    Scene::Quit(); // cancels the pending load
    Scene::Step(0.01f);
    EXPECT_EQ(Scene::ActiveName(), "");
    Scene::Loaded.RemoveOwner(&listener);
    Scene::Unloaded.RemoveOwner(&listener);
    Scene::ActiveChanged.RemoveOwner(&listener);
}

} // namespace
} // namespace engine
