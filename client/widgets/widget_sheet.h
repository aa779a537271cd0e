#pragma once
#include <string>

namespace client {

// Draws all widgets in each of their states, in several shapes of screen and languages, as PNG files in the folder:
// what people look at before they build a screen. It needs an Application with a window of 1600 x 720.
void DrawWidgetSheet(const std::string& folder);

} // namespace client
