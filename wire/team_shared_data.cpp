#include "wire/team_shared_data.h"

#include <cmath>

#include "common/text.h"

namespace wire::TeamSharedData {

static common::JsonDocument Parse(const std::string& text) {
    try {
        common::JsonDocument data = common::JsonDocument::Parse(text, "custom data");
        if (data.Root().IsObject()) return data;
    } catch (const common::DataError&) {
    }
    return common::JsonDocument::Parse("{}", "custom data");
}

common::Value ReadMember(const std::string& json, const std::string& key) {
    const common::JsonDocument data = Parse(json);
    const common::JsonValue* member = data.Root().Find(key);
    if (!member || member->IsNull()) return {};
    if (member->IsText()) return member->Text();
    if (member->GetKind() == common::JsonValue::Kind::Bool) return member->AsBool();
    if (!member->IsNumber()) return common::ToCompactText(*member);
    double number = 0;
    common::ReadReal(member->Text(), &number);
    if (!std::isfinite(number)) return {};
    return number == double(int64_t(number)) ? common::Value(int64_t(number)) : common::Value(number);
}

static std::string Join(const std::string& target, const std::string& changes) {
    const common::JsonDocument old = Parse(target),
                               news = common::JsonDocument::Parse(changes.empty() ? "{}" : changes, "custom data");
    common::JsonWriter out(true);
    auto write = [&out](const common::JsonValue& member) {
        out.Name(member.Name());
        out.Literal(common::ToCompactText(member));
    };
    out.Object();
    for (const common::JsonValue& member : old.Root().AsObject()) {
        const common::JsonValue* change = news.Root().Find(member.Name());
        write(change ? *change : member);
    }
    for (const common::JsonValue& member : news.Root().AsObject())
        if (!old.Root().Find(member.Name())) write(member);
    return out.End().Text();
}

std::string Merge(const std::string& target, const std::string& changes) {
    std::string merged = Join(target, changes);
    if (merged.size() > MaxBytes) merged = Join(common::ToJson(Read<SharedMode>(target)), changes);
    return merged.size() > MaxBytes ? Join("", changes) : merged;
}

std::string Merge(const std::string& target, const std::string& key, const common::Value& value) {
    common::JsonWriter change(true);
    change.Object().Name(key);
    if (value.IsEmpty())
        change.Null();
    else if (value.Is<bool>())
        change.Value(value.As<bool>());
    else if (value.Is<int64_t>())
        change.Value(value.As<int64_t>());
    else if (value.Is<double>())
        change.Value(value.As<double>());
    else
        change.Value(value.As<std::string>());
    return Merge(target, change.End().Text());
}

} // namespace wire::TeamSharedData
