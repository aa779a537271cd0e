#include "client/views/battle_map.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/views/interactables.h"
#include "client/views/map_preparation.h"
#include "client/views/map_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/render/pipeline.h"
#include "engine/scene/template.h"
#include "engine/ui/sprite.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/component.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/setup/offline_battle.h"

namespace client {

COMPONENT(BattleMap, SimViewCallbacks, map)

BattleMap::BattleMap() = default;
BattleMap::~BattleMap() = default;

void BattleMap::OnAwake() {
    constexpr int PictureSide = 512;
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents); // assets refer to components
    m_data = dynamic_cast<const lockstep::SimMap*>(sim::SharedAssets()->Find("Maps/" + map));
    if (!m_data) throw common::DataError("there is no map " + map);
    const auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    for (const auto& stand : looks.Root().At("Stands")) m_stands.emplace(stand.Name(), stand.AsText());
    engine::Pipeline* pipeline = engine::Pipeline::Main;
    if (!pipeline) return;
    m_scene = MapPreparation::Finish(map);
    pipeline->Show(m_scene.get());
    if (const auto* picture = engine::TryLoad<engine::Sprite>("UI/Maps/" + map + ".png"))
        engine::Sprites::Add("Map", picture->Texture, picture->Uv);
    else
        engine::Sprites::Add("Map", m_scene->PictureFromAbove(*pipeline, PictureSide));
    m_scene->MakeHouses(Owner());
    m_scene->MakeGrasslands(Owner());
}

void BattleMap::OnGameStart(SimGame&) {
    if (m_things) m_things->Destroy();
    m_things = &engine::NewObject("Things", &Owner());
    MakeInteractables(*m_things);
    PlaceStands();
}

// Creates the views of entities that leave a wreck behind. They belong to the scene, as the wreck outlives its entity.
void BattleMap::PlaceStands() {
    EntityViewUpdaterPool* views = EntityViewUpdaterPool::Instance();
    for (size_t i = 0; views && m_data && i < m_data->Entities.size(); ++i) {
        const lockstep::MapEntity& entity = m_data->Entities[i];
        const auto stand = m_stands.find(entity.Template);
        if (stand == m_stands.end()) continue;
        engine::Object& made = engine::Instantiate(engine::Template(stand->second), m_things.Get());
        made.Find("Remains")->Position = ToScene(entity.Position);
        auto& view = *made.GetBelow<EntityViewBase>();
        view.SetTargetPosition(ToScene(entity.Position), true);
        views->SetMapView(int32_t(i) + 1, view);
    }
}

void BattleMap::OnLateFrame() { // cuts out static objects that hide the followed character
    constexpr glm::vec3 Chest{0, 0.8f, 0};
    constexpr float Near = 1.6f, Crown = 3.4f; // cut-out radius; larger at the end, for winners who stand below a tree
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const bool isOver = frame && frame->GameStatus() == sim::GameStatus::End;
    if (CameraFollow::Instance && engine::Pipeline::Main)
        engine::Pipeline::Main->KeepInSight(CameraFollow::Instance->PlayerPosition() + Chest, isOver ? Crown : Near);
}

void BattleMap::OnDestroy() {
    if (m_scene && engine::Pipeline::Main) engine::Pipeline::Main->Show(nullptr);
}

} // namespace client
