#include "common/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <deque>
#include <span>

#include "common/errors.h"
#include "common/file.h"
#include "common/json_content.h"
#include "common/json_repeat.h"
#include "common/text.h"

namespace common {

// Values are in blocks that never move. The root's parent is a value of kind File, whose name is the file's.
struct JsonDocument::Data {
    std::string Text;
    std::string FileName;
    JsonValue File;
    std::vector<std::unique_ptr<JsonValue[]>> Blocks;
    JsonValue* Free = nullptr;
    size_t Left = 0;
    std::deque<std::string> Made; // texts that aren't part of the file's text

    JsonValue* Allocate(size_t count) {
        if (count > Left) {
            Left = std::max<size_t>(count, 256);
            Blocks.push_back(std::make_unique<JsonValue[]>(Left));
            Free = Blocks.back().get();
        }
        JsonValue* items = Free;
        Free += count;
        Left -= count;
        return items;
    }
};

// A single-pass parser. Strings are decoded in place, as escapes are never shorter than their characters.
struct JsonReader {
    static constexpr int MaxDepth = 200;

    JsonDocument::Data& Doc;
    char* At;
    char* End;
    uint32_t Line = 1;
    std::vector<JsonValue> Open; // the items so far of all lists and objects that are still open

    [[noreturn]] void Fail(std::string_view what) const {
        throw DataError(Doc.FileName + ":" + std::to_string(Line) + ": " + std::string(what));
    }
    [[noreturn]] void FailAt(const char* wanted) const {
        if (At == End) Fail(std::string(wanted) + " is missing at the end");
        std::string_view next(At, size_t(std::min<ptrdiff_t>(End - At, 12)));
        Fail(std::string(wanted) + " is missing before '" + std::string(next.substr(0, next.find_first_of("\r\n"))) +
             "'");
    }

    void Skip() {
        for (; At < End; ++At) {
            if (*At == '\n')
                ++Line;
            else if (*At == '/' && End - At > 1 && At[1] == '/')
                At = std::find(At, End, '\n') - 1;
            else if (*At != ' ' && *At != '\t' && *At != '\r')
                return;
        }
    }
    bool Accept(char c) {
        Skip();
        if (At == End || *At != c) return false;
        ++At;
        return true;
    }
    void Literal(std::string_view word) {
        if (std::string_view(At, size_t(End - At)).substr(0, word.size()) != word) FailAt("a value");
        At += word.size();
    }

    uint32_t HexDigits() {
        uint32_t code = 0;
        if (End - At < 4) Fail("a text ends in the middle of an escape");
        auto [last, error] = std::from_chars(At, At + 4, code, 16);
        if (error != std::errc() || last != At + 4) Fail("\\u needs four hexadecimal digits");
        At += 4;
        return code;
    }
    char* Escape(char* out) {
        char c = At < End ? *At++ : 0;
        switch (c) {
        case '"':
        case '\\':
        case '/':
            *out++ = c;
            return out;
        case 'b':
            *out++ = '\b';
            return out;
        case 'f':
            *out++ = '\f';
            return out;
        case 'n':
            *out++ = '\n';
            return out;
        case 'r':
            *out++ = '\r';
            return out;
        case 't':
            *out++ = '\t';
            return out;
        case 'u':
            break;
        default:
            Fail("a text has an unknown escape");
        }
        uint32_t code = HexDigits();
        if (code >= 0xD800 && code < 0xE000) {
            if (code >= 0xDC00 || End - At < 2 || At[0] != '\\' || At[1] != 'u')
                Fail("half a surrogate pair in a text");
            At += 2;
            uint32_t low = HexDigits();
            if (low < 0xDC00 || low >= 0xE000) Fail("half a surrogate pair in a text");
            code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
        }
        auto put = [&](uint32_t byte) { *out++ = char(byte); };
        if (code < 0x80) {
            put(code);
        } else if (code < 0x800) {
            put(0xC0 | code >> 6);
            put(0x80 | (code & 63));
        } else if (code < 0x10000) {
            put(0xE0 | code >> 12);
            put(0x80 | (code >> 6 & 63));
            put(0x80 | (code & 63));
        } else {
            put(0xF0 | code >> 18);
            put(0x80 | (code >> 12 & 63));
            put(0x80 | (code >> 6 & 63));
            put(0x80 | (code & 63));
        }
        return out;
    }
    std::string_view Text() { // starts after the opening quote
        char* start = At;
        while (At < End && *At != '"' && *At != '\\' && uint8_t(*At) >= 32) ++At;
        char* out = At;
        while (true) {
            if (At == End) Fail("a text has no end");
            char c = *At++;
            if (c == '"') return {start, size_t(out - start)};
            if (uint8_t(c) < 32) Fail("a text holds a line end or another control character");
            if (c == '\\')
                out = Escape(out);
            else
                *out++ = c;
        }
    }
    std::string_view Number() {
        const char* start = At;
        auto digits = [&] {
            if (At == End || *At < '0' || *At > '9') Fail("a number is damaged");
            while (At < End && *At >= '0' && *At <= '9') ++At;
        };
        if (*At == '-') ++At;
        if (At < End && *At == '0')
            ++At;
        else
            digits();
        if (At < End && *At == '.') {
            ++At;
            digits();
        }
        if (At < End && (*At == 'e' || *At == 'E')) {
            ++At;
            if (At < End && (*At == '+' || *At == '-')) ++At;
            digits();
        }
        if (At < End && (std::isalnum(uint8_t(*At)) || *At == '.')) Fail("a number is damaged");
        return {start, size_t(At - start)};
    }

    void SetText(JsonValue& value, JsonValue::Kind kind, std::string_view text) {
        value.m_kind = kind;
        value.m_text = text.data();
        value.m_size = uint32_t(text.size());
    }
    // Ends a list or object: moves its items, those in Open from `mark` on, to their final place.
    void Close(JsonValue& value, size_t mark) {
        size_t count = Open.size() - mark;
        value.m_items = count ? Doc.Allocate(count) : nullptr;
        value.m_size = uint32_t(count);
        std::copy(Open.begin() + ptrdiff_t(mark), Open.end(), value.m_items);
        Open.resize(mark);
        for (JsonValue& item : std::span(value.m_items, count)) Adopt(item);
    }
    // Sets the parent of a value's items, once the value is at its final address.
    static void Adopt(JsonValue& value) {
        if (value.m_kind < JsonValue::Kind::List) return;
        for (uint32_t i = 0; i < value.m_size; ++i) value.m_items[i].m_parent = &value;
    }
    void CheckDuplicates(const JsonValue& object) {
        auto refuse = [&](const JsonValue& twin) {
            Line = twin.m_line;
            Fail(std::string(twin.Name()) + " stands here twice");
        };
        if (object.m_size <= 16) {
            for (uint32_t i = 1; i < object.m_size; ++i)
                for (uint32_t j = 0; j < i; ++j)
                    if (object.m_items[i].Name() == object.m_items[j].Name()) refuse(object.m_items[i]);
            return;
        }
        std::vector<const JsonValue*> sorted;
        for (const JsonValue& item : object) sorted.push_back(&item);
        std::sort(sorted.begin(), sorted.end(),
                  [](auto* a, auto* b) { return a->Name() != b->Name() ? a->Name() < b->Name() : a < b; });
        for (size_t i = 1; i < sorted.size(); ++i)
            if (sorted[i]->Name() == sorted[i - 1]->Name()) refuse(*sorted[i]);
    }

    static void Replace(JsonValue& value, const JsonValue& names) {
        if (value.IsText() && value.Text().starts_with('$')) {
            if (const JsonValue* named = names.Find(value.Text().substr(1))) {
                value.m_kind = named->m_kind;
                value.m_text = named->m_text;
                value.m_size = named->m_size;
            }
        } else if (&value != &names && value.m_kind >= JsonValue::Kind::List) {
            for (uint32_t i = 0; i < value.m_size; ++i) Replace(value.m_items[i], names);
        }
    }

    // A copy of the value with "{n}" replaced by the number in all texts.
    JsonValue Copy(const JsonValue& original, const std::string& number) {
        JsonValue copy = original;
        if (original.IsText()) {
            constexpr std::string_view Place = "{n}";
            std::string text(original.Text());
            for (size_t at = 0; (at = text.find(Place, at)) != text.npos; at += number.size())
                text.replace(at, Place.size(), number);
            if (text != original.Text()) SetText(copy, JsonValue::Kind::Text, Doc.Made.emplace_back(std::move(text)));
        } else if (original.m_kind >= JsonValue::Kind::List) {
            const size_t mark = Open.size();
            for (const JsonValue& item : original) Open.push_back(Copy(item, number));
            Close(copy, mark);
        }
        return copy;
    }
    void AddCopies(const JsonValue& repeat, const JsonValue& range) {
        constexpr int64_t MaxCopies = 1000;
        if (range.IsList() && range.Count() != 2) range.Fail("a number is wanted, or the first and the last one");
        const int64_t first = range.IsList() ? range[0].AsInt(0, MaxCopies) : 1;
        const int64_t last = (range.IsList() ? range[1] : range).AsInt(first, MaxCopies);
        for (int64_t number = first; number <= last; ++number) {
            Open.push_back(Copy(repeat.At("Each"), std::to_string(number)));
            Open.back().m_nameSize = 0; // list items have no name
        }
    }
    void WriteOut(JsonValue& value) {
        if (value.m_kind < JsonValue::Kind::List) return;
        if (value.IsList() && std::any_of(value.begin(), value.end(), [](auto& item) { return item.Find("Repeat"); })) {
            for (const JsonValue& item : value)
                if (const JsonValue* range = item.Find("Repeat"))
                    AddCopies(item, *range);
                else
                    Open.push_back(item);
            Close(value, 0);
            Adopt(value);
        }
        for (uint32_t i = 0; i < value.m_size; ++i) WriteOut(value.m_items[i]);
    }
    static void WriteOut(JsonDocument& document) {
        JsonReader{*document.m_data, nullptr, nullptr, 1, {}}.WriteOut(const_cast<JsonValue&>(document.Root()));
    }

    void Value(JsonValue& value, int depth) {
        Skip();
        value.m_line = Line;
        if (At == End) FailAt("a value");
        if (depth > MaxDepth) Fail("too many levels");
        size_t mark = Open.size();
        switch (*At) {
        case '{':
            ++At;
            value.m_kind = JsonValue::Kind::Object;
            if (!Accept('}')) {
                do {
                    if (!Accept('"')) FailAt("the name of a member");
                    JsonValue item;
                    std::string_view name = Text();
                    item.m_name = name.data();
                    item.m_nameSize = uint32_t(name.size());
                    if (!Accept(':')) FailAt("':'");
                    Value(item, depth + 1);
                    Open.push_back(item);
                } while (Accept(','));
                if (!Accept('}')) FailAt("',' or '}'");
            }
            Close(value, mark);
            CheckDuplicates(value);
            return;
        case '[':
            ++At;
            value.m_kind = JsonValue::Kind::List;
            if (!Accept(']')) {
                do {
                    JsonValue item;
                    Value(item, depth + 1);
                    Open.push_back(item);
                } while (Accept(','));
                if (!Accept(']')) FailAt("',' or ']'");
            }
            Close(value, mark);
            return;
        case '"':
            ++At;
            return SetText(value, JsonValue::Kind::Text, Text());
        case 't':
            Literal("true");
            value.m_kind = JsonValue::Kind::Bool;
            value.m_bool = true;
            return;
        case 'f':
            Literal("false");
            value.m_kind = JsonValue::Kind::Bool;
            return;
        case 'n':
            Literal("null");
            return;
        default:
            if (*At != '-' && (*At < '0' || *At > '9')) FailAt("a value");
            return SetText(value, JsonValue::Kind::Number, Number());
        }
    }
};

JsonDocument::JsonDocument(std::unique_ptr<Data> data) : m_data(std::move(data)) {}
JsonDocument::JsonDocument(JsonDocument&&) noexcept = default;
JsonDocument& JsonDocument::operator=(JsonDocument&&) noexcept = default;
JsonDocument::~JsonDocument() = default;
const JsonValue& JsonDocument::Root() const { return m_data->File[0]; }

JsonDocument JsonDocument::Parse(std::string text, std::string_view file) {
    auto data = std::make_unique<Data>();
    data->Text = std::move(text);
    data->FileName = file;
    char* start = data->Text.data();
    JsonReader reader{*data, start, start + data->Text.size(), 1, {}};
    if (data->Text.size() >= std::numeric_limits<uint32_t>::max()) reader.Fail("the file is too large");
    if (data->Text.starts_with("\xEF\xBB\xBF")) reader.At += 3;
    JsonValue root;
    reader.Value(root, 0);
    reader.Skip();
    if (reader.At != reader.End) reader.Fail("something stands behind the end");
    reader.Open.push_back(root);
    reader.Close(data->File, 0);
    data->File.m_kind = JsonValue::Kind::File;
    data->File.m_name = data->FileName.data();
    data->File.m_nameSize = uint32_t(data->FileName.size());
    JsonReader::Adopt(data->File);
    return JsonDocument(std::move(data));
}

JsonDocument JsonDocument::Load(const std::string& file) {
    if (auto text = TryReadFile(file)) return Parse(std::move(*text), file);
    throw DataError(file + ":0: can't be read");
}

void ExpandNames(JsonDocument& document) {
    const JsonValue* names = document.Root().Take("Names");
    if (!names) return;
    for (const JsonValue& each : names->AsObject())
        if (!each.IsNumber()) each.AsText();
    JsonReader::Replace(const_cast<JsonValue&>(document.Root()), *names);
}

void ExpandRepeats(JsonDocument& document) { JsonReader::WriteOut(document); }

static void AppendList(const JsonValue& list, std::string& text) {
    for (const JsonValue& item : list) {
        if (&item != list.begin()) text += ',';
        if (item.IsList())
            AppendList(item, text);
        else
            text += item.IsNumber() ? item.Text() : item.AsText();
    }
}
std::string TextOf(const JsonValue& json) {
    if (!json.IsList()) return std::string(json.AsText());
    std::string text;
    AppendList(json, text);
    return text;
}

NumberList::NumberList(const JsonValue& json) {
    if (!json.IsText()) {
        Add(json.AsList());
        return;
    }
    try {
        m_read = JsonDocument::Parse("[" + std::string(json.Text()) + "]", "");
        Add(m_read->Root());
    } catch (const DataError&) {
        json.Fail("numbers are wanted, with commas between them");
    }
}
void NumberList::Add(const JsonValue& list) {
    for (const JsonValue& item : list)
        if (item.IsList()) {
            Add(item);
        } else {
            item.AsDouble();
            Items.push_back(&item);
        }
}

const JsonValue* JsonValue::Find(std::string_view name) const {
    if (m_kind != Kind::Object) return nullptr;
    for (const JsonValue& item : *this)
        if (item.Name() == name) return &item;
    return nullptr;
}
const JsonValue& JsonValue::At(std::string_view name) const {
    const JsonValue* item = AsObject().Find(name);
    if (!item) Fail(std::string(name) + " is missing");
    return *item;
}
const JsonValue* JsonValue::Take(std::string_view name) const {
    const JsonValue* item = Find(name);
    if (item) item->m_taken = true;
    return item;
}

bool JsonValue::AsBool() const {
    if (m_kind != Kind::Bool) Fail("true or false is wanted");
    return m_bool;
}
int64_t JsonValue::AsInt(int64_t low, int64_t high) const {
    int64_t value = 0;
    auto [end, error] = std::from_chars(m_text, m_text + (IsNumber() ? m_size : 0), value);
    if (!IsNumber() || error == std::errc::invalid_argument || (error == std::errc() && end != m_text + m_size))
        Fail("a whole number is wanted");
    if (error != std::errc() || value < low || value > high)
        Fail(std::string(Text()) + " is not between " + std::to_string(low) + " and " + std::to_string(high));
    return value;
}
uint64_t JsonValue::AsUInt(uint64_t high) const {
    uint64_t value = 0;
    auto [end, error] = std::from_chars(m_text, m_text + (IsNumber() ? m_size : 0), value);
    if (!IsNumber() || (error == std::errc() && end != m_text + m_size)) Fail("a whole number is wanted");
    if (error != std::errc() || value > high)
        Fail(std::string(Text()) + " is not between 0 and " + std::to_string(high));
    return value;
}
double JsonValue::AsDouble() const {
    if (!IsNumber()) Fail("a number is wanted");
    double value = 0;
    ReadReal(Text(), &value);
    if (!std::isfinite(value)) Fail("the number is too large");
    return value;
}
std::string_view JsonValue::AsText() const {
    if (!IsText()) Fail("a text is wanted");
    return Text();
}
const JsonValue& JsonValue::AsList() const {
    if (!IsList()) Fail("a list is wanted");
    return *this;
}
const JsonValue& JsonValue::AsObject() const {
    if (!IsObject()) Fail("an object is wanted");
    return *this;
}

std::string JsonValue::Path() const {
    std::string path;
    for (const JsonValue* value = this; value->m_parent && value->m_parent->m_kind != Kind::File;
         value = value->m_parent) {
        const JsonValue& parent = *value->m_parent;
        std::string step =
            parent.IsList() ? "[" + std::to_string(value - parent.m_items) + "]" : std::string(value->Name());
        path = step + (path.empty() || path[0] == '[' ? "" : ".") + path;
    }
    return path;
}
std::string JsonValue::Location() const {
    const JsonValue* file = this;
    while (file->m_parent) file = file->m_parent;
    std::string path = Path();
    std::string place = std::string(file == this ? "" : file->Name()) + ":" + std::to_string(m_line);
    return path.empty() ? place : place + ": " + path;
}
void JsonValue::Fail(std::string_view what) const { throw DataError(Location() + ": " + std::string(what)); }

void JsonWriter::Next() {
    if (m_named || m_levels.empty()) {
        m_named = false;
        return;
    }
    Level& level = m_levels.back();
    if (!level.Empty) m_out += level.InLine && !m_isCompact ? ", " : ",";
    if (!level.InLine && !m_isCompact) m_out.append("\n").append(m_levels.size() * 2, ' ');
    level.Empty = false;
}
JsonWriter& JsonWriter::Open(char bracket, bool inLine) {
    Next();
    m_out += bracket;
    m_levels.push_back({bracket == '{' ? '}' : ']', inLine || (!m_levels.empty() && m_levels.back().InLine)});
    return *this;
}
JsonWriter& JsonWriter::End() {
    Level level = m_levels.back();
    m_levels.pop_back();
    if (!level.InLine && !level.Empty && !m_isCompact) m_out.append("\n").append(m_levels.size() * 2, ' ');
    m_out += level.Close;
    if (m_levels.empty() && !m_isCompact) m_out += '\n';
    return *this;
}
JsonWriter& JsonWriter::Name(std::string_view name) {
    Next();
    Quote(name);
    m_out += m_isCompact ? ":" : ": ";
    m_named = true;
    return *this;
}
JsonWriter& JsonWriter::Value(std::string_view text) {
    Next();
    Quote(text);
    return *this;
}
JsonWriter& JsonWriter::Value(double value) {
    if (!std::isfinite(value)) throw ArgumentError("JSON can't represent infinity or NaN");
    char buffer[64];
    return Literal({buffer, size_t(std::to_chars(buffer, buffer + sizeof buffer, value).ptr - buffer)});
}
JsonWriter& JsonWriter::Literal(std::string_view number) {
    Next();
    m_out += number;
    return *this;
}
void JsonWriter::Quote(std::string_view text) {
    m_out += '"';
    for (char c : text) {
        if (c == '"' || c == '\\') {
            m_out += '\\';
            m_out += c;
        } else if (c == '\n') {
            m_out += "\\n";
        } else if (c == '\t') {
            m_out += "\\t";
        } else if (uint8_t(c) < 32) {
            char buffer[8];
            std::snprintf(buffer, sizeof buffer, "\\u%04x", unsigned(c));
            m_out += buffer;
        } else {
            m_out += c;
        }
    }
    m_out += '"';
}

} // namespace common
