#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/avatar.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/effect_util.h"
#include "sim/runtime/entity_command_buffer_system.h"

// AI actions that set blackboard entries and planner states, or trigger events, animations and effects.
namespace sim {
namespace {

// Sets a blackboard entry.
template <class T>
struct SetsEntry : BotAction<Condition> {
    AIBlackboardValueKey Key;
    AIValueParam<T> Value;
    AI_FIELDS(SetsEntry, BotAction, Key, Value)

    void Act(const Bot& bot) const final {
        if (!bot(Excute)) return;
        T value = bot(Value);
        if constexpr (std::is_same_v<T, FixedVector3>)
            if (value == FixedVector3()) value = FixedVector3::MaxValue(); // MaxValue means unset
        if (ShowLog)
            LogUtils::AIInfo(
                common::Format("[Entity_{0}]GOAP:Set Blackboard Key->{1} value->{2}", bot.Self.Index, Key.Key, value));
        bot.Blackboard->Set(bot.View, Key, value);
    }
};
struct SetBlackboardInt : SetsEntry<int32_t> {
    AI_ACTION_OF(SetBlackboardInt, SetsEntry)
};
struct SetBlackboardFPVector3 : SetsEntry<FixedVector3> {
    AI_ACTION_OF(SetBlackboardFPVector3, SetsEntry)
};
struct SetBlackboardEntityRef : SetsEntry<EntityHandle> {
    AI_ACTION_OF(SetBlackboardEntityRef, SetsEntry)
};

// Value is per tick: it is added three times, since bots update every third tick.
struct IncreaseBlackboardInt : BotAction<Condition> {
    AIBlackboardValueKey Key;
    int32_t Value = 0;
    AI_ACTION(IncreaseBlackboardInt, Key, Value)
    AI_REFS()

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        int32_t value = bot.Blackboard->GetInteger(bot.View, Key) + 3 * Value;
        if (IsShowLog())
            LogUtils::AIInfo(common::Format("[Entity_{0}][{1}]GOAP: Increase blackboard int key->{2} value->{3}",
                                            bot.Self.Index, bot.Tick(), Key.Key, value));
        bot.Blackboard->Set(bot.View, Key, value);
    }
};

// Sets a fact in the planner's current world state.
struct SetState : BotAction<Condition> {
    EWorldState State{};
    bool Value = false;
    AI_ACTION(SetState, State, Value)
    AI_REFS()

    void Act(const Bot& bot) const override {
        if (bot(Excute)) AvatarEx::SetGOAPState(bot.View, bot.Self, State, Value);
    }
};
struct ResetState : BotAction<Condition> {
    EWorldState State{};
    AI_ACTION(ResetState, State)
    AI_REFS()

    void Act(const Bot& bot) const override {
        if (bot(Excute)) AvatarEx::ResetGOAPState(bot.View, bot.Self, State);
    }
};

// Clears an aim or attack input left by an earlier action.
struct ClearVestigitalData : BotAction<Condition, AIAgent> {
    AI_ACTION(ClearVestigitalData)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        agent.AIInput.ADirection = {};
        agent.AIInput.Type = InputType::Invalid;
    }
};

struct Print : AIAction {
    std::string log;
    AI_ASSET(Print, AIAction, log)

    void Update(ThreadFrameView, EntityHandle, sim::AIContext&) const override {
        if (!log.empty()) LogUtils::AIInfo(log);
    }
};

// Triggers an event, which AIMainSystem executes on the simulation thread.
struct TriggerAIEvent : BotAction<Condition, AIAgent> {
    sim::AIEvent AIEvent{};
    AIValueParam<EntityHandle> Target;
    AI_ASSET(TriggerAIEvent, BotAction, AIEvent, Target)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        agent.AIEventInfo.Target = bot.OrSelf(Target);
        agent.AIEventInfo.Event = AIEvent;
    }
};

// Triggers an animation in the client.
struct TriggerAnimator : BotAction<Condition> {
    AIValueParam<EntityHandle> Entity = EntityHandle::None();
    AIValueParam<int32_t> TriggerId = 0;
    AcPresetFlag PresetValue{};
    AIValueParam<int32_t> ParamIndex = 0;
    AIValueParam<FixedNum> ParamValue;
    AI_ACTION(TriggerAnimator, Entity, TriggerId, PresetValue, ParamIndex, ParamValue)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        EntityHandle entity = bot.OrSelf(Entity);
        int32_t id = bot(TriggerId), index = bot(ParamIndex) | int32_t(PresetValue) << 6;
        FixedNum value = bot(ParamValue);
        if (IsShowLog())
            AICoreSystem::LogAI(
                common::Format("[Entity_{0}]GOAP:Trigger Animator->[{1}][{2}][{3}]", bot.Self.Index, id, index, value));
        EntityCommandBufferSystem::PushEvent<EventTriggerAnimator>(bot.View, entity, id, index, value);
    }
};

struct TriggerEffect : BotAction<Condition> {
    AIValueParam<EntityHandle> Entity = EntityHandle::None();
    AIValueParam<int32_t> EffectId = 0, SkinId = 0; // SkinId 0: the entity's skin
    EffectEventType Type = EffectEventType::Auto;
    EffectVisibleType VisibleType = EffectVisibleType::All;
    AIBlackboardValueKey InstIdKey; // entry that stores the effect's instance id, for Remove
    AIValueParam<bool> IsFollow = true;
    AIValueParam<FixedVector3> Direction;
    bool IsLocal = false; // whether Position is relative to the bot
    AIValueParam<FixedVector3> Position;
    AIValueParam<EntityHandle> Extra;
    AI_ACTION(TriggerEffect, Entity, EffectId, SkinId, Type, VisibleType, InstIdKey, IsFollow, Direction, IsLocal,
              Position, Extra)
    AI_REFS(Excute, Entity, EffectId, IsFollow, Direction, Position, Extra)

    void Act(const Bot& bot) const override {
        if (InstIdKey.Key.empty())
            SimLog::Error("[Entity_{0}]GOAP:Trigger Effect Error! Blackboard[InstIdKey] is null", bot.Self.Index);
        if (!bot(Excute)) return;
        EntityHandle entity = bot.OrSelf(Entity);
        int32_t effect = bot(EffectId), skin = bot(SkinId);
        bool isFollow = bot(IsFollow);
        FixedVector3 direction = bot(Direction), position = bot(Position);
        if (IsLocal)
            if (const auto* pose = bot.TryGet<Pose3D>()) position = pose->TransformPoint(position);
        EntityHandle target = bot(Extra);

        int32_t inst = 0;
        if (Type == EffectEventType::Add || Type == EffectEventType::Auto) {
            inst = CommonUtils::EffectInstId(bot.View, bot.Self);
            bot.Blackboard->Set(bot.View, InstIdKey, inst);
        } else if (Type == EffectEventType::Remove) {
            inst = bot.Blackboard->GetInteger(bot.View, InstIdKey);
        }
        if (skin == 0)
            if (const auto* avatar = bot.View->TryGet<Avatar>(entity)) skin = avatar->SkinId;
        direction.Y = 0;
        EffectUtil::DispatchEvent(bot.View, entity, effect, skin, Type, inst, isFollow ? 1 : -1, VisibleType, direction,
                                  position, target);
        if (IsShowLog())
            AICoreSystem::LogAI(common::Format("[Entity_{0}]GOAP:Trigger Effect->[{1}][{2}][{3}]", bot.Self.Index,
                                               effect, direction, position));
    }
};

struct TriggerEffectSimple : BotAction<Condition> {
    AIValueParam<EntityHandle> Entity = EntityHandle::None();
    AIValueParam<int32_t> TriggerId = 0;
    AIValueParam<bool> Enable = true;
    AI_ACTION(TriggerEffectSimple, Entity, TriggerId, Enable)

    void Act(const Bot& bot) const override {
        int32_t id = bot(TriggerId);
        if (id <= 0 || !bot(Excute)) return;
        EntityHandle entity = bot.OrSelf(Entity);
        bool enable = bot(Enable);
        EntityCommandBufferSystem::PushEvent<EventTriggerEffect>(bot.View, entity, id, enable);
        if (IsShowLog())
            AICoreSystem::LogAI(
                common::Format("[Entity_{0}]GOAP:Trigger Effect Simple->[{1}][{2}]", bot.Self.Index, id, enable));
    }
};

// Triggers a game event for the bot's state graphs. NpcSpawnSystem dispatches it.
struct TriggerGameEvent : BotAction<Condition> {
    AIValueParam<std::string> EventKey;
    AI_ASSET(TriggerGameEvent, BotAction, EventKey)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        std::string name = bot(EventKey);
        if (!name.empty()) bot.Blackboard->GameEventKey = SdGraphConfig::GetVarKey(name);
    }
};

} // namespace
} // namespace sim
