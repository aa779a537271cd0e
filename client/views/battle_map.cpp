#include "client/views/battle_map.h"

#include "client/views/camera_follow.h"
#include "client/views/interactables.h"
#include "client/views/map_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/reflect/register.h"
#include "engine/render/pipeline.h"
#include "engine/ui/sprite.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "sim/setup/offline_battle.h"

namespace client {

COMPONENT(BattleMap, SimViewCallbacks, map)

BattleMap::BattleMap() = default;
BattleMap::~BattleMap() = default;

void BattleMap::OnAwake() {
    constexpr int PictureSide = 512;
    engine::Pipeline* pipeline = engine::Pipeline::Main;
    if (!pipeline) return;
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents); // assets name them
    const auto* data = dynamic_cast<const lockstep::SimMap*>(sim::SharedAssets()->Find("Maps/" + map));
    if (!data) throw common::DataError("there is no map " + map);
    const auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    m_scene = std::make_unique<MapScene>(pipeline->Models(), *data, looks.Root());
    pipeline->Show(m_scene.get());
    engine::Sprites::Add("Map", m_scene->PictureFromAbove(*pipeline, PictureSide));
    m_scene->MakeHouses(Owner());
    m_scene->MakeGrasslands(Owner());
}

void BattleMap::OnGameStart(SimGame&) {
    if (m_interactables) m_interactables->Destroy();
    m_interactables = &engine::NewObject("Interactables", &Owner());
    MakeInteractables(*m_interactables);
}

void BattleMap::OnLateFrame() { // what stands before the player is cut open
    constexpr glm::vec3 Chest{0, 0.8f, 0};
    if (CameraFollow::Instance && engine::Pipeline::Main)
        engine::Pipeline::Main->KeepInSight(CameraFollow::Instance->PlayerPosition() + Chest);
}

void BattleMap::OnDestroy() {
    if (m_scene && engine::Pipeline::Main) engine::Pipeline::Main->Show(nullptr);
}

} // namespace client
