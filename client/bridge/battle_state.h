#pragma once
#include "common/lasting.h"

// What the battle's root tells the views of the map.
namespace client::BattleState {

inline auto& IsThere = common::PerBattle<bool>();      // there is a battle scene
inline auto& IsLoadEnd = common::PerBattle<bool>();    // its loading screen has gone
inline auto& IsSelfEnd = common::PerBattle<bool>();    // the own battle is over
inline auto& BarsShow = common::PerBattle<bool>(true); // over heads; not while the camera flies
inline auto& IsCovered = common::PerBattle<bool>();    // the map of starts or the line-ups hide the own hero

} // namespace client::BattleState
