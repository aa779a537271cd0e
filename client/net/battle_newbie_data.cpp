#include "client/net/battle_newbie_data.h"

#include "sim/tables/birth_config.h"

namespace client::BattleNewbieData {

void InitData() {
    Switches.fill(false);
    DefaultTxtId = 0;
}
static bool IsTutorial() { return sim::BirthConfig::GameModel1 == sim::GameModel::Challenge; }
static bool IsShown(Switch control) { return !IsTutorial() || Switches[control]; }
static bool IsTipShown(Switch control, Switch tip) { return IsTutorial() && Switches[control] && Switches[tip]; }

bool IsShowMove() { return IsShown(ShowMove); }
bool IsShowHealth() { return IsShown(ShowHealth); }
bool IsShowAttack() { return IsShown(ShowAttack); }
bool IsShowAbility() { return IsShown(ShowAbility); }
bool IsShowTac() { return IsShown(ShowTac); }
bool IsShowSwitch() { return IsShown(ShowSwitch); }
bool IsShowReload() { return IsShown(ShowReload); }
bool IsShowWeapon() { return IsShown(ShowWeapon); }
bool IsShowBloodBottle() { return IsShown(ShowBloodBottle); }
bool IsShowShowPick() { return IsShown(ShowPick); }

bool IsShowMoveTip() { return IsTipShown(ShowMove, ShowMoveTip); }
bool IsShowHealthTip() { return IsTipShown(ShowHealth, ShowHealthTip); }
bool IsShowAttackTip() { return IsTipShown(ShowAttack, ShowAttackTip); }
bool IsShowAbilityTip() { return IsTipShown(ShowAbility, ShowAbilityTip); }
bool IsShowTacTip() { return IsTipShown(ShowTac, ShowTacTip); }
bool IsShowSwitchTip() { return IsTipShown(ShowSwitch, ShowSwitchTip); }
bool IsShowReloadTip() { return IsTipShown(ShowReload, ShowReloadTip); }
bool IsShowBloodBottleTip() { return IsTipShown(ShowBloodBottle, ShowBloodBottleTip); }
bool IsShowShowPickTip() { return IsTipShown(ShowPick, ShowPickTip); }

} // namespace client::BattleNewbieData
