#include "client/hud/ui_emote_control.h"

#include <cmath>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/hud/ui_map.h"
#include "client/input/joystick.h"
#include "client/tables/emote_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "sim/model/combat_state.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(UIEmoteItem, engine::Component, bg1Node, bg2Node, lockNode, iconImg, startAngle, endAngle)
COMPONENT(UIEmoteControl, engine::Component, emoteItems, joystick, backNode, thumbNode, cancelNode, progressImg,
          canvasGroup, limitTime, canvasAlpha)

// --- One sector

void UIEmoteItem::InitItem(int32_t id) {
    if (id == m_id) return;
    m_id = id;
    SetSprite(*iconImg, ResManager::Instance().LoadAssetSync(EmoteAssetConfig::GetEmote(id).optSprite));
    SetShown(lockNode, false);
    SetShown(bg1Node, true);
    SetShown(bg2Node, false);
    SetShown(iconImg, true);
}
bool UIEmoteItem::UpdateAngle(float angle) {
    const bool isIn = angle > std::min(startAngle, endAngle) && angle < std::max(startAngle, endAngle);
    SetShown(bg1Node, !isIn);
    SetShown(bg2Node, isIn);
    return isIn;
}

// --- The wheel

void UIEmoteControl::OnAwake() {
    joystick->onTouchBegin.Add([this](vec2 at, vec2) { OnTouchBegin(at); }, this);
    joystick->onTouchMove.Add([this](vec2 thumb, vec2, bool isCancel, bool) { OnTouchMove(thumb, isCancel); }, this);
    joystick->onTouchEnd.Add([this](vec2, vec2, bool isCancel) { OnTouchEnd(isCancel); }, this);
    joystick->onClick.Add([this](vec2, vec2, bool) { Reset(); }, this);
    joystick->onReset.Add([this](vec2) { Reset(); }, this); // also raised when the system cancels a press
    cancelNode->Rect->Position = joystick->cancelPoint;
    Reset();
    Wait();
}
void UIEmoteControl::OnDestroy() {
    if (!joystick) return;
    joystick->onTouchBegin.RemoveOwner(this);
    joystick->onTouchMove.RemoveOwner(this);
    joystick->onTouchEnd.RemoveOwner(this);
    joystick->onClick.RemoveOwner(this);
    joystick->onReset.RemoveOwner(this);
}
void UIEmoteControl::OnEnable() {
    const std::vector<int32_t> ids = EmoteAssetConfig::GetEmotes(0);
    for (size_t i = 0; i < std::min(ids.size(), emoteItems.size()); ++i) emoteItems[i]->InitItem(ids[i]);
}

void UIEmoteControl::OnTouchBegin(vec2 at) {
    Owner().MoveToFront();
    SetShown(backNode, true);
    SetShown(cancelNode, true);
    SetShown(thumbNode, false);
    thumbNode->Rect->Position = at;
    Choose(vec2(0));
}
void UIEmoteControl::OnTouchMove(vec2 thumb, bool isCancel) {
    thumbNode->Rect->Position = thumb;
    Choose(isCancel ? vec2(0) : thumb);
}
void UIEmoteControl::OnTouchEnd(bool isCancel) {
    if (!isCancel) SendChosen();
    Reset();
}
void UIEmoteControl::Reset() {
    thumbNode->Rect->Position = vec2(0);
    SetShown(backNode, false);
    SetShown(cancelNode, false);
    SetShown(thumbNode, true);
}

// Highlights and selects the sector that the thumb points at.
void UIEmoteControl::Choose(vec2 thumb) {
    const vec2 direction = Marks::Unit(thumb);
    const float angle = direction == vec2(0) ? 0 : glm::degrees(std::atan2(-direction.x, direction.y));
    m_chosen = 0;
    for (const auto& item : emoteItems)
        if (item->UpdateAngle(angle) && m_chosen == 0) m_chosen = item->Id();
}
void UIEmoteControl::SendChosen() {
    if (m_chosen <= 0) return; // there may be fewer emotes than sectors
    const EmoteAssetData& emote = EmoteAssetConfig::GetEmote(m_chosen);
    LocalCommand::SendMsgCommand(emote.type, emote.value, "");
    Wait();
}
void UIEmoteControl::Wait() {
    m_limitTime = limitTime;
    joystick->SetEnabled(false);
    progressImg->fillAmount = 1;
    SetShown(progressImg, true);
}

void UIEmoteControl::OnLateFrame() {
    if (VorlanTools::GetFrameVerified()) {
        const RoomData* data = RoomData::GetData(CameraFollow::Followed());
        const bool isBusy = data && IsFighting(data->State);
        const bool isCovered = UIMap::IsOpen(); // by the big map
        const bool isHidden = isCovered || RoomData::IsSelfDead();
        Marks::FadeTo(canvasGroup, isHidden ? 0 : isBusy ? canvasAlpha : 1);
        if (isCovered) canvasGroup->alpha = 0; // without fading, as the wheel would be drawn over the map
        canvasGroup->blocksRaycasts = !isHidden;
    }
    if (m_limitTime <= 0) return;
    m_limitTime = std::max(0.f, m_limitTime - engine::Time::Delta());
    progressImg->fillAmount = m_limitTime / limitTime;
    if (m_limitTime > 0) return;
    joystick->SetEnabled(true);
    SetShown(progressImg, false);
}

} // namespace client
