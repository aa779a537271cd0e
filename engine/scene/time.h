#pragma once

// The time of the current frame, in seconds. During a fixed step, Delta() is FixedDelta().
namespace engine::Time {

float Delta();         // length of this frame in game time (scaled by Scale())
float UnscaledDelta(); // length of this frame in real time
double Now();          // game time since the start
double UnscaledNow();  // real time since the start
// Seconds that loading may take in this frame: a share of the frame's length, so that low frame rates don't prolong
// loading.
double ForLoading();
int Frame();   // frame counter
float Scale(); // speed of game time: 1 is normal, 0 pauses
void SetScale(float scale);
float FixedDelta(); // interval of fixed steps
void SetFixedDelta(float seconds);

} // namespace engine::Time
