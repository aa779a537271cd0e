#include "tools/training/agent_settings.h"

#include "common/content.h"
#include "common/json_record.h"

namespace training {

using common::JsonValue;

template <class R>
static void Read(const JsonValue& json, R& record) {
    for (const JsonValue& member : json.AsObject()) {
        bool isKnown = member.Name() == "Class" || member.Taken();
        common::ForEachField(record, [&](std::string_view name, auto& field) {
            if (name != member.Name()) return;
            isKnown = true;
            common::ReadJson(member, field);
        });
        if (!isKnown) member.Fail("no such field");
    }
}

template <size_t I = 0>
static SensorComponent ReadSensor(const JsonValue& json) {
    if constexpr (I < std::variant_size_v<SensorComponent>) {
        std::variant_alternative_t<I, SensorComponent> sensor;
        if (json.At("Class").AsText() != sensor.TypeName) return ReadSensor<I + 1>(json);
        Read(json, sensor);
        return sensor;
    } else {
        json.At("Class").Fail("no such sensor");
    }
}

AgentSettings AgentSettings::Load(std::string_view path) {
    const common::JsonDocument document = common::JsonDocument::Load(common::ContentFile(path));
    const JsonValue& root = document.Root();
    AgentSettings settings;
    if (const JsonValue* sensors = root.AsObject().Take("Sensors"))
        for (const JsonValue& each : sensors->AsList()) settings.Sensors.push_back(ReadSensor(each));
    if (const JsonValue* actuator = root.Take("Actuator")) Read(*actuator, settings.Actuator);
    Read(root, settings);
    return settings;
}

} // namespace training
