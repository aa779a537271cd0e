#pragma once
#include <array>

#include "client/net/battle_match_data.h"
#include "common/lifetimes.h"

// The tutorial shows the controls and their tips one by one. In all other battles every control is visible, without
// tips.
namespace client::BattleNewbieData {

// The numbers by which the tutorial's overlay shows controls and tips.
enum Switch : int32_t {
    ShowMove,
    ShowMoveTip,
    ShowHealth,
    ShowHealthTip,
    ShowAttack,
    ShowAttackTip,
    ShowAbility,
    ShowAbilityTip,
    ShowTac,
    ShowTacTip,
    ShowSwitch,
    ShowSwitchTip,
    ShowReload,
    ShowReloadTip,
    ShowWeapon,
    ShowBloodBottle,
    ShowBloodBottleTip,
    ShowPick,
    ShowPickTip,
    SwitchCount,
};
inline auto& Switches = common::PerBattle<std::array<bool, SwitchCount>>();
inline auto& DefaultTxtId = common::PerBattle<int32_t>(); // of the tutorial's text; 0: none

void InitData();

// Whether a control is shown.
bool IsShowMove();
bool IsShowHealth();
bool IsShowAttack();
bool IsShowAbility();
bool IsShowTac();
bool IsShowSwitch();
bool IsShowReload();
bool IsShowWeapon();
bool IsShowBloodBottle();
bool IsShowShowPick();

// Whether a control's tip is shown. A hidden control has no tip.
bool IsShowMoveTip();
bool IsShowHealthTip();
bool IsShowAttackTip();
bool IsShowAbilityTip();
bool IsShowTacTip();
bool IsShowSwitchTip();
bool IsShowReloadTip();
bool IsShowBloodBottleTip();
bool IsShowShowPickTip();

// Starts an offline battle against bots; without pools their heroes come from a built-in list.
void JoinNewbieRoom(const std::string& mapName, int32_t avatarId, int32_t skinId, int32_t level, int32_t teamNum,
                    int32_t robotNum, const std::vector<LocalRobotData>& robotPools, const common::Value& backData);

} // namespace client::BattleNewbieData
