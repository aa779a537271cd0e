#include <cstring>

#include "common/errors.h"
#include "sim/commands/all.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"

// Decisions of bots, converted to the commands that players send.
namespace sim {

AICommand AICommand::CreateAICommandAttack(FixedVector2 direction) {
    AICommand command{AICommandType::Attack, {}, {}, {}};
    command.Value1.FPVector2Value() = direction;
    return command;
}
AICommand AICommand::CreateAICommandSpell(FixedVector2 direction) {
    AICommand command{AICommandType::Spell, {}, {}, {}};
    command.Value1.FPVector2Value() = direction;
    return command;
}
AICommand AICommand::CreateAICommandPickProp(int32_t nodeId, int32_t instId) {
    AICommand command{AICommandType::PickProp, {}, {}, {}};
    command.Value1.IntegerValue() = nodeId;
    command.Value2.IntegerValue() = instId;
    return command;
}
AICommand AICommand::CreateAICommandReplenishBlood() { return {AICommandType::ReplenishBlood, {}, {}, {}}; }
AICommand AICommand::CreateAICommandReload() { return {AICommandType::Reload, {}, {}, {}}; }
AICommand AICommand::CreateAICommandSwitch(int32_t index) {
    AICommand command{AICommandType::Switch, {}, {}, {}};
    command.Value1.IntegerValue() = index;
    return command;
}
AICommand AICommand::CreateAICommandGameEvent(GameEventType type) {
    AICommand command{AICommandType::GameEvent, {}, {}, {}};
    command.Value1.IntegerValue() = int32_t(type);
    return command;
}
AICommand AICommand::CreateAICommandTacticalPropUse(FixedVector2 direction) {
    AICommand command{AICommandType::TacticalPropUse, {}, {}, {}};
    command.Value1.FPVector2Value() = direction;
    return command;
}

namespace {

// Cache of the player command made from a bot's AICommand, which is part of the frame. It is rebuilt whenever the
// AICommand differs from Source, so a rollback or another frame can't leave a stale one.
struct CachedAICommand {
    AICommand Source;
    const CommandBase* Command = nullptr; // one of the members below; null: none, or invalid
    CommandAttack Attack;
    CommandSpell Spell;
    CommandPickProp PickProp;
    CommandReplenishBlood ReplenishBlood;
    CommandReload Reload;
    CommandSwitch Switch;
    CommandGameEvent GameEvent;
    CommandTac Tac;

    const CommandBase* Make(AICommand c) {
        switch (c.Type) {
        case AICommandType::Attack:
            Attack.Direction = c.Value1.FPVector2Value();
            return Attack.Direction == FixedVector2() ? nullptr : &Attack;
        case AICommandType::Spell:
            Spell.Direction = c.Value1.FPVector2Value();
            return &Spell;
        case AICommandType::PickProp:
            PickProp.NodeId = c.Value1.IntegerValue();
            PickProp.InstId = c.Value2.IntegerValue();
            return PickProp.NodeId && PickProp.InstId ? &PickProp : nullptr;
        case AICommandType::ReplenishBlood:
            return &ReplenishBlood;
        case AICommandType::Reload:
            return &Reload;
        case AICommandType::Switch:
            Switch.Index = c.Value1.IntegerValue();
            return Switch.Index ? &Switch : nullptr;
        case AICommandType::GameEvent:
            if (GameEventType(uint8_t(c.Value1.IntegerValue())) != GameEventType::CancelPeculiarState)
                throw common::ArgumentOutOfRangeError("eventType");
            GameEvent.KeyName = "OutPeculiarState";
            return &GameEvent;
        case AICommandType::TacticalPropUse:
            Tac.Direction = c.Value1.FPVector2Value();
            return &Tac;
        default:
            return nullptr;
        }
    }
};
// Thread-local, since several battles may run in parallel. Within one, only one thread at a time updates a character.
thread_local CachedAICommand t_commands[Frame::MaxPlayers];

bool Store(ThreadFrameView frame, EntityHandle entity, const AICommand& command) {
    AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent) agent->AICommand = command;
    return agent != nullptr;
}

} // namespace

const CommandBase* AICommand::GetAICommand(PlayerSlot player) const {
    if (Type == AICommandType::None || uint32_t(player.Index()) >= uint32_t(Frame::MaxPlayers)) return nullptr;
    CachedAICommand& cached = t_commands[player.Index()];
    if (std::memcmp(&cached.Source, this, sizeof(AICommand)) != 0) {
        cached.Source = {}; // if Make throws, the next call has to throw, too
        cached.Command = cached.Make(*this);
        cached.Source = *this;
    }
    return cached.Command;
}

std::string AICommand::TypeToString() const {
    constexpr const char* Names[] = {"None",   "Attack", "Spell",     "PickProp",       "ReplenishBlood",
                                     "Reload", "Switch", "GameEvent", "TacticalPropUse"};
    return size_t(Type) < std::size(Names) ? std::string("AICommand ") + Names[size_t(Type)] : std::string("AICommand");
}

std::string AICommand::ToString() const {
    AICommand copy = *this;
    switch (Type) {
    case AICommandType::PickProp:
        return common::Format("{0} NodeId->{1}", TypeToString(), copy.Value1.IntegerValue());
    case AICommandType::Switch:
        return common::Format("{0} Weapon->{1}", TypeToString(), copy.Value1.IntegerValue());
    case AICommandType::GameEvent:
        return common::Format("{0} Event->{1}", TypeToString(), copy.Value1.IntegerValue());
    case AICommandType::Attack:
    case AICommandType::Spell:
    case AICommandType::TacticalPropUse:
        return common::Format("{0} Direction->{1}", TypeToString(), copy.Value1.FPVector2Value());
    default:
        return TypeToString();
    }
}

bool AIAgent::SendAICommandAttack(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction) {
    return frame->Has<InputLink>(entity) && Store(frame, entity, sim::AICommand::CreateAICommandAttack(direction));
}
bool AIAgent::SendAICommandSpell(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction) {
    return Store(frame, entity, sim::AICommand::CreateAICommandSpell(direction));
}
bool AIAgent::SendAICommandPickProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    return Store(frame, entity, sim::AICommand::CreateAICommandPickProp(nodeId, instId));
}
bool AIAgent::SendAICommandReplenishBlood(ThreadFrameView frame, EntityHandle entity) {
    return Store(frame, entity, sim::AICommand::CreateAICommandReplenishBlood());
}
bool AIAgent::SendAICommandReload(ThreadFrameView frame, EntityHandle entity) {
    return Store(frame, entity, sim::AICommand::CreateAICommandReload());
}
bool AIAgent::SendAICommandSwitch(ThreadFrameView frame, EntityHandle entity, int32_t index) {
    return Store(frame, entity, sim::AICommand::CreateAICommandSwitch(index));
}
bool AIAgent::SendAICommandGameEvent(ThreadFrameView frame, EntityHandle entity, GameEventType type) {
    return Store(frame, entity, sim::AICommand::CreateAICommandGameEvent(type));
}
bool AIAgent::SendAICommandTacticalPropUse(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction) {
    return Store(frame, entity, sim::AICommand::CreateAICommandTacticalPropUse(direction));
}

} // namespace sim
