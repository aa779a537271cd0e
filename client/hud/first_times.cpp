#include "client/hud/first_times.h"

#include "client/bridge/room_data.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/ui_blood_bottle_control.h"
#include "engine/scene/routines.h"

namespace client {

// At the first wound, while the battle waits.
static bool TeachHealing(UINewbieControl& lessons) {
    UIBloodBottleControl* bottle = UIBloodBottleControl::Instance.Get();
    if (lessons.healTextId == 0 || !bottle || !bottle->Owner().IsActiveInScene() || !bottle->CanHeal()) return false;
    const auto drink = [] {
        if (UIBloodBottleControl::Instance) UIBloodBottleControl::Instance->OnClickBloodBottleBtn();
    };
    UINewbieTextControl::ShowAt(bottle->Owner(), lessons.healTextId, [&lessons, drink] {
        engine::CallLater(lessons, 0, drink); // when the battle goes on
    });
    return true;
}

void FirstTimes::Update(UINewbieControl& lessons) {
    if (!m_hasHealed && !lessons.IsBusy() && !RoomData::IsSelfDead()) m_hasHealed = TeachHealing(lessons);
}

} // namespace client
