#include "lockstep/assets/read.h"

#include <charconv>

#include "common/errors.h"
#include "common/json_content.h"
#include "lockstep/assets/value_template.h"
#include "lockstep/frame/sim_log.h"
#include "lockstep/math/conversions.h"

namespace lockstep {
namespace {

template <size_t N>
void ReadNumbers(const JsonValue& json, FixedNum* (&&numbers)[N]) {
    if (json.AsList().Count() != N) json.Fail(std::to_string(N) + " numbers are wanted");
    for (size_t i = 0; i < N; ++i) ReadValue(json[i], *numbers[i]);
}

} // namespace

void ReadValue(const JsonValue& json, bool& value) { value = json.AsBool(); }
void ReadValue(const JsonValue& json, Bool32& value) { value = json.AsBool(); }
void ReadValue(const JsonValue& json, std::string& value) { value = common::TextOf(json); }
void ReadValue(const JsonValue& json, FixedNum& value) {
    if (!json.IsNumber() && !json.IsText()) json.Fail("a number is wanted");
    try {
        value = ParseFixedNum(json.Text());
    } catch (const common::Error&) {
        json.Fail("\"" + std::string(json.Text()) + "\" is no number that fits");
    }
}
void ReadValue(const JsonValue& json, FixedVector2& value) { ReadNumbers(json, {&value.X, &value.Y}); }
void ReadValue(const JsonValue& json, FixedVector3& value) { ReadNumbers(json, {&value.X, &value.Y, &value.Z}); }
void ReadValue(const JsonValue& json, FixedQuaternion& value) {
    if (json.IsText() && json.Text() == "Identity") {
        value = FixedQuaternion::Identity();
    } else if (json.AsList().Count() == 3) {
        FixedVector3 degrees;
        ReadValue(json, degrees);
        value = FixedQuaternion::Euler(degrees);
    } else {
        ReadNumbers(json, {&value.X, &value.Y, &value.Z, &value.W});
    }
}
void ReadValue(const JsonValue& json, AssetId& value) { value = detail::ReadLink(json, true); }
void ReadValue(const JsonValue& json, AssetLink& value) { value.Id = detail::ReadLink(json, true); }
void ReadValue(const JsonValue& json, PlayerSlot& value) { value = PlayerSlot(int(json.AsInt(-1, 1000))); }
void ReadValue(const JsonValue& json, EntityHandle& value) { ValueTemplate::AddEntity(json, &value); }

namespace detail {

void ReadFields(const JsonValue& json, void* record, std::span<const FieldReader> fields) {
    size_t next = 0; // files mostly have the order of the record
    for (const JsonValue& member : json.AsObject()) {
        if (member.Taken()) continue;
        size_t tried = 0;
        while (tried < fields.size() && fields[next].Name != member.Name()) {
            next = next + 1 == fields.size() ? 0 : next + 1;
            ++tried;
        }
        if (tried == fields.size()) member.Fail("there is no such field");
        fields[next].Read(member, static_cast<std::byte*>(record) + fields[next].Offset);
    }
}

int64_t ReadEnum(const JsonValue& json, const common::EnumNameList& names, int64_t low, int64_t high) {
    int64_t value = 0;
    bool isMember = false;
    if (json.IsText()) {
        isMember = common::EnumFromText(names, json.Text(), &value);
    } else {
        value = json.AsInt(low, high);
        int64_t bits = 0; // flags may be combined
        for (int64_t each : names.Values) {
            isMember |= each == value;
            if (each > 0) bits |= each;
        }
        isMember |= (value & ~bits) == 0;
    }
    if (!isMember) json.Fail("\"" + std::string(json.Text()) + "\" is none of " + std::string(names.Names));
    return value;
}

void CheckArrayLength(const JsonValue& json, size_t length) {
    size_t count = json.AsList().Count();
    if (ValueTemplate::IsReading() && count != length)
        SimLog::Error("{0}: {1} values instead of {2}", json.Location(), count, length);
    else if (count > length)
        json.Fail("at most " + std::to_string(length) + " values fit");
}

void ReadBits(const JsonValue& json, std::span<uint64_t> words, int length) {
    for (uint64_t& word : words) word = 0;
    for (const JsonValue& bit : json.AsList()) {
        int64_t index = bit.AsInt(0, length - 1);
        words[size_t(index / 64)] |= uint64_t(1) << (index % 64);
    }
}

int64_t ReadIntKey(const JsonValue& json, int64_t low, int64_t high) {
    int64_t key = 0;
    std::string_view name = json.Name();
    auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), key);
    if (error != std::errc() || end != name.data() + name.size() || key < low || key > high)
        json.Fail("the name must be a whole number");
    return key;
}

} // namespace detail
} // namespace lockstep
