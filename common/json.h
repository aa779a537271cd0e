#pragma once
#include <concepts>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A parser and writer for strict JSON with "//" comments. Values keep their order and their position in the file, so
// that errors can name file, line and field.
namespace common {

// A value in a JsonDocument, which owns it. Immutable after parsing.
class JsonValue {
  public:
    enum class Kind : uint8_t { Null, Bool, Number, Text, List, Object, File };

    Kind GetKind() const { return m_kind; }
    bool IsNull() const { return m_kind == Kind::Null; }
    bool IsNumber() const { return m_kind == Kind::Number; }
    bool IsText() const { return m_kind == Kind::Text; }
    bool IsList() const { return m_kind == Kind::List; }
    bool IsObject() const { return m_kind == Kind::Object; }
    int Line() const { return int(m_line); }

    // The member name in the parent object; otherwise empty.
    std::string_view Name() const { return {m_name, m_nameSize}; }
    // The characters of a text, or of a number as written in the file.
    std::string_view Text() const {
        return IsText() || IsNumber() ? std::string_view(m_text, m_size) : std::string_view();
    }

    // The elements of a list or the members of an object; none for other kinds.
    size_t Count() const { return m_kind >= Kind::List ? m_size : 0; }
    const JsonValue* begin() const { return m_kind >= Kind::List ? m_items : nullptr; }
    const JsonValue* end() const { return begin() + Count(); }
    const JsonValue& operator[](size_t index) const { return m_items[index]; }
    const JsonValue* Find(std::string_view name) const; // null: no such member
    const JsonValue& At(std::string_view name) const;   // DataError: no such member
    // Finds a member and marks it as handled: ReadFields for the same object then skips it.
    const JsonValue* Take(std::string_view name) const;
    bool Taken() const { return m_taken; }

    // DataError if the value is of another kind or out of range.
    bool AsBool() const;
    int64_t AsInt(int64_t low = std::numeric_limits<int64_t>::min(),
                  int64_t high = std::numeric_limits<int64_t>::max()) const;
    uint64_t AsUInt(uint64_t high = std::numeric_limits<uint64_t>::max()) const;
    double AsDouble() const;
    std::string_view AsText() const;
    const JsonValue& AsList() const;   // returns *this
    const JsonValue& AsObject() const; // returns *this

    // Throws DataError("FILE:LINE: Rows[3].Speed: what").
    [[noreturn]] void Fail(std::string_view what) const;
    std::string Location() const; // "FILE:LINE: Rows[3].Speed"
    std::string Path() const;     // "Rows[3].Speed"

  private:
    friend class JsonDocument;
    friend struct JsonReader;

    Kind m_kind = Kind::Null;
    bool m_bool = false;
    mutable bool m_taken = false;
    uint32_t m_line = 0;
    uint32_t m_size = 0; // characters or items
    uint32_t m_nameSize = 0;
    const char* m_name = nullptr;
    union {
        const char* m_text = nullptr;
        JsonValue* m_items;
    };
    const JsonValue* m_parent = nullptr;
};

class JsonDocument {
  public:
    // DataError("FILE:LINE: ...") for invalid JSON, duplicate members and nesting deeper than 200 levels.
    static JsonDocument Parse(std::string text, std::string_view file);
    static JsonDocument Load(const std::string& file); // also DataError for an unreadable file

    JsonDocument(JsonDocument&&) noexcept;
    JsonDocument& operator=(JsonDocument&&) noexcept;
    ~JsonDocument();
    const JsonValue& Root() const;

  private:
    friend struct JsonReader;
    struct Data;
    explicit JsonDocument(std::unique_ptr<Data> data);
    std::unique_ptr<Data> m_data;
};

// Writes JSON value by value: w.Object(); w.Name("Speed").Value(3); w.End(); Lists and objects opened with inLine are
// written on one line. Compact text, for messages, has no white space.
class JsonWriter {
  public:
    explicit JsonWriter(bool isCompact = false) : m_isCompact(isCompact) {}

    JsonWriter& Object(bool inLine = false) { return Open('{', inLine); }
    JsonWriter& List(bool inLine = false) { return Open('[', inLine); }
    JsonWriter& End();
    JsonWriter& Name(std::string_view name);

    JsonWriter& Value(std::string_view text);
    JsonWriter& Value(const char* text) { return Value(std::string_view(text)); }
    JsonWriter& Value(bool value) { return Literal(value ? "true" : "false"); }
    template <std::integral T>
    JsonWriter& Value(T value) {
        return Literal(std::to_string(value));
    }
    JsonWriter& Value(double value);
    JsonWriter& Null() { return Literal("null"); }
    JsonWriter& Literal(std::string_view number); // written unchanged

    const std::string& Text() const { return m_out; }

  private:
    struct Level {
        char Close;
        bool InLine;
        bool Empty = true;
    };
    JsonWriter& Open(char bracket, bool inLine);
    void Next();
    void Quote(std::string_view text);

    bool m_isCompact;
    std::string m_out;
    std::vector<Level> m_levels;
    bool m_named = false;
};

} // namespace common
