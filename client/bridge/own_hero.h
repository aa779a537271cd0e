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
// Predicts the player's own actions for the display: a throw, an ability, another weapon or a shot shows in buttons,
// arms, weapon and sounds before the server has confirmed it. Hits and damage are shown as verified, and so is
// everything about other players. The character's movement is predicted by MovementPrediction.
namespace client::OwnHero {

// The frame from which the buttons read what the followed character can do: the predicted one for the player's own
// character, else the verified one. Null: none.
sim::Frame* FrameOfButtons();
// Switches to a weapon slot, unless the predicted frame has it in hand already: a repeated tap would put the weapon
// away again.
void SwitchToSlot(int32_t slot);
// The frame that shows what a character's hands do and hold: the predicted one for the player's own character, else the
// verified one.
sim::Frame& FrameOfHands(sim::Frame& verified, lockstep::EntityHandle entity);
// The feedback key of an event (see lockstep::FeedbackKey), by which the view receives it from a predicted tick. Only
// events about the player's own character have one; 0: the view receives the event when it is verified.
uint64_t FeedbackKey(const lockstep::SimEventBase& event);

// Predicted ticks ignore the sticks, so that no character runs ahead. This applies the player's own aim, since weapons
// fire while the attack button is held.
void PredictAim(lockstep::FrameCore& predicted, const lockstep::TickInputs& next);

} // namespace client::OwnHero
