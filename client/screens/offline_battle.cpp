#include "client/screens/offline_battle.h"

#include "client/bridge/battle.h"
#include "client/framework/ui_manager.h"
#include "client/hud/hud.h"
#include "client/hud/ui_signal_control.h"
#include "client/input/control.h"
#include "client/net/battle_match_data.h"
#include "client/util/sounds.h"
#include "client/views/interactables.h"
#include "client/views/main_camera_control.h"
#include "client/views/map_scene.h"
#include "client/views/views.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

struct OfflineBattleScene::Data {
    std::unique_ptr<MapScene> Map;
    Ref<Object> Camera, Interface, Battle;
    common::Connection Advance;
};

OfflineBattleScene::OfflineBattleScene(const OfflineBattleOptions& options) : m_data(new Data) {
    Application& app = *Application::Current();
    Sounds::Start();
    UIManager::Instance().DestroyRootDefaultBackground();
    // Who needs whom: the camera before the display, the display before the first event.
    Object& camera = NewObject("Camera");
    camera.Add<Camera>().fieldOfView = 40;
    camera.Add<MainCameraControl>().ToGame();
    Object& interface = NewObject("Interface");
    interface.Add<Canvas>();
    BattleMatchData::InitMapData(options.Map + "Game", 1, options.Players);
    Battle::Start(options.Map, options.Players, options.Seed, options.Threads, options.Steered);
    Pipeline& pipeline = app.GetPipeline();
    auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    m_data->Map = std::make_unique<MapScene>(pipeline.Models(), *Battle::Frame().Map(), looks.Root());
    pipeline.Show(m_data->Map.get());
    Sprites::Add("Map", m_data->Map->PictureFromAbove(pipeline, 512));
    Object& battle = NewObject("Battle");
    m_data->Map->MakeHouses(battle);
    MakeInteractables(battle);
    battle.Add<EntityViewUpdaterPool>().ViewParent = &battle;
    battle.Add<BattleScene>();
    battle.Add(*FindClass("BattleSound"));
    Instantiate(Template("UI/Hud|All"), &interface);
    UISignalControl::Show();
    Control::Start();
    m_data->Camera = &camera, m_data->Interface = &interface, m_data->Battle = &battle;
    m_data->Advance = app.OnAdvance.Add([](double seconds) {
        Control::Update();
        Battle::Step(seconds);
    });
}

OfflineBattleScene::~OfflineBattleScene() {
    m_data->Advance.Disconnect();
    Control::Stop();
    Battle::Stop();
    for (Ref<Object>& each : {std::ref(m_data->Battle), std::ref(m_data->Interface), std::ref(m_data->Camera)})
        if (each) each->SetActive(false), each->Destroy(); // none of them has a last frame without the battle
    Application::Current()->GetPipeline().Show(nullptr);
    Sounds::Stop();
}

bool OfflineBattleScene::IsFighting() const {
    const auto* hands = Battle::Frame().TryGet<sim::WeaponContainer>(Battle::Own());
    return hands && hands->LastAttackTick > 0 && Battle::Frame().Number() - hands->LastAttackTick < 3;
}

} // namespace client
