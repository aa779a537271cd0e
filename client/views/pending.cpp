// Weak bodies of what is declared and not written yet: the real ones win.
#include "client/framework/game_data.h"

#define WEAK __attribute__((weak))

namespace client {

namespace GameData {
static int32_t s_userId;
WEAK int32_t UserId() { return s_userId; }
WEAK void SetUserId(int32_t id) { s_userId = id; }
WEAK bool BattleOpenNewbieTip = true;
} // namespace GameData

} // namespace client
