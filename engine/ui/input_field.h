#pragma once
#include "engine/scene/ui_event.h"
#include "engine/ui/pointer.h"
#include "engine/ui/text.h"

namespace engine {

enum class ContentType : uint8_t { Standard, Integer, Decimal, Alphanumeric, Name, Email, Password, Pin };
ENUM_NAMES(ContentType, Standard, Integer, Decimal, Alphanumeric, Name, Email, Password, Pin)

// A text field of one or several lines. Its child "Text" shows the text, its child "Placeholder" is visible while it is
// empty.
struct InputField : Graphic, Pressable, Draggable {
    std::string text;
    ContentType contentType = ContentType::Standard;
    int characterLimit = 0; // 0: none
    bool multiline = false, readOnly = false, interactable = true;
    Color caretColor{255, 201, 51, 255}, selectionColor{56, 203, 255, 110};
    UIEvent<std::string> onValueChanged, onEndEdit, onSubmit; // onSubmit: when Enter is pressed

    void SetText(std::string_view to, bool notify = true); // truncated to what contentType and characterLimit allow
    void Activate();                                       // takes the keyboard focus
    void Deactivate();                                     // gives up the focus and raises onEndEdit
    bool IsFocused() const;

    size_t Caret = 0, Anchor = 0; // byte offsets in the text; the selection lies between them
    void Select(size_t from, size_t to);
    void SelectAll() { Select(0, text.size()); }
    std::string_view Selected() const;
    void Write(std::string_view letters); // replaces the selection
    void Erase(size_t from, size_t to);

    void OnPointerDown(Pointer& pointer) override;
    float DragThreshold() const override { return 2; }
    void OnDrag(Pointer& pointer) override;
    void OnDisable() override;
    void Arrange() override;
    void Draw(DrawState& state) override;
    void Below(DrawState& state) override;

    std::string Composed; // preliminary text of the system's input method (IME), not yet part of `text`

  private:
    engine::Text* Label() const;
    void FollowCaret(engine::Text& label) const;
    size_t ToShown(size_t byte) const; // from offsets in `text` to the shown text, where a password is dots
    size_t FromShown(size_t byte) const;
    size_t ShownCaret() const; // behind the composed text
    size_t PlaceAt(const Pointer& pointer) const;
    bool Allows(uint32_t letter, size_t at) const;
    bool IsHidden() const { return contentType == ContentType::Password || contentType == ContentType::Pin; }
    double m_blinkFrom = 0;
};

// Keys and key combinations that edit text.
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
    Tab, // focuses the next field among the siblings
    SelectAll,
    Copy,
    Cut,
    Paste
};
// Keyboard input for the focused field, passed on from the window's events.
namespace Keyboard {
InputField* Focus(); // null: no field has the focus, and keys belong to the game
void Type(std::string_view utf8);
void Compose(std::string_view utf8); // preliminary text of the system's input method (IME); empty: finished
void FinishComposing();              // writes this text as it is
bool Press(EditKey key, bool select = false, bool byWord = false); // false: no field has the focus
// Access to the system's clipboard; internal until set.
extern std::function<std::string()> ReadClipboard;
extern std::function<void(const std::string&)> WriteClipboard;
extern std::function<void()> ResetInputMethod; // or it goes on composing in the next field
} // namespace Keyboard

} // namespace engine
