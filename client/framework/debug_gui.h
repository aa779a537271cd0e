#pragma once
#include <string_view>

// Immediate-mode labels and buttons for testers: each call draws for one frame, so repeat it every frame. Positions are
// pixels from the upper left corner.
//     if (DebugGui::Button(50, 10, 200, 40, "Win")) Win();
namespace client::DebugGui {

void Label(float x, float y, float width, float height, std::string_view text);
// True: pressed since the last frame.
bool Button(float x, float y, float width, float height, std::string_view text);
float Width(), Height(); // of the screen

} // namespace client::DebugGui
