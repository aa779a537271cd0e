#include "engine/app/interface_events.h"

#include <SDL.h>

#include <optional>

#include "engine/app/device.h"
#include "engine/app/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/rectangle.h"

namespace engine {

static std::optional<EditKey> EditKeyOf(SDL_Keycode key, bool isCommand) {
    if (isCommand) {
        switch (key) {
        case SDLK_a:
            return EditKey::SelectAll;
        case SDLK_c:
            return EditKey::Copy;
        case SDLK_x:
            return EditKey::Cut;
        case SDLK_v:
            return EditKey::Paste;
        default:
            break;
        }
    }
    switch (key) {
    case SDLK_LEFT:
        return EditKey::Left;
    case SDLK_RIGHT:
        return EditKey::Right;
    case SDLK_UP:
        return EditKey::Up;
    case SDLK_DOWN:
        return EditKey::Down;
    case SDLK_HOME:
        return EditKey::Home;
    case SDLK_END:
        return EditKey::End;
    case SDLK_BACKSPACE:
        return EditKey::Backspace;
    case SDLK_DELETE:
        return EditKey::Delete;
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
        return EditKey::Enter;
    case SDLK_ESCAPE:
    case SDLK_AC_BACK:
        return EditKey::Escape;
    case SDLK_TAB:
        return EditKey::Tab;
    default:
        return std::nullopt;
    }
}

static vec2 MousePlace() {
    int x, y;
    SDL_GetMouseState(&x, &y);
    return {x, Screen::Height() - y};
}

bool HandleByInterface(const SDL_Event& event) {
    static bool isShortcut = false; // the letter that comes with Ctrl and a key isn't typed
    switch (event.type) {
    case SDL_KEYDOWN: {
        InputField* field = Keyboard::Focus();
        if (!field) return false;
        // SDL reports keys that end a composition before the text with which the input method finishes it.
        for (SDL_Event text; !field->Composed.empty();) {
            if (SDL_PeepEvents(&text, 1, SDL_GETEVENT, SDL_TEXTEDITING, SDL_TEXTINPUT) <= 0) break;
            HandleByInterface(text);
        }
        const auto mods = event.key.keysym.mod;
        const bool isCommand = mods & (KMOD_CTRL | KMOD_GUI);
        SDL_Keycode code = event.key.keysym.sym;
        const SDL_Scancode place = event.key.keysym.scancode;
        isShortcut = isCommand && !(mods & KMOD_ALT) && place < SDL_SCANCODE_LCTRL;
        // Cyrillic and other layouts have no Latin letters, but their keys show them.
        if (isCommand && place <= SDL_SCANCODE_Z) code = SDL_GetKeyFromName(Input::NameOf(Key(place)).c_str());
        if (auto key = EditKeyOf(code, isCommand)) Keyboard::Press(*key, mods & KMOD_SHIFT, isCommand);
        return true; // while a text field has the focus, keys don't control the game
    }
    case SDL_KEYUP:
        isShortcut = false;
        return false;
    case SDL_TEXTINPUT:
        if (!Keyboard::Focus()) return false;
        if (!isShortcut) Keyboard::Type(event.text.text);
        return true;
    case SDL_TEXTEDITING:
        Keyboard::Compose(event.edit.text);
        return Keyboard::Focus();
    case SDL_MOUSEWHEEL:
        return Pointers::Wheel(MousePlace(), {event.wheel.preciseX, event.wheel.preciseY});
    case SDL_MOUSEMOTION: // moves with the button pressed are handled as presses
        if (event.motion.which != SDL_TOUCH_MOUSEID && !(event.motion.state & SDL_BUTTON_LMASK))
            Pointers::Move(Pointer::Mouse, {event.motion.x, Screen::Height() - event.motion.y});
        return false;
    default:
        return false;
    }
}

void ShowKeyboard() {
    static bool isOpened = false; // for a text field
    InputField* field = Keyboard::Focus();
    const bool isShown = SDL_IsTextInputActive();
    // Phones close their keyboard on a gesture or the back button.
    if (field && isOpened && !isShown) field->Deactivate();
    field = Keyboard::Focus();
    isOpened = field;
    if (!field) {
        if (isShown) SDL_StopTextInput();
        return;
    }
    if (isShown) return;
    Keyboard::ReadClipboard = Device::Clipboard;
    Keyboard::WriteClipboard = [](const std::string& text) { Device::SetClipboard(text); };
    Keyboard::ResetInputMethod = [] {
        SDL_StopTextInput();
        SDL_StartTextInput();
    };
    const auto corners = CornersOf(field->Owner());
    const vec2 low = Screen::FromCanvas(corners[0]), high = Screen::FromCanvas(corners[2]);
    SDL_Rect place{int(low.x), Screen::Height() - int(high.y), int(high.x - low.x), int(high.y - low.y)};
    SDL_SetTextInputRect(&place); // the system keeps this area visible above its keyboard
    SDL_StartTextInput();
}

} // namespace engine
