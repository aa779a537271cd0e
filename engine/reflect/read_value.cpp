#include "engine/reflect/read_value.h"

#include <algorithm>

#include "common/format.h"
#include "common/json_content.h"

namespace engine {

using common::Format;
using common::JsonValue;

void ReadFloats(const JsonValue& json, std::span<float> at) {
    if (json.AsList().Count() != at.size()) json.Fail(Format("expected {0} numbers", at.size()));
    for (size_t i = 0; i < at.size(); ++i) at[i] = float(json[i].AsDouble());
}

static void ReadInt(const JsonValue& json, const Kind& kind, void* at) {
    int bits = int(kind.Size) * 8 - kind.IsSigned;
    if (bits == 64) {
        uint64_t value = json.AsUInt();
        std::memcpy(at, &value, sizeof(value));
        return;
    }
    int64_t high = bits == 63 ? INT64_MAX : (int64_t(1) << bits) - 1;
    int64_t value = json.AsInt(kind.IsSigned ? -high - 1 : 0, high);
    std::memcpy(at, &value, kind.Size); // little-endian, as on every supported device
}

static void ReadEnum(const JsonValue& json, const Kind& kind, void* at) {
    int64_t value = 0;
    if (!common::EnumFromText(kind.Names(), json.AsText(), &value))
        json.Fail(Format("expected one of {0}", kind.Names().Names));
    std::memcpy(at, &value, kind.Size);
}

static Color ReadColor(const JsonValue& json) {
    std::string_view text = json.AsText();
    try {
        return Color::Parse(text);
    } catch (const common::DataError& error) {
        json.Fail(error.what());
    }
}

static void Resize(const JsonValue& json, const Kind& kind, void* at, size_t count) {
    if (kind.Resize)
        kind.Resize(at, count);
    else if (count * kind.Element->Size != kind.Size)
        json.Fail(Format("expected {0} items", kind.Size / kind.Element->Size));
}
static void ReadList(const JsonValue& json, const Kind& kind, void* at, std::vector<Link>& links) {
    const bool isPacked = json.IsText() || (json.Count() && json[0].IsList());
    if (isPacked && (kind.Element->Form == Form::Int || kind.Element->Form == Form::Float)) {
        const common::NumberList numbers(json);
        Resize(json, kind, at, numbers.Items.size());
        std::byte* item = kind.Items(at).data();
        for (const JsonValue* each : numbers.Items) {
            ReadValue(*each, *kind.Element, item, links);
            item += kind.Element->Size;
        }
        return;
    }
    Resize(json, kind, at, json.AsList().Count());
    std::byte* item = kind.Items(at).data();
    for (const JsonValue& each : json) {
        ReadValue(each, *kind.Element, item, links);
        item += kind.Element->Size;
    }
}

static void ReadRecord(const JsonValue& json, const Kind& kind, void* at, std::vector<Link>& links) {
    auto members = kind.Members();
    for (const JsonValue& value : json.AsObject()) {
        if (value.Taken()) continue;
        auto field =
            std::find_if(members.begin(), members.end(), [&](auto& each) { return each.Name == value.Name(); });
        if (field == members.end()) value.Fail("no such field");
        ReadValue(value, *field->Type, static_cast<std::byte*>(at) + field->Offset, links);
    }
}

void ReadValue(const JsonValue& json, const Kind& kind, void* at, std::vector<Link>& links) {
    switch (kind.Form) {
    case Form::Bool:
        *static_cast<bool*>(at) = json.AsBool();
        break;
    case Form::Int:
        ReadInt(json, kind, at);
        break;
    case Form::Enum:
        ReadEnum(json, kind, at);
        break;
    case Form::Float:
        if (kind.Size == sizeof(float))
            *static_cast<float*>(at) = float(json.AsDouble());
        else
            *static_cast<double*>(at) = json.AsDouble();
        break;
    case Form::Text:
        *static_cast<std::string*>(at) = common::TextOf(json);
        break;
    case Form::Floats:
        ReadFloats(json, {static_cast<float*>(at), kind.Size / sizeof(float)});
        break;
    case Form::Color:
        *static_cast<Color*>(at) = ReadColor(json);
        break;
    case Form::Asset:
        static_cast<AssetPath*>(at)->Path = json.IsNull() ? "" : json.AsText();
        break;
    case Form::List:
        ReadList(json, kind, at, links);
        break;
    case Form::Record:
        ReadRecord(json, kind, at, links);
        break;
    case Form::Ref:
    case Form::Event:
        links.push_back({&json, &kind, at});
        break;
    case Form::Function:
    case Form::None:
        json.Fail("can't be set by a template");
    }
}

} // namespace engine
