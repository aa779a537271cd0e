#include "sim/bots/ai_settings_asset.h"

#include "lockstep/assets/read.h"

namespace sim {

REGISTER_ASSET(AISettingsAsset);

void AISettingsAsset::Read(const JsonValue& json) {
    using Kind = Value::Kind;
    for (const JsonValue& entry : json.AsObject()) {
        if (entry.Taken()) continue;
        if (entry.Name() != "Values") entry.Fail("there is no such field");
        for (const JsonValue& each : entry.AsObject()) {
            Value& value = m_values[std::string(each.Name())];
            if (each.IsText()) {
                value.What = Kind::Text;
                value.Text = each.Text();
            } else if (each.IsNumber()) {
                value.What = Kind::Number;
                ReadValue(each, value.Numbers.X);
            } else if (each.IsList() && each.Count() == 2) {
                FixedVector2 vector;
                ReadValue(each, vector);
                value.What = Kind::Vector2;
                value.Numbers = {vector.X, vector.Y, 0};
            } else if (each.IsList()) {
                value.What = Kind::Vector3;
                ReadValue(each, value.Numbers);
            } else {
                value.What = Kind::Boolean;
                value.Numbers.X = each.AsBool() ? 1 : 0;
            }
        }
    }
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
