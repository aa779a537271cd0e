#pragma once
#include <string>

// Buttons and sticks that show, but whose middle no finger reaches, as something else lies above it: on an ordinary
// phone, a long one and a tablet. What lies below a question or a page that fills the screen waits for its turn.
namespace client {

std::string CoveredButtons(); // a line for each; after a frame

} // namespace client
