#pragma once
#include <SDL.h>

#include <glm/vec2.hpp>

namespace tools {

// Pushes a touch event: SDL_FINGERDOWN, SDL_FINGERMOTION or SDL_FINGERUP, at a position from the upper left of a window
// of 1280 x 720.
inline void Touch(uint32_t what, int finger, glm::vec2 at) {
    SDL_Event event{};
    event.type = what;
    event.tfinger.fingerId = finger;
    event.tfinger.x = at.x / 1280;
    event.tfinger.y = at.y / 720;
    SDL_PushEvent(&event);
}

} // namespace tools
