#include "sim/bots/ai_settings_asset.h"

#include "lockstep/assets/read.h"

namespace sim {

REGISTER_ASSET(AISettingsAsset);

template <class T>
static T As(const JsonValue& json) {
    T value;
    ReadValue(json, value);
    return value;
}

void AISettingsAsset::Read(const JsonValue& json) {
    for (const JsonValue& entry : json.AsObject()) {
        if (entry.Taken()) continue;
        if (entry.Name() != "Values") entry.Fail("there is no such field");
        for (const JsonValue& each : entry.AsObject()) m_values[std::string(each.Name())] = ValueOf(each);
    }
}

AISettingsAsset::Value AISettingsAsset::ValueOf(const JsonValue& json) {
    using enum Value::Kind;
    if (json.IsText()) return {Text, {}, std::string(json.Text())};
    if (json.IsNumber()) return {Number, {As<FixedNum>(json), 0, 0}, {}};
    if (!json.IsList()) return {Boolean, {json.AsBool() ? 1 : 0, 0, 0}, {}};
    if (json.Count() != 2) return {Vector3, As<FixedVector3>(json), {}};
    const auto vector = As<FixedVector2>(json);
    return {Vector2, {vector.X, vector.Y, 0}, {}};
}

template <class T>
bool AISettingsAsset::TryGet(const std::string& key, T* result) const {
    using Kind = Value::Kind;
    auto found = m_values.find(key);
    if (found == m_values.end()) return false;
    const Value& value = found->second;
    if constexpr (std::is_same_v<T, bool>) {
        if (value.What == Kind::Boolean) return *result = value.Numbers.X != 0, true;
    } else if constexpr (std::is_same_v<T, int32_t>) {
        if (value.What == Kind::Number) return *result = value.Numbers.X.ToInt(), true;
    } else if constexpr (std::is_same_v<T, FixedNum>) {
        if (value.What == Kind::Number) return *result = value.Numbers.X, true;
    } else if constexpr (std::is_same_v<T, FixedVector2>) {
        if (value.What == Kind::Vector2) return *result = {value.Numbers.X, value.Numbers.Y}, true;
    } else if constexpr (std::is_same_v<T, FixedVector3>) {
        if (value.What == Kind::Vector3) return *result = value.Numbers, true;
    } else if constexpr (std::is_same_v<T, std::string>) {
        if (value.What == Kind::Text) return *result = value.Text, true;
    }
    return false;
}
template bool AISettingsAsset::TryGet(const std::string&, bool*) const;
template bool AISettingsAsset::TryGet(const std::string&, int32_t*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedNum*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedVector2*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedVector3*) const;
template bool AISettingsAsset::TryGet(const std::string&, EntityHandle*) const;
template bool AISettingsAsset::TryGet(const std::string&, std::string*) const;

} // namespace sim
