#pragma once
#include <cstdint>

#include "lockstep/frame/handles.h"

namespace lockstep {
class FrameCore;
class SimEventBase;
struct TickInputs;
} // namespace lockstep
namespace sim {
class Frame;
}
// What the player has just told his hero to do, before the server has answered: a throw, an ability, another gun, a
// shot. Buttons, arm, gun and sounds show it at once; where he stands, what he hits and what hits him stays as all have
// agreed, and so does everything about others.
namespace client::OwnHero {

// In which the buttons of whoever is followed look what they can do. Null: none.
sim::Frame* FrameOfButtons();
// As he taps a weapon's slot. A second tap would put the gun away again: what he has just asked for counts.
void TakeInHand(int32_t slot);
// In which a hero's hands are: what they do, and what they hold.
sim::Frame& FrameOfHands(sim::Frame& verified, lockstep::EntityHandle entity);
// What an event of a predicted tick says of the own hero alone: see lockstep::FirstAnswer.
uint64_t FirstAnswer(const lockstep::SimEventBase& event);

// A guess takes no sticks, so nobody runs ahead in it. But the own trigger it has to know: guns fire while it is held.
void Foresee(lockstep::FrameCore& guess, const lockstep::TickInputs& next);

} // namespace client::OwnHero
