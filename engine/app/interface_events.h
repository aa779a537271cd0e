#pragma once
union SDL_Event;

// Passes window events to the interface: text input, mouse wheel and hovering.
namespace engine {

bool HandleByInterface(const SDL_Event& event); // true: handled; the game must not get it
void ShowKeyboard(); // once a frame: shows the system's keyboard while a text field has the focus

} // namespace engine
