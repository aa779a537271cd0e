#pragma once
#include <string>

namespace client {

// Renders all widgets in all states, at several aspect ratios and in several languages, and saves the images as PNG
// files in the folder. Needs an Application with a window of 1600 x 720.
void DrawWidgetSheet(const std::string& folder);

} // namespace client
