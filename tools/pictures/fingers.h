#pragma once
#include <SDL.h>

#include <glm/vec2.hpp>

namespace tools {

// A finger on the window, as a phone tells it: SDL_FINGERDOWN, SDL_FINGERMOTION or SDL_FINGERUP at a place on a picture
// of 1280 * 720, from the upper left.
inline void Touch(uint32_t what, int finger, glm::vec2 at) {
    SDL_Event event{};
    event.type = what;
    event.tfinger.fingerId = finger;
    event.tfinger.x = at.x / 1280, event.tfinger.y = at.y / 720;
    SDL_PushEvent(&event);
}

} // namespace tools
