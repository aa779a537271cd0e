#pragma once
#include <string>
#include <string_view>

#include "client/framework/ui_manager.h"
#include "engine/ui/button.h"
#include "engine/ui/text.h"

// Finds texts and presses buttons of the visible interface, for tests.
namespace tests {

inline engine::Text* FindText(std::string_view text) { // null: not visible
    for (engine::Object* object : client::UIManager::Instance().MainUINode()->AllObjects())
        if (auto* found = object->Get<engine::Text>(); found && found->IsLive() && found->text == text) return found;
    return nullptr;
}
inline bool Press(std::string_view label) { // presses the button with this text; false: there is none
    engine::Text* text = FindText(label);
    auto* button = text ? text->Owner().GetAbove<engine::Button>() : nullptr;
    if (button) button->Click();
    return button != nullptr;
}

} // namespace tests
