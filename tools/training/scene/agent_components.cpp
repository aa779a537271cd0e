#include "tools/training/scene/agent_components.h"

#include <filesystem>
#include <fstream>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_runner_local.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_move_control.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"
#include "learning/trainer_link.h"
#include "lockstep/session/dispatcher.h"
#include "tools/training/scene/training_scene.h"

namespace training {

using client::LocalInput;
using engine::Component;

COMPONENT(DUVAgentComponent, Component, settings)
COMPONENT(TestAgent, Component)
COMPONENT(BattleDemoRecorder, Component, Record, NumStepsToRecord, DemonstrationName, DemonstrationDirectory)

void DUVAgentComponent::Begin() {
    TrainingScene* scene = TrainingScene::Instance.Get();
    if (!scene) return;
    m_player = Entity();
    m_agent = std::make_unique<DUVAgent>(
        scene->Behaviour(), *this, AgentSettings::Load(scene->settings.empty() ? settings : scene->settings), scene);
    m_agent->UpdateTeam();
    m_agent->Enable();
    scene->ChooseDecider(*m_agent);
    LocalInput::SetSwitch(Slot(), -1);
    for (int id : DUVAgent::HandledEvents)
        lockstep::SimEventDispatcher::SubscribeTo(
            id, this, [this](void* event) { m_agent->OnEvent(*static_cast<lockstep::SimEventBase*>(event)); });
    m_restart = client::VorlanRunnerLocal::OnRestartGame.Add([this] { m_agent->OnTrainReset(); });
}
void DUVAgentComponent::End() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_restart.Disconnect();
    if (m_agent) Hold({});
    m_agent.reset();
}
// Views are pooled: their character is assigned later and may change.
void DUVAgentComponent::OnFixedStep() {
    if (m_agent && (!HasCharacter() || Entity() != m_player)) End();
    if (!m_agent && HasCharacter()) Begin();
    if (m_agent) m_agent->Step();
}

sim::Frame* DUVAgentComponent::Frame() const { return client::VorlanTools::GetFrameVerified(); }
EntityHandle DUVAgentComponent::Entity() const {
    const auto* view = Owner().Get<client::EntityViewBase>();
    return view ? view->EntityHandle : EntityHandle();
}

void DUVAgentComponent::Hold(const Sticks& sticks) {
    const int slot = Slot();
    LocalInput::SetMoveAxis(slot, sticks.Move.X, sticks.Move.Y);
    LocalInput::SetAttackIsDown(slot, sticks.AttackIsDown);
    LocalInput::SetPropIsDown(slot, sticks.PropIsDown);
    LocalInput::SetSkillIsDown(slot, sticks.SkillIsDown);
    LocalInput::SetInputType(slot, sticks.Type);
    LocalInput::SetAttackAxis(slot, sticks.Attack.X, sticks.Attack.Y);
}
bool DUVAgentComponent::Send(sim::CommandBase& command) {
    const int slot = Slot();
    return slot >= 0 && client::LocalCommand::SendPlayerCommand(command, slot);
}

Controls DUVAgentComponent::Pressed() const {
    const int slot = Slot();
    auto plain = [](glm::vec2 v) { return Vec2{v.x, v.y}; };
    return {.Move = plain(client::UIMoveControl::TestMoveAxis()),
            .Attack = plain(client::UIInputControl::GetMainAttackAxis()),
            .Throw = plain(client::UIInputControl::GetMainThrowAxis()),
            .Spell = plain(client::UIInputControl::GetMainSpellAxis()),
            .Single = plain(LocalInput::GetInputSingle(slot)),
            .Type = LocalInput::GetInputType(slot),
            .PickProp = LocalInput::GetPickProp(slot),
            .Cure = LocalInput::GetCure(slot),
            .Reload = LocalInput::GetReload(slot),
            .Switch = LocalInput::GetSwitch(slot)};
}
void DUVAgentComponent::Keep(const Controls& left) {
    const int slot = Slot();
    LocalInput::SetInputSingle(slot, left.Single.X, left.Single.Y);
    LocalInput::SetPickProp(slot, left.PickProp);
    LocalInput::SetCure(slot, left.Cure);
    LocalInput::SetReload(slot, left.Reload);
    LocalInput::SetSwitch(slot, left.Switch);
}

std::optional<Place> DUVAgentComponent::ShownAt(EntityHandle entity) const {
    const client::EntityViewBase* view = client::EntityViewUpdaterPool::ViewOf(entity);
    if (!view) return {};
    const glm::vec3 at = view->Owner().WorldPosition(), ahead = view->Owner().Forward();
    return Place{{at.x, at.y, at.z}, {ahead.x, ahead.y, ahead.z}};
}
void DUVAgentComponent::Restart() { client::VorlanRunnerLocal::NeedRestart = true; }
double DUVAgentComponent::Now() const { return engine::Time::Now(); }
float DUVAgentComponent::StepSeconds() const { return engine::Time::FixedDelta(); }
float DUVAgentComponent::Random() { return engine::Random::Value(); }

// --- TestAgent

struct TestAgent::Asker : learning::Agent {
    using Agent::Agent;
    struct Voice : learning::Actuator {
        const learning::ActionSpec OneValue{1, {}};
        const learning::ActionSpec& Spec() const override { return OneValue; }
        std::string_view Name() const override { return "Voice"; }
        void Receive(const learning::Actions& actions) override {
            common::SimLog::Info("TestAgent ContinuousActions->{0}", actions.Continuous[0]);
        }
    };
    std::vector<std::unique_ptr<learning::Sensor>> CreateSensors() override { return {}; }
    std::vector<std::unique_ptr<learning::Actuator>> CreateActuators() override {
        std::vector<std::unique_ptr<learning::Actuator>> all;
        all.push_back(std::make_unique<Voice>());
        return all;
    }
};
TestAgent::TestAgent() : m_agent(std::make_unique<Asker>(m_behaviour)) {}
TestAgent::~TestAgent() = default;
void TestAgent::OnEnable() {
    m_behaviour.SetDecider(learning::TrainerLink::Connect());
    m_agent->Enable();
}
void TestAgent::OnDisable() { m_agent->Disable(); }
void TestAgent::OnFixedStep() {
    m_agent->RequestDecision();
    m_behaviour.Step();
}

// --- BattleDemoRecorder

std::string BattleDemoRecorder::SanitizeName(std::string_view demoName, size_t maxNameLength) {
    std::string name;
    for (char c : demoName)
        if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == ' ' || c == '-')
            name += c;
    return name.substr(0, maxNameLength);
}

std::string BattleDemoRecorder::MakeDemonstrationFilePath(const std::string& demonstrationDirectory,
                                                          const std::string& demonstrationName) {
    const std::filesystem::path folder = demonstrationDirectory;
    std::filesystem::create_directories(folder);
    std::filesystem::path file = folder / (demonstrationName + ".demo");
    for (int i = 0; std::filesystem::exists(file); ++i)
        file = folder / (demonstrationName + "_" + std::to_string(i) + ".demo");
    return file.string();
}

void BattleDemoRecorder::OnFrame() {
    const auto* component = Owner().Get<DUVAgentComponent>();
    DUVAgent* agent = component ? component->Agent() : nullptr;
    if (!Record && Folder.empty() && !m_writer) return;
    if (!m_writer && agent) {
        if (DemonstrationName.empty()) DemonstrationName = agent->OwnBehaviour().Name();
        if (!Folder.empty()) DemonstrationDirectory = Folder;
        if (DemonstrationDirectory.empty()) DemonstrationDirectory = engine::Device::DataFolder() + "/Demonstrations";
        DemonstrationName = SanitizeName(DemonstrationName, MaxNameLength);
        const std::string path = MakeDemonstrationFilePath(DemonstrationDirectory, DemonstrationName);
        auto file = std::make_unique<std::ofstream>(path, std::ios::binary);
        if (!*file) throw common::DataError(path + " can't be written");
        m_writer = std::make_unique<learning::DemonstrationWriter>(std::move(file), agent->OwnBehaviour().Name());
        m_writer->Initialize(agent->ObservationCount(), agent->Spec());
    }
    if (agent) agent->DemonstrationWriters.insert(m_writer.get()); // also a new agent, after its character changed
    if (Record && NumStepsToRecord >= 1 && Steps() >= NumStepsToRecord)
        if (engine::Application* app = engine::Application::Current()) app->Quit();
}

void BattleDemoRecorder::Close() {
    const auto* component = Owner().Get<DUVAgentComponent>();
    if (DUVAgent* agent = component ? component->Agent() : nullptr) agent->DemonstrationWriters.erase(m_writer.get());
    if (m_writer && !m_writer->Close())
        common::SimLog::Error("writing the demonstration {0} failed", DemonstrationName);
    m_writer.reset();
}

} // namespace training
