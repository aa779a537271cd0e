#include "client/hud/first_times.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_blood_bottle_control.h"
#include "engine/scene/routines.h"
#include "engine/ui/button.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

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

static bool IsMonsterNear(sim::Frame& frame, lockstep::EntityHandle self) {
    constexpr float Near = 12;
    const glm::vec3 at = ToScene(frame.Get<lockstep::Pose3D>(self).Position);
    for (auto [entity, npc] : frame.All<sim::Npc>())
        if (glm::distance(ToScene(frame.Get<lockstep::Pose3D>(entity).Position), at) < Near) return true;
    return false;
}
// When half of the bullets are gone, there are others to fill in, and nobody is there to shoot at.
static bool TeachReloading(const UINewbieControl& lessons) {
    UIAttackControl* attack = UIAttackControl::Instance.Get();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    if (lessons.reloadTextId == 0 || !attack || attack->IsDown() || !attack->OffersReload() || !attack->reloadBtn ||
        !attack->reloadBtn->Owner().IsActiveInScene() || !frame || !frame->Exists(self))
        return false;
    const sim::WeaponInst& gun = sim::WeaponUtils::Weapon(*frame, self);
    if (gun.BulletNum * 2 > gun.ClipSize || IsMonsterNear(*frame, self)) return false;
    UINewbieTextControl::ShowAt(*attack->reloadBtn, lessons.reloadTextId, false);
    return true;
}

void FirstTimes::Update(UINewbieControl& lessons) {
    if (lessons.IsBusy() || RoomData::IsSelfDead()) return;
    if (!m_hasHealed && TeachHealing(lessons))
        m_hasHealed = true;
    else if (!m_hasReloaded && TeachReloading(lessons))
        m_hasReloaded = true;
}

} // namespace client
