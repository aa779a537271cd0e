#include "client/net/battle_newbie_data.h"

#include "sim/tables/birth_config.h"

namespace client::BattleNewbieData {

void InitData() {
    Switches.fill(false);
    DefaultTxtId = 0;
}
static bool IsTutorial() { return sim::BirthConfig::GameModel1 == sim::GameModel::Challenge; }
bool IsShown(Switch control) { return !IsTutorial() || Switches[control]; }
bool IsTipShown(Switch tip) { return IsTutorial() && Switches[tip - 1] && Switches[tip]; }

} // namespace client::BattleNewbieData
