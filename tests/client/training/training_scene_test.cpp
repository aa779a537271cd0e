#include "tools/training/scene/training_scene.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "client/bridge/local_input.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_combat_control.h"
#include "client/screens/ui_reward_watch_control.h"
#include "common/content.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/scene/object.h"
#include "engine/scene/random.h"
#include "engine/scene/scene.h"
#include "learning/bytes.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "tests/content_folder.h"
#include "tools/training/battle_actuator.h"
#include "tools/training/scene/agent_components.h"

namespace training {
namespace {

// The scenes in which agents play, without rendering.
struct TrainingScenes : testing::Test {
    static void SetUpTestSuite() {
        common::SetContentFolder(SourceContentFolder);
        App = std::make_unique<engine::Application>(engine::ApplicationOptions{.Headless = true});
    }
    static void TearDownTestSuite() { App.reset(); }
    void SetUp() override {
        std::filesystem::create_directories(Folder);
        engine::Random::SetSeed(1); // the same start positions in each test
    }
    void TearDown() override {
        client::UICombatControl::Remove();
        client::VorlanConstants::ResetClient();
        client::LoadController::LoadGame(false);
        engine::Scene::Load("Empty");
        Play(3);
        BattleDemoRecorder::Folder.clear();
        std::filesystem::remove_all(Folder);
    }
    static void Play(int frames) {
        for (; frames > 0; --frames) App->Frame(1 / 30.);
    }
    DUVAgentComponent& Open(const std::string& policy, const std::string& scene = "AITrainingGame") {
        OpenTrainingScene(scene, policy);
        DUVAgentComponent* player = nullptr;
        for (int i = 0; i < 100 && !(player && player->Agent()); ++i) {
            Play(1);
            player = engine::Scene::Find<DUVAgentComponent>();
        }
        if (!player || !player->Agent()) throw std::runtime_error("no agent was created");
        return *player;
    }
    const std::string Folder =
        (std::filesystem::temp_directory_path() / ("demonstrations" + std::to_string(getpid()))).string();
    static inline std::unique_ptr<engine::Application> App;
};

// Writes a policy that always walks in the same direction.
std::string WriteWalker(const std::string& folder, int sector) {
    const learning::ActionSpec& spec = BattleActuator::ActionSpec();
    const int seen = 15 + 4 * 15 + 10, outputs = spec.Continuous + spec.Choices();
    std::vector<float> biases(static_cast<size_t>(outputs));
    biases[size_t(kc_Count + kd_FsmState_Count + kd_AimState_Count + 1 + sector)] = 1;
    learning::ByteWriter out;
    out.Text("PLCY");
    out.Add(1);
    out.AddNamed("Fighter");
    out.Add(seen, spec, 1, seen, outputs);
    out.AddList(std::vector<float>(static_cast<size_t>(seen * outputs)), biases);
    const std::string path = folder + "/walker.policy";
    std::ofstream(path, std::ios::binary).write(out.Data(), std::streamsize(out.Size()));
    return path;
}

TEST_F(TrainingScenes, AStoredPolicyPlaysInTheGame) {
    EXPECT_THROW(OpenTrainingScene("AITrainingGame", Folder + "/none"), common::DataError);
    DUVAgentComponent& player = Open(WriteWalker(Folder, 0)); // towards -z
    int held = 0, gone = 0;                                   // a wall blocks the way at times
    for (int i = 0; i < 120; ++i) {
        Play(1);
        held += client::LocalInput::GetMoveAxis(player.Slot()).y < -0.9f;
        gone += player.Frame()->Get<sim::Movable>(player.Entity()).Move.Y < 0;
    }
    EXPECT_GT(held, 20) << "the agent turns towards the policy's direction in steps";
    EXPECT_GT(gone, 20);
    EXPECT_GT(player.Agent()->GetSensor<RaycastSensor>("MoveSensor")->RayOutputs().size(), 0u);
}

TEST_F(TrainingScenes, WithoutAPolicyAHumanPlaysAndIsRecorded) {
    BattleDemoRecorder::Folder = Folder;
    DUVAgentComponent& player = Open("");
    EXPECT_FALSE(player.Agent()->OwnBehaviour().HasTrainer());
    client::LocalInput::SetReload(player.Slot(), true);
    Play(60);
    EXPECT_FALSE(client::LocalInput::GetReload(player.Slot())) << "the request was carried out";
    const int steps = player.Owner().Get<BattleDemoRecorder>()->Steps();
    EXPECT_GT(steps, 5);
    EXPECT_TRUE(std::filesystem::exists(Folder + "/Fighter.demo"));
}

TEST_F(TrainingScenes, TheGatheringSceneProvidesProps) {
    DUVAgentComponent& player = Open("", "AIGetPropGame");
    Play(300);
    int props = 0;
    for (const auto& nodes : sim::FrameExtensions::AllPropNode(*player.Frame())) props += nodes.Count();
    EXPECT_GT(props, 20);
    EXPECT_LE(props, 32);
    const auto* sensor = player.Agent()->GetSensor<PropSensor>("PropSensor");
    ASSERT_TRUE(sensor);
    EXPECT_TRUE(std::ranges::any_of(sensor->Props(), [](const auto& prop) { return prop.NodeId > 0; }));
}

TEST_F(TrainingScenes, FruitFightsRestartWhenTimeIsUp) {
    DUVAgentComponent& player = Open("", "AIVersusGame");
    Play(10);
    const auto* sensor = player.Agent()->GetSensor<ModeSensor>("ModeSensor");
    ASSERT_TRUE(sensor);
    EXPECT_FLOAT_EQ(std::abs(sensor->Observations()[0]), 0.25f) << "the agent observes a basket";
    sim::_globals_& globals = *player.Frame()->Global();
    TrainingScene::Instance->UpdateTeamScore(player.Agent()->TeamId(), 5);
    globals.GameStartTick -= 100000; // time is up
    Play(5);
    EXPECT_EQ(player.Frame()->GameStatus(), sim::GameStatus::Gaming);
    EXPECT_GT(player.Frame()->Global()->GameStartTick, 0);
    for (const TeamData& team : TrainingScene::Instance->Teams()) EXPECT_EQ(team.Score, 0);
}

TEST_F(TrainingScenes, BountyBattlesRestartAfterTheirEnd) {
    DUVAgentComponent& player = Open("", "AIRewardGame");
    Play(60);
    EXPECT_EQ(sim::BirthConfig::GameModel1, sim::GameModel::Reward);
    player.Frame()->GameEnd();
    auto isNew = [] {
        const sim::Frame* frame = client::VorlanTools::GetFrameVerified();
        return frame && frame->GameStatus() == sim::GameStatus::Gaming;
    };
    EXPECT_FALSE(isNew());
    for (int i = 0; i < 200 && !isNew(); ++i) Play(1);
    EXPECT_TRUE(isNew());
    Play(30);
    EXPECT_FALSE(client::UIRewardWatchControl::IsShow) << "the previous battle's end isn't shown any more";
    const auto* agent = engine::Scene::Find<DUVAgentComponent>();
    EXPECT_TRUE(agent && agent->Agent());
}

TEST_F(TrainingScenes, TheTrainerTestSceneRunsWithoutATrainer) {
    std::vector<std::string> lines;
    common::SimLog::Init([&](std::string_view line) { lines.emplace_back(line); }, {}, {}, {});
    engine::Scene::Load("TrainerTest");
    Play(5);
    common::SimLog::Reset();
    EXPECT_GE(std::ranges::count(lines, "TestAgent ContinuousActions->0"), 2) << "agents act without a trainer";
}

TEST_F(TrainingScenes, RecordingsNeverReplaceOthers) {
    EXPECT_EQ(BattleDemoRecorder::SanitizeName("Bot#1 (test)/a", 16), "Bot1 testa");
    EXPECT_EQ(BattleDemoRecorder::SanitizeName("A name that is too long", 16), "A name that is t");
    for (const char* name : {"Demo.demo", "Demo_0.demo", "Demo_1.demo"}) {
        const std::string path = BattleDemoRecorder::MakeDemonstrationFilePath(Folder + "/new", "Demo");
        EXPECT_EQ(std::filesystem::path(path).filename(), name);
        std::ofstream{path};
    }
}

} // namespace
} // namespace training
