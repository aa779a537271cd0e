#include "sim/model/commands.h"

#include "sim/model/input.h"

namespace sim {
namespace {

template <class... T>
void Pack(BitPacker& stream, T&... fields) {
    (stream.Serialize(fields), ...);
}

void PackDirection(BitPacker& stream, FixedVector2& direction) {
    stream.Serialize(direction);
    if (!stream.Writing()) direction = Bounded(direction);
}

// The count, then the elements. Each takes at least minBits, so that no message can ask for more than it brings.
template <class T, class F>
void PackList(BitPacker& stream, std::vector<T>& list, size_t minBits, F&& packElement) {
    int32_t count = stream.Count(list.size(), minBits);
    if (!stream.Writing()) list = std::vector<T>(size_t(count));
    for (T& element : list) packElement(element);
}

std::unique_ptr<CommandBase> CreateControlled(uint8_t controlType) {
    switch (controlType) {
    case 0:
        return std::make_unique<CommandFovObstacle>();
    case 1:
        return std::make_unique<CommandEnvEntity>();
    case 2:
        return std::make_unique<CommandEnvProp>();
    case 3:
        return std::make_unique<CommandEnvWidget>();
    default:
        return nullptr;
    }
}

} // namespace

void CommandAttack::Serialize(BitPacker& stream) { PackDirection(stream, Direction); }
void CommandDiscardProp::Serialize(BitPacker& stream) { Pack(stream, PropId, Val); }
void CommandGameEvent::Serialize(BitPacker& stream) { Pack(stream, KeyName); }
void CommandMark::Serialize(BitPacker& stream) { Pack(stream, Point, IsDelete); }
void CommandCue::Serialize(BitPacker& stream) { Pack(stream, Type); }
void CommandPickProp::Serialize(BitPacker& stream) { Pack(stream, NodeId, InstId); }
void CommandReload::Serialize(BitPacker&) {}
void CommandReplenishBlood::Serialize(BitPacker&) {}
void CommandSpell::Serialize(BitPacker& stream) { PackDirection(stream, Direction); }
void CommandSwitch::Serialize(BitPacker& stream) { Pack(stream, Index); }
void CommandTac::Serialize(BitPacker& stream) { PackDirection(stream, Direction); }
void CommandSearchPath::Serialize(BitPacker& stream) { Pack(stream, Position); }
void CommandEnvEntity::Serialize(BitPacker& stream) { Pack(stream, Range, StealthType, PeculiarType); }
void CommandEnvProp::Serialize(BitPacker& stream) { Pack(stream, Range, PropBoxState, ECollectPropType); }
void CommandEnvWidget::Serialize(BitPacker& stream) {
    Pack(stream, Range, EnvWidgetType);
    if (EnvWidgetType > sim::EnvWidgetType::Fruit) throw common::DataError("a question about unknown widgets");
}
void CommandFovObstacle::Serialize(BitPacker& stream) { Pack(stream, Range, StealthType, PeculiarType); }
void CommandEntityInstantiated::Serialize(BitPacker&) {}
void CommandRebirth::Serialize(BitPacker&) {}
void CommandSurrender::Serialize(BitPacker&) {}
void CommandMsg::Serialize(BitPacker& stream) { Pack(stream, Type, Value, Msg); }
void CommandMatchEnd::Serialize(BitPacker&) {}
void CommandSyncPlayers::Serialize(BitPacker& stream) { Pack(stream, TimeStamp, Data); }
void CommandChallengeTipClick::Serialize(BitPacker& stream) { Pack(stream, TextKey); }
void CommandLoadFinish::Serialize(BitPacker&) {}
void CommandTest::Serialize(BitPacker& stream) { Pack(stream, Data, Data1); }

void RaycastInput::Serialize(BitPacker& stream) {
    Pack(stream, RayForward, RayHeight, RayLength);
    PackList(stream, RayAngles, 64, [&](FixedNum& angle) { stream.Serialize(angle); });
}
void CommandRaycast::Serialize(BitPacker& stream) {
    PackList(stream, RaycastInputList, 3 * 64 + 32, [&](RaycastInput& input) { input.Serialize(stream); });
}

void OverlapInput::Serialize(BitPacker& stream) {
    int32_t type = int32_t(Type); // 32 bits on the way
    Pack(stream, Forward, Height, Radius, Range, type);
    Type = OverlapType(type);
}
void CommandOverlap::Serialize(BitPacker& stream) {
    PackList(stream, OverlapInputList, 4 * 64 + 32, [&](OverlapInput& input) { input.Serialize(stream); });
}

CommandAIControl::CommandAIControl(const CommandAIControl& other)
    : CommandOf(other),
      EntityHandleRaw(other.EntityHandleRaw),
      ControlType(other.ControlType),
      Command(other.Command ? other.Command->Clone() : nullptr) {}

void CommandAIControl::Serialize(BitPacker& stream) {
    Pack(stream, EntityHandleRaw, ControlType);
    if (!stream.Writing()) Command = CreateControlled(ControlType);
    if (Command) Command->Serialize(stream);
}

namespace {
template <class... T>
void AddAll(CommandFactories& factories) {
    (factories.Add(std::make_unique<T>()), ...);
}
} // namespace

void CommandFactorySetup::AddCommandFactoriesUser(CommandFactories& factories) {
    AddAll<CommandAIControl, CommandAttack, CommandDiscardProp, CommandGameEvent, CommandMark, CommandCue,
           CommandPickProp, CommandReload, CommandReplenishBlood, CommandSpell, CommandSwitch, CommandTac,
           CommandSearchPath, CommandRaycast, CommandEnvEntity, CommandEnvProp, CommandEnvWidget, CommandFovObstacle,
           CommandEntityInstantiated, CommandRebirth, CommandSurrender, CommandMsg, CommandMatchEnd, CommandSyncPlayers,
           CommandChallengeTipClick, CommandLoadFinish, CommandTest>(factories);
}

} // namespace sim
