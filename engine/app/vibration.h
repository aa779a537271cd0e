#pragma once

// What shakes: the phone, or what the player holds in his hands. See Device::GetVibration().
namespace engine {

void StartVibration(); // silent where nothing can
void StopVibration();

} // namespace engine
