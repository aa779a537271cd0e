#include "common/json_record.h"

#include <cctype>

#include "common/text.h"

namespace common {

static void Copy(JsonWriter& out, const JsonValue& value) {
    switch (value.GetKind()) {
    case JsonValue::Kind::Bool:
        out.Value(value.AsBool());
        return;
    case JsonValue::Kind::Number:
        out.Literal(value.Text());
        return;
    case JsonValue::Kind::Text:
        out.Value(value.Text());
        return;
    case JsonValue::Kind::List:
        out.List();
        for (const JsonValue& item : value) Copy(out, item);
        out.End();
        return;
    case JsonValue::Kind::Object:
        out.Object();
        for (const JsonValue& member : value) {
            out.Name(member.Name());
            Copy(out, member);
        }
        out.End();
        return;
    default:
        out.Null();
    }
}

std::string ToCompactText(const JsonValue& value) {
    JsonWriter out(true);
    Copy(out, value);
    return out.Text();
}

const JsonValue* FindIgnoringCase(const JsonValue& object, std::string_view name) {
    for (const JsonValue& member : object)
        if (EqualsIgnoringCase(member.Name(), name)) return &member;
    return nullptr;
}

std::string LowerFirst(std::string_view name) {
    std::string out(name);
    if (!out.empty()) out[0] = char(std::tolower(uint8_t(out[0])));
    return out;
}

} // namespace common
