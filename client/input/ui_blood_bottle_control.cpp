#include "client/input/ui_blood_bottle_control.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/input/stick_control.h"
#include "client/widgets/image_effect.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
using sim::CombatState;

COMPONENT(UIBloodBottleControl, SimViewCallbacks, bottleNode, cancelNode, bloodBottleImg, bloodBottleProgressImg,
          cancelImg, bloodBottleValText, cancelText, textColor1, textColor2, an, canvasGroup, useInterval,
          OnClickBloodBottleBtn)

void UIBloodBottleControl::OnAwake() {
    Instance = this;
    lockstep::SimEventDispatcher::Subscribe<sim::EventPropChange>(&m_bloodBottleVal, [this](sim::EventPropChange& e) {
        if (e.Entity == CameraFollow::Followed() && e.Type == sim::PropType::BloodBottleVolume && e.Val > 0 && an &&
            !an->IsEnabled())
            an->SetEnabled(true);
    });
}
void UIBloodBottleControl::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(&m_bloodBottleVal); }

void UIBloodBottleControl::OnUpdateView(sim::Frame& frame) {
    const lockstep::EntityHandle entity = CameraFollow::Followed();
    if (!frame.Exists(entity)) return;
    const auto* bottle = frame.TryGet<sim::ReplenishBlood>(entity);
    const auto* health = frame.TryGet<sim::Damageable>(entity);
    if (!bottle || !health || !frame.Has<sim::Knapsack>(entity)) return;

    const int amount = std::min(bottle->BloodVolume, bottle->BloodMaxVal);
    if (amount != m_bloodBottleVal) {
        m_bloodBottleVal = amount;
        for (engine::Text* text : {bloodBottleValText.Get(), cancelText.Get()})
            if (text) {
                text->text = std::to_string(amount);
                text->color = amount > 0 ? textColor2 : textColor1;
            }
        for (engine::Image* image : {bloodBottleImg.Get(), cancelImg.Get()})
            if (image) image->fillAmount = float(amount) / float(std::max(1, bottle->BloodMaxVal));
    }

    const auto* fsm = CameraFollow::IsFollowSelf() ? frame.TryGet<sim::CombatFsm>(entity) : nullptr;
    const bool isHealing = fsm && fsm->State == CombatState::ReplenishBlood;
    SetShown(cancelNode, isHealing);
    SetShown(bottleNode, fsm && !isHealing);
    float wait = 1;
    if (fsm && !isHealing && amount > 0 &&
        health->Health + health->ReplyHealth < health->MaxHealth + health->MaxReplyHealth) {
        const int since = frame.Number() - bottle->LastUseTick;
        const bool isOver = useInterval <= 0 || bottle->LastUseTick == 0 || since >= useInterval;
        wait = isOver ? 0 : 1 - float(since) / float(useInterval);
    }
    if (bloodBottleProgressImg) {
        if (bloodBottleProgressImg->Owner().IsActive() != (wait > 0))
            bloodBottleProgressImg->Owner().SetActive(wait > 0);
        bloodBottleProgressImg->fillAmount = wait;
    }
    const RoomData* data = RoomData::GetData(entity);
    const bool isAiming = data && IsShooting(data->State);
    m_canDrink = wait <= 0 && !isAiming;
    SetAlpha(canvasGroup, !fsm ? 0 : isAiming || wait > 0 ? 0.3f : 1); // spectators see neither the bottle nor its key
}

void UIBloodBottleControl::OnClickBloodBottleBtn() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle own = CameraFollow::Self();
    if (!frame || !frame->Exists(own) || !CameraFollow::IsFollowSelf()) return;
    const auto* agent = frame->TryGet<sim::AIAgent>(own);
    const auto* link = frame->TryGet<sim::InputLink>(own);
    if (link && agent && agent->AIType == sim::AvatarAIType::Training)
        LocalInput::SetCure(link->Player.Index(), true);
    else
        LocalCommand::SendCommandReplenishBlood();
}

} // namespace client
