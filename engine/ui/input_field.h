#pragma once
#include "engine/scene/ui_event.h"
#include "engine/ui/pointer.h"
#include "engine/ui/text.h"

namespace engine {

enum class ContentType : uint8_t { Standard, Integer, Decimal, Alphanumeric, Name, Email, Password, Pin };
ENUM_NAMES(ContentType, Standard, Integer, Decimal, Alphanumeric, Name, Email, Password, Pin)

// A line, or several, that the player writes. Its child "Text" shows it, "Placeholder" shows while it is empty.
struct InputField : Graphic, Pressable, Draggable {
    std::string text;
    ContentType contentType = ContentType::Standard;
    int characterLimit = 0; // 0: none
    bool multiline = false, readOnly = false, interactable = true;
    Color caretColor{255, 201, 51, 255}, selectionColor{56, 203, 255, 110};
    UIEvent<std::string> onValueChanged, onEndEdit, onSubmit; // onSubmit: with Enter

    void SetText(std::string_view to, bool notify = true); // cut to what the field allows
    void Activate();                                       // it is written in from now on
    void Deactivate();                                     // raises onEndEdit
    bool IsFocused() const;

    size_t Caret = 0, Anchor = 0; // bytes in the text; between them lies the selection
    void Select(size_t from, size_t to);
    void SelectAll() { Select(0, text.size()); }
    std::string_view Selected() const;
    void Write(std::string_view letters); // in place of the selection
    void Erase(size_t from, size_t to);

    void OnPointerDown(Pointer& pointer) override;
    float DragThreshold() const override { return 2; }
    void OnDrag(Pointer& pointer) override;
    void OnDisable() override;
    void Arrange() override;
    void Draw(DrawState& state) override;
    void Below(DrawState& state) override;

    std::string Composed; // what the system's keyboard is still choosing

  private:
    engine::Text* Label() const;
    void FollowCaret(engine::Text& label) const;
    size_t ToShown(size_t byte) const; // a password's letters are dots
    size_t FromShown(size_t byte) const;
    size_t PlaceAt(const Pointer& pointer) const;
    bool Allows(uint32_t letter, size_t at) const;
    bool IsHidden() const { return contentType == ContentType::Password || contentType == ContentType::Pin; }
    double m_blinkFrom = 0;
};

// What the keyboard does, told from outside. The field that has the focus gets it.
enum class EditKey : uint8_t {
    Left,
    Right,
    Up,
    Down,
    Home,
    End,
    Backspace,
    Delete,
    Enter,
    Escape,
    Tab, // on to the next field beside this one
    SelectAll,
    Copy,
    Cut,
    Paste
};
namespace Keyboard {
InputField* Focus(); // null: nobody writes, and the keys are the game's
void Type(std::string_view utf8);
void Compose(std::string_view utf8); // letters that the system's keyboard is still choosing; empty: no more
bool Press(EditKey key, bool select = false, bool byWord = false); // false: nobody writes
// The system's clipboard, where there is one.
extern std::function<std::string()> ReadClipboard;
extern std::function<void(const std::string&)> WriteClipboard;
} // namespace Keyboard

} // namespace engine
