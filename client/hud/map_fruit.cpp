#include "client/hud/map_fruit.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_mini_map.h"
#include "client/tables/fruit_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "lockstep/session/sim_game.h"
#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/versus.h"

namespace client {

COMPONENT(UIMapFruitControl, SimViewCallbacks, placeRect)
COMPONENT(UIMiniFruitControl, UIMapFruitControl)

void UIMapFruitControl::OnAwake() { m_pool = std::make_unique<Marks::Pool>(placeRect, &Owner(), 5); }

void UIMapFruitControl::OnUpdateView(sim::Frame& frame) {
    size_t count = 0;
    const auto show = [&](lockstep::EntityHandle entity, float scale = 1) -> engine::Image& {
        if (count == m_marks.size()) m_marks.emplace_back(&m_pool->Take());
        Object& mark = *m_marks[count++];
        mark.SetActive(true);
        mark.Scale = glm::vec3(scale);
        Place(mark, ToScene(frame.Get<lockstep::Pose3D>(entity).Position.XZ()));
        return *mark.Children().front()->Get<engine::Image>();
    };
    for (auto [entity, bush] : frame.All<sim::FruitGenerator>())
        SetSprite(show(entity), ResManager::Instance().LoadAssetSync(FruitAssetConfig::GetAssetByID(bush->FruitID)));
    const bool isOwnRed = sim::VersusSystem::IsRed(sim::SquadUtils::Flag(frame, CameraFollow::Followed()));
    for (auto [entity, basket] : frame.All<sim::VersusSettle>()) {
        const bool isRed = basket->AreaId != 0; // the colours of the teams' flags
        engine::Image& icon = show(entity, isRed == isOwnRed ? 1.4f : 1);
        icon.sprite = isRed ? "BasketRed" : "BasketBlue";
        icon.OverrideSprite.clear();
    }
    for (; m_marks.size() > count; m_marks.pop_back()) m_pool->Recycle(*m_marks.back());
}

void UIMapFruitControl::Place(Object& mark, glm::vec2 world) const {
    mark.Rect->Position = UIMap::GetLocalPosition(world.x, world.y);
}
void UIMiniFruitControl::Place(Object& mark, glm::vec2 world) const {
    mark.Rect->Position =
        UIMiniMap::UpdateViewLocalPosition(mark.Rect->SizeDelta, UIMiniMap::GetLocalPosition(world.x, world.y), -1);
}

} // namespace client
