#include <algorithm>
#include <utility>

#include "engine/ui/input_field.h"
#include "engine/ui/utf8.h"

namespace engine {

static std::string s_clipboard; // fallback without a system clipboard
std::function<std::string()> Keyboard::ReadClipboard = [] { return s_clipboard; };
std::function<void(const std::string&)> Keyboard::WriteClipboard = [](const std::string& text) { s_clipboard = text; };

std::function<void()> Keyboard::ResetInputMethod = [] {};

static std::string s_finished; // composed text that was written before the input method sent it

void Keyboard::FinishComposing() {
    InputField* field = Focus();
    if (!field || field->Composed.empty()) return;
    s_finished = std::exchange(field->Composed, {});
    field->Write(s_finished);
}
void Keyboard::Type(std::string_view utf8) {
    InputField* field = Focus();
    if (!field || field->readOnly || utf8 == std::exchange(s_finished, {})) return;
    field->Composed.clear();
    field->Write(utf8);
}
void Keyboard::Compose(std::string_view utf8) {
    if (!utf8.empty()) s_finished.clear();
    if (InputField* field = Focus(); field && !field->readOnly) field->Composed = utf8;
}

// The caret's new position: by a character, a word or a line.
static size_t Moved(const InputField& field, EditKey key, bool byWord) {
    const std::string& text = field.text;
    size_t at = field.Caret;
    switch (key) {
    case EditKey::Left:
        at = PreviousCodePoint(text, at);
        while (byWord && at > 0 && (text[at] == ' ' || text[at - 1] != ' ')) at = PreviousCodePoint(text, at);
        return at;
    case EditKey::Right:
        if (at < text.size()) NextCodePoint(text, at);
        while (byWord && at < text.size() && (text[at] == ' ' || text[at - 1] != ' ')) NextCodePoint(text, at);
        return at;
    case EditKey::Home:
        while (at > 0 && text[at - 1] != '\n') --at;
        return at;
    case EditKey::End:
        while (at < text.size() && text[at] != '\n') ++at;
        return at;
    case EditKey::Up:
    case EditKey::Down: {
        Object* label = field.Owner().FindBelow("Text");
        Text* lines = label ? label->Get<Text>() : nullptr;
        if (!lines || !field.multiline) return key == EditKey::Up ? 0 : text.size();
        float offset = lines->Layout().LineHeight * (key == EditKey::Up ? 1.f : -1.f);
        return lines->ByteAt(lines->PlaceOf(at) + vec2(0, offset + lines->size * 0.36f));
    }
    default:
        return at;
    }
}

static InputField* FieldAfter(InputField& field) {
    if (!field.Owner().Parent()) return nullptr;
    const auto fields = field.Owner().Parent()->AllBelow<InputField>();
    const auto place = std::find(fields.begin(), fields.end(), &field);
    return place == fields.end() ? nullptr : place + 1 == fields.end() ? fields.front() : *(place + 1);
}

bool Keyboard::Press(EditKey key, bool select, bool byWord) {
    InputField* field = Focus();
    if (!field) return false;
    FinishComposing(); // a key that the input method doesn't handle ends the composition
    const bool canWrite = !field->readOnly, hasSelection = !field->Selected().empty();
    const size_t from = std::min(field->Caret, field->Anchor), to = std::max(field->Caret, field->Anchor);
    const bool isSecret = field->contentType == ContentType::Password || field->contentType == ContentType::Pin;
    switch (key) {
    case EditKey::Backspace:
        if (canWrite) field->Erase(hasSelection ? from : Moved(*field, EditKey::Left, byWord), to);
        return true;
    case EditKey::Delete:
        if (canWrite) field->Erase(from, hasSelection ? to : Moved(*field, EditKey::Right, byWord));
        return true;
    case EditKey::Enter:
        if (field->multiline && canWrite) {
            field->Write("\n");
            return true;
        }
        field->onSubmit.Raise(field->text);
        if (field == Focus()) field->Deactivate();
        return true;
    case EditKey::Escape:
        field->Deactivate();
        return true;
    case EditKey::Tab:
        if (InputField* next = FieldAfter(*field)) next->Activate();
        return true;
    case EditKey::SelectAll:
        field->SelectAll();
        return true;
    case EditKey::Copy:
    case EditKey::Cut:
        if (!hasSelection || isSecret) return true;
        WriteClipboard(std::string(field->Selected()));
        if (key == EditKey::Cut && canWrite) field->Erase(from, to);
        return true;
    case EditKey::Paste:
        if (canWrite) field->Write(ReadClipboard());
        return true;
    default:
        break;
    }
    if (hasSelection && !select && (key == EditKey::Left || key == EditKey::Right)) {
        const size_t at = key == EditKey::Left ? from : to;
        field->Select(at, at);
        return true;
    }
    const size_t at = Moved(*field, key, byWord);
    field->Select(select ? field->Anchor : at, at);
    return true;
}

} // namespace engine
