#include "tools/training/scene/training_scene.h"

#include "client/bridge/vorlan_runner_local.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/ui_manager.h"
#include "client/net/battle_match_data.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "common/content.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "learning/stored_policy.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "tools/training/perspective.h"

namespace training {

using engine::Component;

COMPONENT(TrainingScene, Component, ExpectStep, VictoryReward, m_TrainPort, policy, m_IsPlain, settings)

void TrainingScene::OnEnable() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventTrainReset>(this, [this](sim::EventTrainReset& event) {
        if (sim::Frame* frame = client::VorlanTools::GetFrameVerified()) OnTrainReset(*frame, event.Code);
    });
}
void TrainingScene::OnDisable() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

// Decides in one batch for all agents that requested it in the last step.
void TrainingScene::OnFixedStep() {
    Step();
    m_behaviour.Step();
    if (m_trainer && m_trainer->TakeRestart()) client::VorlanRunnerLocal::NeedRestart = true;
}

void TrainingScene::ChooseDecider(const DUVAgent& first) {
    if (std::exchange(m_isChosen, true)) return;
    auto fromItsSide = [&](std::shared_ptr<learning::Decider> decider, bool isPlain) {
        if (!isPlain) decider = std::make_shared<Perspective>(first, std::move(decider));
        m_behaviour.SetDecider(std::move(decider));
    };
    SetTrainSettings();
    m_trainer = learning::TrainerLink::Connect();
    if (m_trainer) return fromItsSide(m_trainer, m_IsPlain);
    const std::string file = !Policy.empty() ? Policy : policy.empty() ? "" : common::ContentFile(policy);
    if (file.empty()) return;
    auto stored = std::make_shared<learning::StoredPolicy>(file);
    fromItsSide(stored, stored->BehaviourName() == m_behaviour.Name());
}

void OpenTrainingScene(const std::string& scene, const std::string& policy) {
    if (!engine::Scene::IsKnown(scene)) throw common::DataError("there is no scene " + scene);
    if (!policy.empty()) learning::StoredPolicy{policy}; // throws if it is invalid
    TrainingScene::Policy = policy;
    using namespace client;
    StartUp::ConnectNetHost();
    ConnectScreens();
    UIManager::Instance().DestroyRootDefaultBackground();
    if (GameData::UserId() == 0) GameData::SetUserId(1001);
    BattleMatchData::InitRoomData();
    BattleMatchData::MainUserId = GameData::UserId();
    BattleData::ResetLocal();
    BattleData::LocalType = 2;
    DuvSceneManager::StartUpSceneName = scene;
    engine::Scene::Load(scene);
}

} // namespace training
