#pragma once
#include <vector>

#include "lockstep/assets/read.h"
#include "sim/model/ai_agent.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/core.h"

// A parameter of a planner asset, resolved for each bot on use. In content:
//     "Range": 12                                        a constant
//     "Range": {"Blackboard": "Range", "Default": 12}    the bot's blackboard entry of that name
//     "Range": {"Config": "Range", "Default": 12}        a value of the bot's settings
//     "Range": {"Class": "GetEntityAttackRange", ...}    the result of an AI function, defined in place
//     "Range": {"Function": "Planners/Common|Range"}     the result of an AI function defined elsewhere
namespace sim {

class AISettingsAsset;
template <class T>
class AIValueFunction;

enum class AIParamSource : uint8_t { None, Value, Config, Blackboard, Function };

// Base class of parameters of all types.
class AIParam {
  public:
    AIParamSource Source = AIParamSource::None;
    AIBlackboardValueKey Key;
    AssetRefAIFunction FunctionRef;

    AIParam() = default;
    explicit AIParam(AIParamSource source) : Source(source) {}
    virtual ~AIParam() = default;
    // Resolves FunctionRef, once, when the asset that holds the parameter is loaded.
    virtual void Link(AssetRegistry& assets) = 0;
    // Resolves the parameter and discards the value.
    virtual void Touch(ThreadFrameView frame, EntityHandle entity, AIContext& context) const = 0;

  protected:
    // Returns false if the content gives a plain constant.
    bool ReadSource(const JsonValue& json, const JsonValue** defaultValue);
};

// T: bool, int32_t, FixedNum, FixedVector2, FixedVector3, EntityHandle or std::string.
template <class T>
class AIValueParam : public AIParam {
  public:
    T DefaultValue{};

    AIValueParam() = default; // resolves to zero
    AIValueParam(const T& value) : AIParam(AIParamSource::Value), DefaultValue(value) {}

    // blackboard and settings may be null: the default value is used then.
    T Resolve(ThreadFrameView frame, EntityHandle entity, const AIBlackboardComponent* blackboard,
              const AISettingsAsset* settings, AIContext& context) const;
    // Resolves with the entity's own blackboard and no settings, as actions and functions do.
    T Resolve(ThreadFrameView frame, EntityHandle entity, AIContext& context) const {
        if (Source == AIParamSource::Value) return DefaultValue;
        if (Source == AIParamSource::Function) return Call(frame, entity, context);
        return Resolve(frame, entity, BlackboardOf(frame, entity), nullptr, context);
    }

    void Link(AssetRegistry& assets) override;
    void Touch(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        Resolve(frame, entity, context);
    }
    void Read(const JsonValue& json);

  private:
    T Call(ThreadFrameView frame, EntityHandle entity, AIContext& context) const;
    static const AIBlackboardComponent* BlackboardOf(ThreadFrameView frame, EntityHandle entity);

    const AIValueFunction<T>* m_function = nullptr;
};

template <class T>
void ReadValue(const JsonValue& json, AIValueParam<T>& value) {
    value.Read(json);
}

#define SIM_AI_PARAM_TYPES(X) \
    X(bool) X(int32_t) X(FixedNum) X(FixedVector2) X(FixedVector3) X(EntityHandle) X(std::string)
#define SIM_AI_PARAM(T) extern template class AIValueParam<T>;
SIM_AI_PARAM_TYPES(SIM_AI_PARAM)
#undef SIM_AI_PARAM

} // namespace sim
