#pragma once
#include <array>

#include "client/net/battle_match_data.h"
#include "common/lasting.h"

// The tutorial shows the controls and their tips one by one; elsewhere every control is there and no tip is.
namespace client::BattleNewbieData {

// The tutorial's overlay switches them by number.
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
bool IsShown(Switch control);
bool IsTipShown(Switch tip); // its control stands before it, and must be shown, too

inline bool IsShowMove() { return IsShown(ShowMove); }
inline bool IsShowHealth() { return IsShown(ShowHealth); }
inline bool IsShowAttack() { return IsShown(ShowAttack); }
inline bool IsShowAbility() { return IsShown(ShowAbility); }
inline bool IsShowTac() { return IsShown(ShowTac); }
inline bool IsShowSwitch() { return IsShown(ShowSwitch); }
inline bool IsShowReload() { return IsShown(ShowReload); }
inline bool IsShowWeapon() { return IsShown(ShowWeapon); }
inline bool IsShowBloodBottle() { return IsShown(ShowBloodBottle); }
inline bool IsShowShowPick() { return IsShown(ShowPick); }
inline bool IsShowMoveTip() { return IsTipShown(ShowMoveTip); }
inline bool IsShowHealthTip() { return IsTipShown(ShowHealthTip); }
inline bool IsShowAttackTip() { return IsTipShown(ShowAttackTip); }
inline bool IsShowAbilityTip() { return IsTipShown(ShowAbilityTip); }
inline bool IsShowTacTip() { return IsTipShown(ShowTacTip); }
inline bool IsShowSwitchTip() { return IsTipShown(ShowSwitchTip); }
inline bool IsShowReloadTip() { return IsTipShown(ShowReloadTip); }
inline bool IsShowBloodBottleTip() { return IsTipShown(ShowBloodBottleTip); }
inline bool IsShowShowPickTip() { return IsTipShown(ShowPickTip); }

// An offline battle against robots; without pools they are drawn from all heroes.
void JoinNewbieRoom(const std::string& mapName, int32_t avatarId, int32_t skinId, int32_t level, int32_t teamNum,
                    int32_t robotNum, const std::vector<LocalRobotData>& robotPools, const common::Value& backData);

} // namespace client::BattleNewbieData
