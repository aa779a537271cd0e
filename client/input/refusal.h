#pragma once
#include "client/framework/game_event.h"

// Why a press does nothing. The hint that stands for it says so at once.
namespace client {

enum class Refusal { NoBrew = 13, NoWound, NoBullets = 16, LetGo }; // the hints' ids

bool StillHolds(Refusal why); // else a new press would do something

inline void Tell(Refusal why) { GameEvent::DispatchEvent("Refusal", {int32_t(why)}); }

} // namespace client
