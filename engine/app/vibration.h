#pragma once

// Vibration of the phone or the game pad, for Device::GetVibration().
namespace engine {

void StartVibration(); // does nothing without such hardware
void StopVibration();

} // namespace engine
