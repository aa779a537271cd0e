#pragma once
#include <string>

// Finds visible buttons and sticks that can't be pressed, since another element covers their centre, on screens of
// 16:9, 20:9 and 4:3. Those below a modal dialog or page are ignored.
namespace client {

std::string CoveredButtons(); // one line each; to be called after a frame

} // namespace client
