#include <SDL.h>

#include "engine/app/interface_events.h"
#include "tests/engine/ui/ui_test.h"

namespace engine {

struct InputFieldTest : InterfaceTest {
    InputField& Make(const std::string& fields = "") {
        return *Add(R"({"Rect": ["Center", 0, 0, 300, 50], "InputField": {)" + fields +
                    R"(}, "Children": [{"Name": "Text", "Rect": ["Fill", 10, 0, 10, 0], "Text": {"align": "Left", "size": 24}}]})")
                    .Get<InputField>();
    }
    static std::string Shown(const InputField& field) { return field.Owner().Find("Text")->Get<Text>()->text; }
};

TEST_F(InputFieldTest, AcceptsOnlyWhatItsContentTypeAllows) {
    struct Case {
        const char *Fields, *Typed, *Expected;
    };
    const Case cases[] = {
        {"", "Ёж 12\n\x01", "Ёж 12"},
        {R"("multiline": true)", "a\nb", "a\nb"},
        {R"("characterLimit": 3)", "Приветы", "При"},
        {R"("contentType": "Integer")", "-1a2-3.", "-123"},
        {R"("contentType": "Decimal")", "1.5.2", "1.52"},
        {R"("contentType": "Alphanumeric")", "a_b Ж9", "ab9"},
        {R"("contentType": "Email")", "a b@c@d.de", "ab@cd.de"},
        {R"("contentType": "Pin")", "12 a4", "124"},
        {"", "broken \xff\xd0", "broken "},
        {R"("readOnly": true)", "no", ""},
    };
    for (const Case& each : cases) {
        InputField& field = Make(each.Fields);
        Step();
        field.Activate();
        Keyboard::Type(each.Typed);
        EXPECT_EQ(field.text, each.Expected) << each.Fields;
        field.Owner().Destroy();
    }
}

TEST_F(InputFieldTest, KeysMoveSelectAndErase) {
    InputField& field = Make();
    Step();
    EXPECT_FALSE(Keyboard::Press(EditKey::Left)); // no field has the focus: the key belongs to the game
    std::string ended;
    field.onEndEdit.Handlers.Add([&](const std::string& text) { ended = text; });
    field.Activate();
    Keyboard::Type("Ёж ест ежа");
    Keyboard::Press(EditKey::Backspace);
    EXPECT_EQ(field.text, "Ёж ест еж");
    Keyboard::Press(EditKey::Left, true, true); // selects the last word
    EXPECT_EQ(field.Selected(), "еж");
    Keyboard::Press(EditKey::Cut);
    Keyboard::Press(EditKey::Home);
    Keyboard::Press(EditKey::Paste);
    EXPECT_EQ(field.text, "ежЁж ест ");
    Keyboard::Press(EditKey::SelectAll);
    Keyboard::Type("x");
    EXPECT_EQ(field.text, "x");
    Keyboard::Compose("에");
    Step();
    EXPECT_EQ(field.text, "x");
    EXPECT_EQ(Shown(field), "x에");
    Keyboard::Type("엔");
    EXPECT_EQ(field.text, "x엔");
    Keyboard::Press(EditKey::Enter);
    EXPECT_EQ(ended, "x엔");
    EXPECT_EQ(Keyboard::Focus(), nullptr);

    InputField& other = Make();
    Step();
    field.Activate();
    for (InputField* next : {&other, &field}) {
        Keyboard::Press(EditKey::Tab);
        EXPECT_EQ(Keyboard::Focus(), next);
    }
    Keyboard::Press(EditKey::Enter); // onEndEdit isn't raised again
}

TEST_F(InputFieldTest, WhatAnInputMethodComposesStaysInItsField) {
    InputField &name = Make(), &password = Make(R"("contentType": "Password")");
    Step();
    name.Activate();
    Keyboard::Compose("Nguyễn");
    Keyboard::Press(EditKey::Tab);
    Keyboard::Type("Nguyễn"); // sent by the input method only now
    Keyboard::Compose("mật");
    Step();
    EXPECT_EQ(Shown(password), "•••");
    password.Deactivate();
    EXPECT_EQ(name.text + " " + password.text, "Nguyễn mật");
}

TEST_F(InputFieldTest, ShortcutsWorkOnKeyboardsWithoutLatinLetters) {
    InputField& field = Make();
    Step();
    field.Activate();
    Keyboard::WriteClipboard("copied ");
    SDL_Event control{.type = SDL_KEYDOWN}, word{.type = SDL_TEXTINPUT};
    control.key.keysym = {SDL_SCANCODE_LCTRL, SDLK_LCTRL, KMOD_LCTRL, 0};
    SDL_strlcpy(word.text.text, "composed ", sizeof word.text.text);
    HandleByInterface(control);
    HandleByInterface(word); // input methods finish a word when Ctrl is pressed
    for (const uint16_t modifiers : {KMOD_LCTRL, KMOD_NONE}) {
        SDL_Event key{.type = SDL_KEYDOWN}, letter{.type = SDL_TEXTINPUT};
        key.key.keysym = {SDL_SCANCODE_V, 0x43c, modifiers, 0};
        SDL_strlcpy(letter.text.text, "м", sizeof letter.text.text);
        HandleByInterface(key);
        HandleByInterface(letter);
    }
    EXPECT_EQ(field.text, "composed copied м");
}

TEST_F(InputFieldTest, APasswordShowsDotsAndIsReplacedButNotCopied) {
    InputField& field = Make(R"("contentType": "Password")");
    Step();
    field.Activate();
    Keyboard::Type("gehéim");
    Step();
    EXPECT_EQ(Shown(field), "••••••");
    Keyboard::WriteClipboard("before");
    Keyboard::Press(EditKey::SelectAll);
    Keyboard::Press(EditKey::Copy);
    EXPECT_EQ(Keyboard::ReadClipboard(), "before");
    field.Deactivate();
    Pointers::Down(0, At(-100, 0));
    Pointers::Move(0, At(-90, 0)); // fingers slip
    Pointers::Up(0, At(-90, 0));
    Keyboard::Type("neu");
    EXPECT_EQ(field.text, "neu");
    Keyboard::Press(EditKey::Escape);
    field.SetText("old");
    field.Activate(); // as Tab does
    Keyboard::Type("new");
    EXPECT_EQ(field.text, "new");
}

TEST_F(InputFieldTest, PressesMoveTheCaret) {
    InputField& field = Make();
    field.text = "wwwwww";
    Step();
    Pointers::Down(0, At(-140, 0));
    EXPECT_TRUE(field.IsFocused());
    EXPECT_EQ(field.Caret, 0u);
    Pointers::Move(0, At(145, 0));
    EXPECT_EQ(field.Selected(), "wwwwww");
    Pointers::Up(0, At(145, 0));
    Pointers::Down(0, At(500, 300)); // a press elsewhere ends the input
    EXPECT_FALSE(field.IsFocused());
}

} // namespace engine
