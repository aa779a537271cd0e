#pragma once
#include "common/lifetimes.h"

// The battle's state, as its root component sets it for the views.
namespace client::BattleState {

inline auto& IsLoaded = common::PerBattle<bool>();  // the battle's scene
inline auto& IsLoadEnd = common::PerBattle<bool>(); // the loading screen is closed
inline auto& IsSelfEnd = common::PerBattle<bool>(); // the player's own battle is over
// Whether panels above characters are visible: not during the line-up, nor while the camera flies to the player's
// character.
inline auto& BarsShow = common::PerBattle<bool>(true);
inline auto& IsCovered = common::PerBattle<bool>();    // the start map or the line-up covers the player's character
inline auto& IsIntroduced = common::PerBattle<bool>(); // a challenge's introduction covers the player's character

} // namespace client::BattleState
