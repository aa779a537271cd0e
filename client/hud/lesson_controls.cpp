#include "client/bridge/room_data.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_weapon_item.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_blood_bottle_control.h"
#include "client/input/ui_equipment_control.h"
#include "client/net/battle_newbie_data.h"
#include "engine/ui/rectangle.h"

// Shows the controls that a challenge has enabled so far, and the tips that point at them.
namespace client {

bool UINewbieControl::Switch(const std::string& key, bool isOpen) {
    using namespace BattleNewbieData;
    using Self = UINewbieControl;
    static constexpr struct {
        std::string Self::* Key;
        BattleNewbieData::Switch Which;
    } switches[] = {{&Self::moveKey, ShowMove},
                    {&Self::moveTipKey, ShowMoveTip},
                    {&Self::reloadKey, ShowReload},
                    {&Self::reloadTipKey, ShowReloadTip},
                    {&Self::attackKey, ShowAttack},
                    {&Self::attackTipKey, ShowAttackTip},
                    {&Self::switchKey, ShowSwitch},
                    {&Self::switchTipKey, ShowSwitchTip},
                    {&Self::abilityKey, ShowAbility},
                    {&Self::abilityTipKey, ShowAbilityTip},
                    {&Self::tacKey, ShowTac},
                    {&Self::tacTipKey, ShowTacTip},
                    {&Self::healthKey, ShowHealth},
                    {&Self::healthTipKey, ShowHealthTip},
                    {&Self::weaponKey, ShowWeapon},
                    {&Self::bloodBottleKey, ShowBloodBottle},
                    {&Self::bloodBottleTipKey, ShowBloodBottleTip},
                    {&Self::pickKey, ShowPick},
                    {&Self::pickTipKey, ShowPickTip}};
    for (const auto& each : switches) {
        if (this->*each.Key != key) continue;
        Switches[each.Which] = isOpen;
        return true;
    }
    return false;
}
void UINewbieControl::ShowTips() {
    using namespace BattleNewbieData;
    const bool lives = !RoomData::IsSelfDead();
    SetShown(moveTipNode, lives && IsShowMoveTip());
    const UIAttackControl* attack = UIAttackControl::Instance.Get();
    SetShown(reloadTipNode, lives && IsShowReloadTip() && attack && attack->CanReload());
    SetShown(attackTipNode, lives && IsShowAttackTip());
    SetShown(switchTipNode, lives && IsShowSwitchTip());
    if (const UIEquipmentControl* guns = UIEquipmentControl::Instance.Get(); guns && switchTipNode->IsActive()) {
        const bool isFirstInHand = guns->weapon0->Get<UIWeaponItem>()->markImg->IsActive();
        engine::SetCanvasPosition(*switchTipNode,
                                  engine::CanvasPosition(isFirstInHand ? *guns->weapon1 : *guns->weapon0));
    }
    SetShown(abilityTipNode, lives && IsShowAbilityTip());
    SetShown(tacTipNode, lives && IsShowTacTip());
    const UIBloodBottleControl* bottle = UIBloodBottleControl::Instance.Get();
    SetShown(bloodBottleTipNode, lives && IsShowBloodBottleTip() && bottle && bottle->CanDrink());
}

} // namespace client
