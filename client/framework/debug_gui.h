#pragma once
#include <string_view>

// Plain labels and buttons for testers. They stand for one frame: whoever wants them asks anew each frame. Places are
// pixels from the upper left corner.
//     if (DebugGui::Button(50, 10, 200, 40, "Win")) Win();
namespace client::DebugGui {

void Label(float x, float y, float width, float height, std::string_view text);
bool Button(float x, float y, float width, float height,
            std::string_view text); // true: it was pressed since the last frame
float Width(), Height();            // of the screen

} // namespace client::DebugGui
