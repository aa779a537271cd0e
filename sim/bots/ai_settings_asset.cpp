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
    if (json.IsText()) return std::string(json.Text());
    if (json.IsNumber()) return As<FixedNum>(json);
    if (!json.IsList()) return json.AsBool();
    if (json.Count() == 2) return As<FixedVector2>(json);
    return As<FixedVector3>(json);
}

template <class T>
bool AISettingsAsset::TryGet(const std::string& key, T* result) const {
    if constexpr (std::is_same_v<T, EntityHandle>) {
        return false; // settings are content, which knows no entities
    } else if constexpr (std::is_same_v<T, int32_t>) {
        FixedNum number;
        if (!TryGet(key, &number)) return false;
        *result = number.ToInt();
        return true;
    } else {
        const auto found = m_values.find(key);
        const T* value = found == m_values.end() ? nullptr : std::get_if<T>(&found->second);
        if (value) *result = *value;
        return value != nullptr;
    }
}
template bool AISettingsAsset::TryGet(const std::string&, bool*) const;
template bool AISettingsAsset::TryGet(const std::string&, int32_t*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedNum*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedVector2*) const;
template bool AISettingsAsset::TryGet(const std::string&, FixedVector3*) const;
template bool AISettingsAsset::TryGet(const std::string&, EntityHandle*) const;
template bool AISettingsAsset::TryGet(const std::string&, std::string*) const;

} // namespace sim
