#pragma once

// What the battle's root tells the views of the map.
namespace client::BattleState {

inline bool IsThere = false;   // there is a battle scene
inline bool IsLoadEnd = false; // its loading screen has gone
inline bool IsSelfEnd = false; // the own battle is over
inline bool BarsShow = true;   // over heads; not while the camera flies

} // namespace client::BattleState
