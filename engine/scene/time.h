#pragma once

// The frame's time, in seconds. Within a fixed step, Delta() is that step's length.
namespace engine::Time {

float Delta();         // of this frame, at the game's pace
float UnscaledDelta(); // of this frame, as it really passed
double Now();          // since the start, at the game's pace
double UnscaledNow();  // since the start, as it really passed
double ForLoading();   // what it may take of this frame: a part, or it would last the longer where frames are long
int Frame();           // one more each frame
float Scale();         // the game's pace: 1 as usual, 0 stands still
void SetScale(float scale);
float FixedDelta(); // between two fixed steps
void SetFixedDelta(float seconds);

} // namespace engine::Time
