#include "client/hud/ui_kda_control.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_player_info.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/marks.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "lockstep/math/conversions.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(UIKdaItem, engine::Component, killAn, numText, v3, correctRadius, correctLeft, correctUp, showKillTime, radio,
          uiCorrectRadius)
COMPONENT(UIKdaControl, engine::Component, showNode, fallNode, kdaItem, showFallTime)
[[maybe_unused]] static const bool s_isKdaKnown = Panels::Add(Panels::Kda, &UIKdaControl::Show, &UIKdaControl::Hide);

static vec3 OnGround(const RoomData& data) {
    return {lockstep::ToFloat(data.Point.X), 0, lockstep::ToFloat(data.Point.Z)};
}

// --- The kill counter

void UIKdaItem::UpdateData(bool isInit, vec3 point, int32_t num) {
    SetShown(&Owner(), false); // stops its closing animation
    SetShown(&Owner(), true);
    m_targetPoint = point + v3;
    if (const RoomData* own = RoomData::GetData(-1)) {
        const vec3 offset = OnGround(*own) - m_targetPoint;
        const float length = glm::length(offset);
        if (length > correctRadius && length > 1e-5f) m_targetPoint += offset / length * correctRadius;
    }
    if (isInit) engine::SetLocalPosition(Owner(), GetLocalPosition());
    m_showKillTime = showKillTime;
    numText->text = common::Format("<size=18>x</size> {0}", num);
    killAn->Rewind();
    killAn->Play();
}
vec2 UIKdaItem::GetLocalPosition() const {
    const auto point = UIViewTools::WordToViewPoint(m_targetPoint, correctLeft, correctUp);
    const engine::Canvas* canvas = Owner().GetAbove<engine::Canvas>();
    if (!point || !canvas) return vec2(0);
    return UIViewTools::LimitV2(canvas->Owner(), *point, uiCorrectRadius).Point;
}
void UIKdaItem::OnFrame() {
    Marks::Ease(Owner(), GetLocalPosition(), radio);
    if (m_showKillTime <= 0 || (m_showKillTime -= engine::Time::Delta()) > 0) return;
    m_showKillTime = 0;
    SetActiveAnim(Owner(), false);
}

// --- The panel

void UIKdaControl::Show() {
    BattlePanel::Show();
    if (UIKdaControl* panel = Find()) panel->Owner().MoveToFront();
}
void UIKdaControl::OnEnable() {
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& e) { OnAvatarKillEvent(e); });
    Subscribe<sim::EventKdaBillboard>(this, [this](sim::EventKdaBillboard& e) { OnKdaBillboardEvent(e); });
    SetShown(kdaItem, false);
    HideFallNode();
}
void UIKdaControl::OnDisable() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

void UIKdaControl::OnAvatarKillEvent(sim::EventAvatarKill& e) {
    const lockstep::EntityHandle own = CameraFollow::Self();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || own != e.Killer || !frame->Exists(own)) return;
    const auto* kda = frame->TryGet<sim::KdaRecord>(own);
    const RoomData* victim = RoomData::GetData(e.Victim);
    if (!kda || kda->killNum <= 0 || !victim) return;
    HideFallNode();
    kdaItem->UpdateData(true, OnGround(*victim), kda->killNum);
}
void UIKdaControl::OnKdaBillboardEvent(sim::EventKdaBillboard& e) {
    const lockstep::EntityHandle own = CameraFollow::Followed();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!e.IsFall || !CameraFollow::IsFollowSelf() || !frame || own != e.Killer || !frame->Exists(own)) return;
    if (frame->TeamPlayerNum() != 1) ShowFallNode();
}
void UIKdaControl::ShowFallNode() {
    if (kdaItem->Owner().IsActive()) return;
    SetShown(fallNode, true);
    m_showFallTime = showFallTime;
}
void UIKdaControl::HideFallNode() {
    SetShown(fallNode, false);
    m_showFallTime = 0;
}

void UIKdaControl::OnFrame() {
    if (m_showFallTime > 0 && (m_showFallTime -= engine::Time::Delta()) <= 0) HideFallNode();
    UpdateShowNode();
}
void UIKdaControl::UpdateShowNode() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    SetShown(showNode, frame && !UIPlayerInfo::IsWaiting(*frame));
}

} // namespace client
