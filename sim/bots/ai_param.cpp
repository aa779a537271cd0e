#include "sim/bots/ai_param.h"

#include "common/errors.h"
#include "sim/bots/ai_function.h"
#include "sim/bots/ai_settings_asset.h"
#include "sim/model/frame.h"

namespace sim {
namespace {

// Reads the member for a parameter's type from a copy of a blackboard value.
bool Member(BlackboardValue& value, const bool*) { return value.BooleanValue(); }
int32_t Member(BlackboardValue& value, const int32_t*) { return value.IntegerValue(); }
FixedNum Member(BlackboardValue& value, const FixedNum*) { return value.FPValue(); }
FixedVector2 Member(BlackboardValue& value, const FixedVector2*) { return value.FPVector2Value(); }
FixedVector3 Member(BlackboardValue& value, const FixedVector3*) { return value.FPVector3Value(); }
EntityHandle Member(BlackboardValue& value, const EntityHandle*) { return value.EntityRefValue(); }
std::string Member(BlackboardValue&, const std::string*) { return {}; } // blackboards hold no strings

void ReadDefault(const JsonValue& json, EntityHandle&) {
    if (!json.IsNull()) json.Fail("an entity can only be given as null");
}
template <class T>
void ReadDefault(const JsonValue& json, T& value) {
    lockstep::ReadValue(json, value);
}

} // namespace

bool AIParam::ReadSource(const JsonValue& json, const JsonValue** defaultValue) {
    *defaultValue = nullptr;
    if (!json.IsObject()) return false;
    if (json.Find("Class")) {
        Source = AIParamSource::Function;
        ReadValue(json, FunctionRef);
        return true;
    }
    Source = AIParamSource::None;
    for (const JsonValue& member : json) {
        AIParamSource source = member.Name() == "Blackboard" ? AIParamSource::Blackboard
                               : member.Name() == "Config"   ? AIParamSource::Config
                               : member.Name() == "Function" ? AIParamSource::Function
                                                             : AIParamSource::None;
        if (member.Name() == "Default") {
            *defaultValue = &member;
        } else if (source == AIParamSource::None) {
            member.Fail("Blackboard, Config, Function or Default is wanted");
        } else {
            if (Source != AIParamSource::None) member.Fail("the value has a source already");
            Source = source;
            source == AIParamSource::Function ? ReadValue(member, FunctionRef) : ReadValue(member, Key);
        }
    }
    if (Source == AIParamSource::None) json.Fail("the value has no source");
    return true;
}

template <class T>
void AIValueParam<T>::Read(const JsonValue& json) {
    const JsonValue* defaultValue = nullptr;
    if (!ReadSource(json, &defaultValue)) {
        Source = AIParamSource::Value;
        defaultValue = &json;
    }
    if (defaultValue) ReadDefault(*defaultValue, DefaultValue);
}

template <class T>
void AIValueParam<T>::Link(AssetRegistry& assets) {
    m_function = nullptr;
    if (Source != AIParamSource::Function || !FunctionRef.IsValid()) return;
    SimAsset* asset = assets.Find(FunctionRef.Id);
    m_function = dynamic_cast<const AIValueFunction<T>*>(asset);
    if (!m_function)
        throw common::ArgumentError((asset ? asset->Path : ToText(FunctionRef)) + " gives no value of this type");
}

template <class T>
T AIValueParam<T>::Call(ThreadFrameView frame, EntityHandle entity, AIContext& context) const {
    return m_function ? m_function->Execute(frame, entity, context) : T{};
}
template <class T>
const AIBlackboardComponent* AIValueParam<T>::BlackboardOf(ThreadFrameView frame, EntityHandle entity) {
    return frame->TryGet<AIBlackboardComponent>(entity);
}

template <class T>
T AIValueParam<T>::Resolve(ThreadFrameView frame, EntityHandle entity, const AIBlackboardComponent* blackboard,
                           const AISettingsAsset* settings, AIContext& context) const {
    switch (Source) {
    case AIParamSource::Value:
        return DefaultValue;
    case AIParamSource::Function:
        return Call(frame, entity, context);
    case AIParamSource::Config: {
        T value{};
        return !Key.Key.empty() && settings && settings->TryGet(Key.Key, &value) ? value : DefaultValue;
    }
    case AIParamSource::Blackboard: {
        if (Key.Key.empty() || !blackboard) return DefaultValue;
        BlackboardValue value = blackboard->GetBlackboardValue(frame, Key);
        return Member(value, static_cast<const T*>(nullptr));
    }
    default:
        return T{};
    }
}

#define SIM_AI_PARAM(T) template class AIValueParam<T>;
SIM_AI_PARAM_TYPES(SIM_AI_PARAM)
#undef SIM_AI_PARAM

} // namespace sim
