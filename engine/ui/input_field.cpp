#include "engine/ui/input_field.h"

#include <algorithm>
#include <cmath>

#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/utf8.h"

namespace engine {
COMPONENT(InputField, Graphic, text, contentType, characterLimit, multiline, readOnly, interactable, caretColor,
          selectionColor, onValueChanged, onEndEdit, onSubmit, Activate, Deactivate)

static constexpr std::string_view Dot = "\u2022";
static constexpr float CaretWidth = 2.5f;

Text* InputField::Label() const {
    Object* label = Owner().FindBelow("Text");
    return label ? label->Get<Text>() : nullptr;
}

// --- Input validation

static bool IsDigit(uint32_t letter) { return letter >= '0' && letter <= '9'; }
static bool IsLatin(uint32_t letter) { return (letter | 32) >= 'a' && (letter | 32) <= 'z'; }

bool InputField::Allows(uint32_t letter, size_t at) const {
    if (letter == '\n') return multiline;
    if (letter < ' ' || letter == 0x7f || letter == 0xfffd) return false;
    switch (contentType) {
    case ContentType::Integer:
        return IsDigit(letter) || (letter == '-' && at == 0 && !text.starts_with('-'));
    case ContentType::Decimal:
        return IsDigit(letter) || (letter == '-' && at == 0 && !text.starts_with('-')) ||
               (letter == '.' && text.find('.') == text.npos);
    case ContentType::Alphanumeric:
        return IsDigit(letter) || IsLatin(letter);
    case ContentType::Name:
        return IsLatin(letter) || letter >= 0xc0 || letter == ' ' || letter == '\'' || letter == '-';
    case ContentType::Email:
        return letter < 0x7f && letter != ' ' && (letter != '@' || text.find('@') == text.npos);
    case ContentType::Pin:
        return IsDigit(letter);
    case ContentType::Standard:
    case ContentType::Password:
        return true;
    }
    return true;
}

void InputField::Write(std::string_view letters) {
    const std::string before = text;
    text.erase(std::min(Caret, Anchor), Selected().size());
    Caret = Anchor = std::min({Caret, Anchor, text.size()});
    size_t count = CodePointCount(text);
    for (size_t at = 0; at < letters.size();) {
        const size_t from = at;
        const uint32_t letter = NextCodePoint(letters, at);
        if (!Allows(letter, Caret)) continue;
        if (characterLimit > 0 && count >= size_t(characterLimit)) break;
        text.insert(Caret, letters.substr(from, at - from));
        Caret += at - from;
        ++count;
    }
    Anchor = Caret;
    m_blinkFrom = Time::Now();
    if (text != before) onValueChanged.Raise(text);
}

void InputField::Erase(size_t from, size_t to) {
    from = std::min(from, text.size());
    to = std::min(to, text.size());
    Caret = Anchor = from;
    m_blinkFrom = Time::Now();
    if (from >= to) return;
    text.erase(from, to - from);
    onValueChanged.Raise(text);
}

void InputField::SetText(std::string_view to, bool notify) {
    const std::string before = std::move(text);
    text.clear();
    Caret = Anchor = 0;
    size_t count = 0;
    for (size_t at = 0; at < to.size() && (characterLimit <= 0 || count < size_t(characterLimit));) {
        const size_t from = at;
        if (!Allows(NextCodePoint(to, at), text.size())) continue;
        text.append(to.substr(from, at - from));
        ++count;
    }
    Caret = Anchor = text.size();
    if (notify && text != before) onValueChanged.Raise(text);
}

void InputField::Select(size_t from, size_t to) {
    Anchor = std::min(from, text.size());
    Caret = std::min(to, text.size());
    m_blinkFrom = Time::Now();
}
std::string_view InputField::Selected() const {
    const size_t from = std::min({Caret, Anchor, text.size()}), to = std::min(std::max(Caret, Anchor), text.size());
    return std::string_view(text).substr(from, to - from);
}

// --- Focus

static Ref<InputField> s_focus;
InputField* Keyboard::Focus() { return s_focus.Get(); }
bool InputField::IsFocused() const { return s_focus == this; }

void InputField::Activate() {
    if (!interactable || !IsLive() || IsFocused()) return;
    if (InputField* before = Keyboard::Focus()) before->Deactivate();
    s_focus = this;
    Select(IsHidden() ? 0 : text.size(), text.size()); // dots don't show where to correct a password
}
void InputField::Deactivate() {
    if (!IsFocused()) return;
    if (!Composed.empty()) {
        Keyboard::FinishComposing();
        Keyboard::ResetInputMethod();
    }
    s_focus = nullptr;
    Anchor = Caret;
    onEndEdit.Raise(text);
}
void InputField::OnDisable() { Deactivate(); }

// --- Drawing

size_t InputField::ToShown(size_t byte) const {
    return IsHidden() ? CodePointCount(std::string_view(text).substr(0, byte)) * Dot.size() : byte;
}
size_t InputField::FromShown(size_t byte) const {
    if (!IsHidden()) return std::min(byte, text.size());
    size_t at = 0;
    for (size_t letters = byte / Dot.size(); letters > 0 && at < text.size(); --letters) NextCodePoint(text, at);
    return at;
}
size_t InputField::ShownCaret() const {
    return ToShown(Caret) + (IsHidden() ? CodePointCount(Composed) * Dot.size() : Composed.size());
}

void InputField::Arrange() {
    Text* label = Label();
    if (!label) return;
    Caret = std::min(Caret, text.size());
    Anchor = std::min(Anchor, text.size());
    label->tags = label->fit = false;
    label->text = text;
    label->text.insert(Caret, Composed);
    if (IsHidden()) {
        const size_t count = CodePointCount(label->text);
        label->text.clear();
        for (size_t i = 0; i < count; ++i) label->text += Dot;
    }
    if (Object* hint = Owner().FindBelow("Placeholder")) hint->Rect->Visible = label->text.empty();
}

// Scrolls a long line to keep the caret visible.
void InputField::FollowCaret(Text& label) const {
    const float room = label.Area().Size.x / 2 - CaretWidth;
    const float at = label.PlaceOf(ShownCaret()).x;
    if (!IsFocused() || multiline)
        label.Shift.x = 0;
    else if (at > room)
        label.Shift.x -= at - room;
    else if (at < -room)
        label.Shift.x = std::min(0.f, label.Shift.x - room - at);
}

void InputField::Draw(DrawState& state) {
    Text* label = Label();
    if (!label) return;
    FollowCaret(*label);
    if (!IsFocused()) return;
    const Frame2& frame = label->Area().World;
    const float size = label->size, middle = size * 0.36f;
    const Clip inside = Intersect(state.Mask, {frame.Center, label->Area().Size * 0.5f + vec2(CaretWidth), 0});
    auto paint = [&](vec2 at, float width, Color color) {
        Frame2 place{frame.At(at + vec2(width / 2, middle)), frame.X, frame.Y};
        state.Paint.Draw(Sprites::Get("White"), place, {width, size * 1.15f}, color, state.Alpha, inside);
    };
    const size_t from = ToShown(std::min(Caret, Anchor)), to = ToShown(std::max(Caret, Anchor));
    if (from < to) {
        const TextLayout& layout = label->Layout();
        size_t i = 0;
        for (size_t line = 0; line < layout.Lines.size(); ++line) { // one selection bar per line
            const vec2 start = label->LineStart(line);
            float left = 1e9f, right = -1e9f;
            float y = 0;
            for (; i < layout.Lines[line].End; ++i) {
                const PlacedGlyph& glyph = layout.Glyphs[i];
                if (glyph.Byte < from || glyph.Byte >= to) continue;
                left = std::min(left, start.x + glyph.At.x);
                right = std::max(right, start.x + glyph.At.x + glyph.Advance);
                y = start.y + glyph.At.y;
            }
            if (right > left) paint({left, y}, right - left, selectionColor);
        }
    }
    const bool isLit = std::fmod(Time::Now() - m_blinkFrom, 1.0) < 0.55;
    if (isLit && !readOnly) paint(label->PlaceOf(ShownCaret()), CaretWidth, caretColor);
}

void InputField::Below(DrawState& state) {
    const Rect& rect = Area();
    state.Mask = Intersect(state.Mask, {rect.World.Center, rect.Size * 0.5f - vec2(4, 0), 0});
}

// --- Presses

size_t InputField::PlaceAt(const Pointer& pointer) const {
    Text* label = Label();
    if (!label) return text.size();
    const Rect& rect = label->Area();
    return FromShown(label->ByteAt(pointer.In(label->Owner()) + (rect.Pivot - 0.5f) * rect.Size));
}

void InputField::OnPointerDown(Pointer& pointer) {
    if (!interactable) return;
    const bool isReplaced = IsHidden() && !IsFocused();
    Activate();
    if (isReplaced) return;
    const size_t at = PlaceAt(pointer);
    Select(at, at);
}
void InputField::OnDrag(Pointer& pointer) {
    if (IsFocused() && !IsHidden()) Select(Anchor, PlaceAt(pointer));
}

} // namespace engine
