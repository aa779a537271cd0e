#include "client/hud/ui_map.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/framework/time_utils.h"
#include "client/hud/knapsack_control.h"
#include "client/hud/map_picture.h"
#include "client/net/battle_match_data.h"
#include "client/tables/map_asset_config.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using glm::vec2;

COMPONENT(UIMapImgNode, engine::Component, mapScale)
COMPONENT(UIMap, SimViewCallbacks, mapImage, mapTrans, safeLine, OnClickCloseMark, OnClickCancel)

std::string UIMap::Path() { return BattleMatchData::MapData().bigNode.Path; }
void UIMap::Show() {
    if (!BattleMatchData::MapData().HasBig() || (Find() && Find()->Owner().IsActive())) return;
    if (KnapsackControl::Instance) KnapsackControl::Instance->OnClickCancelKnapsack();
    BattlePanel::Show();
    if (Find()) Find()->Owner().MoveToFront();
}
void UIMap::Hide() {
    if (Find()) SetActiveAnim(Find()->Owner(), false);
}

[[maybe_unused]] static const bool s_isMapKnown = Panels::Add(Panels::Map, &UIMap::Show, &UIMap::Hide);

void UIMap::OnAwake() { mapImage->Material = MapPicture::NewMaterial("Prefabs/Battle/BigMap"); }
void UIMap::OnEnable() {
    SimViewCallbacks::OnEnable();
    Instance = this; // not in OnAwake: the tutorial panel contains a second map
    LimitLength = engine::SizeOf(*mapTrans).x;
    m_mapMaterial = mapImage->Material;
    if (m_mapMaterial) MapPicture::SetSprite(*m_mapMaterial, *mapImage);
    // Sets the poison circle, without which the whole map would be drawn as poison.
    if (sim::Frame* frame = VorlanTools::GetFrameVerified()) OnUpdateView(*frame);
}

void UIMap::OnUpdateView(sim::Frame& frame) {
    const float length = ToFloat(sim::BirthConfig::Length1);
    if (length <= 0) return;
    MapLength = LimitLength;
    MapScale = LimitLength / length;
    MapPosition = mapTrans->Rect->Position = vec2(0);
    if (auto* taps = mapTrans->Get<UIMapImgNode>()) taps->mapScale = MapScale;
    if (m_mapMaterial) MapPicture::SetCircles(*m_mapMaterial, frame, length);

    MapPicture::PathToSafety path;
    if (MapPicture::FindPathToSafety(frame, path))
        MapPicture::ShowSafeLine(*safeLine, path.From * MapScale, path.Middle * MapScale,
                                 GetLocalDistance(path.ToEdge));
    else
        SetShown(safeLine, false);
}

void UIMap::UpdateViewLocalPosition(Object& view) {
    const vec2 half = vec2(LimitLength / 2) - view.Rect->SizeDelta / 2.f;
    const vec2 low = -MapPosition - half, high = -MapPosition + half, self = SelfPoint;
    vec2& at = view.Rect->Position;
    if (glm::clamp(at, low, high) == at) return;
    const vec2 offset = at - self;
    if (offset.x == 0) {
        at.y = std::clamp(at.y, low.y, high.y);
        return;
    }
    float share = 1;
    for (int axis = 0; axis < 2; ++axis) {
        const float limit = offset[axis] > 0 ? high[axis] : low[axis];
        if (offset[axis] != 0) share = std::min(share, std::max(0.f, (limit - self[axis]) / offset[axis]));
    }
    at = glm::clamp(self + offset * share, low, high);
}

void UIMap::OnClickCloseMark() { LocalCommand::SendMarkCommand(true, {}); }
void UIMap::OnClickCancel() {
    const int64_t now = TimeUtils::PassedTime();
    if (now - m_hideTick <= 499) return;
    m_hideTick = now;
    Hide();
}

void UIMapImgNode::OnPointerDown(engine::Pointer& pointer) {
    const lockstep::EntityHandle own = CameraFollow::Self();
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (own == lockstep::EntityHandle() || !CameraFollow::IsFollow(own) || !frame) return;
    const sim::GameStatus status = frame->GameStatus();
    if (status == sim::GameStatus::UnInit || status == sim::GameStatus::End) return;
    const vec2 at = pointer.In(Owner()) / mapScale;
    LocalCommand::SendMarkCommand(false, ToSim(glm::vec3(at.x, 0, at.y)));
}

} // namespace client
