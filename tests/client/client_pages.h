#pragma once
#include <string>
#include <string_view>

#include "client/framework/ui_manager.h"
#include "engine/ui/button.h"
#include "engine/ui/text.h"

// What a player reads and presses, for tests.
namespace tests {

inline engine::Text* FindText(std::string_view text) { // null: it doesn't show
    for (engine::Object* object : client::UIManager::Instance().MainUINode()->AllObjects())
        if (auto* found = object->Get<engine::Text>(); found && found->IsLive() && found->text == text) return found;
    return nullptr;
}
inline bool Press(std::string_view label) { // the button around it
    engine::Text* text = FindText(label);
    auto* button = text ? text->Owner().GetAbove<engine::Button>() : nullptr;
    if (button) button->Click();
    return button != nullptr;
}

} // namespace tests
