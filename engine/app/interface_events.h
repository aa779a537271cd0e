#pragma once
union SDL_Event;

// Window events that are the interface's: what is written, the wheel, the mouse on its way over buttons.
namespace engine {

bool TakeByInterface(const SDL_Event& event); // true: the game must not see it
void ShowKeyboard();                          // once a frame: the system's, for as long as somebody writes

} // namespace engine
