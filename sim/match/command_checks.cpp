#include "sim/actors/avatar_utils.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/player_data.h"
#include "sim/combat/combat_fsm_death.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/command_extensions.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/commands.h"
#include "sim/model/damageable.h"
#include "sim/model/effect.h"
#include "sim/model/harm.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/log_utils.h"
#include "sim/model/squad_flag.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/effect_util.h"
#include "sim/runtime/simple_frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

// When the simulation takes a player's command. Phase first, then bans, then the combat state, then the look-up.
namespace sim {
namespace {

using namespace FrameExtensions;
using CommandExtensions::GetCommand;
using CommandExtensions::GetLinkCommand;
using CommandExtensions::GetPlayerCommand;

bool IsDead(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return !fsm || fsm->State == CombatState::Death;
}
// What most actions need: the phase, no ban, a character that isn't dead.
bool MayAct(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    return !InBanInteracting(frame) && !ForbiddenSystem::CheckForbiddenAction(frame, entity, type) &&
           !IsDead(frame, entity);
}

template <class Command>
struct CacheOf {
    EntityHandle Entity;
    std::unique_ptr<Command> Last;
    int32_t Number = 0;
};
template <class Command>
CacheOf<Command>& Cache() {
    static CacheOf<Command> cache;
    return cache;
}

} // namespace

template <class Command>
void CachedCommand<Command>::SetEntity(EntityHandle entity) {
    Cache<Command>().Entity = entity;
}
template <class Command>
void CachedCommand<Command>::InitCache() {
    Cache<Command>().Last.reset();
    Cache<Command>().Number = 0;
}
template <class Command>
void CachedCommand<Command>::SetCache(Frame& frame, const Command& command) {
    CommandAttack::InitCache();
    CommandSwitch::InitCache();
    CommandTac::InitCache();
    Cache<Command>().Last = std::make_unique<Command>(command);
    Cache<Command>().Number = frame.Number();
}
template <class Command>
void CachedCommand<Command>::CheckCache(Frame& frame, EntityHandle entity) {
    if (entity != Cache<Command>().Entity || !(InMatching(frame) || InWaiting(frame) || InGaming(frame))) return;
    if (const Command* command = GetCommand<Command>(frame, entity)) SetCache(frame, *command);
}
template <class Command>
const Command* CachedCommand<Command>::HasCache(Frame& frame, int32_t window) {
    if (window < frame.Number() - Cache<Command>().Number) InitCache();
    return Cache<Command>().Last.get();
}
template struct CachedCommand<CommandAttack>;
template struct CachedCommand<CommandSwitch>;
template struct CachedCommand<CommandTac>;
void ResetCachedCommands() {
    Cache<CommandAttack>() = {};
    Cache<CommandSwitch>() = {};
    Cache<CommandTac>() = {};
}

const CommandAttack* CommandAttack::Check(Frame& frame, EntityHandle entity) {
    if (!MayAct(frame, entity, ForbiddenType::Attack)) return nullptr;
    const auto* command = GetCommand<CommandAttack>(frame, entity);
    if (command) InitCache();
    return command;
}
const CommandTac* CommandTac::Check(Frame& frame, EntityHandle entity) {
    if (!MayAct(frame, entity, ForbiddenType::UseTacticalProp)) return nullptr;
    const auto* command = GetCommand<CommandTac>(frame, entity);
    if (command) InitCache();
    return command;
}
const CommandSwitch* CommandSwitch::Check(Frame& frame, EntityHandle entity) {
    if (InBanInteracting(frame) || ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::SwitchWeapon))
        return nullptr;
    const auto* command = GetCommand<CommandSwitch>(frame, entity);
    if (command) InitCache();
    return command;
}
const CommandSpell* CommandSpell::Check(Frame& frame, EntityHandle entity) {
    return MayAct(frame, entity, ForbiddenType::ActiveSkills) ? GetCommand<CommandSpell>(frame, entity) : nullptr;
}
const CommandReload* CommandReload::Check(Frame& frame, EntityHandle entity) {
    return MayAct(frame, entity, ForbiddenType::ReloadBullet) ? GetCommand<CommandReload>(frame, entity) : nullptr;
}
const CommandReplenishBlood* CommandReplenishBlood::Check(Frame& frame, EntityHandle entity) {
    if (!MayAct(frame, entity, ForbiddenType::ReplenishBlood)) return nullptr;
    if (frame.Get<CombatFsm>(entity).State == CombatState::Fall) return nullptr;
    return GetCommand<CommandReplenishBlood>(frame, entity);
}
const CommandPickProp* CommandPickProp::Check(ThreadFrameView frame, EntityHandle entity) {
    return MayAct(frame, entity, ForbiddenType::Pick) ? GetCommand<CommandPickProp>(frame, entity) : nullptr;
}
const CommandDiscardProp* CommandDiscardProp::Check(Frame& frame, EntityHandle entity) {
    return InGaming(frame) && !IsDead(frame, entity) ? GetCommand<CommandDiscardProp>(frame, entity) : nullptr;
}
const CommandSearchPath* CommandSearchPath::Check(ThreadFrameView frame, EntityHandle entity) {
    return IsDead(frame, entity) ? nullptr : GetCommand<CommandSearchPath>(frame, entity);
}

namespace {

// Rays and shapes cost every peer time: only training agents may ask for them, and only so many.
bool MaySense(ThreadFrameView frame, EntityHandle entity) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return InGaming(frame) && (BirthConfig::IsAITraining || (link && link->BotType == BotType::Training));
}
constexpr size_t MaxSensors = 16, MaxRays = 128;

} // namespace

const CommandRaycast* CommandRaycast::Check(Frame& frame, EntityHandle entity) {
    if (!MaySense(frame, entity)) return nullptr;
    const auto* command = GetLinkCommand<CommandRaycast>(frame, entity);
    if (!command || command->RaycastInputList.size() > MaxSensors) return nullptr;
    for (const RaycastInput& input : command->RaycastInputList)
        if (input.RayAngles.size() > MaxRays) return nullptr;
    return command;
}
const CommandOverlap* CommandOverlap::Check(Frame& frame, EntityHandle entity) {
    if (!MaySense(frame, entity)) return nullptr;
    const auto* command = GetLinkCommand<CommandOverlap>(frame, entity);
    return command && command->OverlapInputList.size() <= MaxSensors ? command : nullptr;
}
const CommandEnvProp* CommandEnvProp::Check(ThreadFrameView frame, EntityHandle entity) {
    if (!InGaming(frame)) return nullptr;
    ProfilerScope scope("CommandEnvProp.Check");
    const auto* command = GetLinkCommand<CommandEnvProp>(frame, entity);
    if (command && LogUtils::EnableInfo)
        LogUtils::Info(common::Format("[Entity_{0}][{1}][{2}] CommandEnvProp.Check: {3}", entity.Index, frame->Number(),
                                      frame->Get<InputLink>(entity).Player, command->Range));
    return command;
}
const CommandEnvWidget* CommandEnvWidget::Check(ThreadFrameView frame, EntityHandle entity) {
    if (!InGaming(frame)) return nullptr;
    ProfilerScope scope("CommandEnvWidget.Check");
    return GetLinkCommand<CommandEnvWidget>(frame, entity);
}
const CommandEnvEntity* CommandEnvEntity::Check(ThreadFrameView frame, EntityHandle entity) {
    if (!InMatching(frame) && !InGaming(frame)) return nullptr;
    ProfilerScope scope("CommandEnvEntity.Check");
    return GetLinkCommand<CommandEnvEntity>(frame, entity);
}
const CommandFovObstacle* CommandFovObstacle::Check(ThreadFrameView frame, EntityHandle entity) {
    ProfilerScope scope("CommandFovObstacle.Check");
    return GetLinkCommand<CommandFovObstacle>(frame, entity);
}
const CommandAIControl* CommandAIControl::Check(ThreadFrameView frame, EntityHandle entity) {
    ProfilerScope scope("CommandAIControl.Check");
    return GetLinkCommand<CommandAIControl>(frame, entity);
}

namespace {

struct Cue {
    int32_t SquadFlag::*Number;
    FixedVector2 SquadFlag::*Point;
};
constexpr Cue Cues[] = {{&SquadFlag::HelpNumber, &SquadFlag::HelpPoint},
                        {&SquadFlag::WarnNumber, &SquadFlag::WarnPoint},
                        {&SquadFlag::ResNumber, &SquadFlag::ResPoint}};
const Cue* CueOf(int32_t type) { return uint32_t(type) < std::size(Cues) ? &Cues[type] : nullptr; }

} // namespace

int32_t CommandCue::GetTick(Frame& frame, EntityHandle entity, int32_t type) {
    const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Cue* cue = CueOf(type);
    if (!squad || !cue) return AvatarConfig::CueInterval1;
    int32_t passed = frame.Number() - squad->*cue->Number;
    return passed < AvatarConfig::CueInterval1 ? passed : 0;
}
bool CommandCue::CheckShowCue(Frame& frame, EntityHandle entity, int32_t type) {
    const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Cue* cue = CueOf(type);
    if (!squad || !cue || squad->*cue->Number == 0) return false;
    return frame.Number() - squad->*cue->Number < AvatarConfig::CueShowTime1;
}
void CommandCue::Check(Frame& frame, EntityHandle entity) {
    if (InBanInteracting(frame)) return;
    const auto* command = GetCommand<CommandCue>(frame, entity);
    SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (!command || !squad || !pose || GetTick(frame, entity, command->Type) >= 1) return;
    if (const Cue* cue = CueOf(command->Type)) {
        squad->*cue->Number = frame.Number();
        squad->*cue->Point = pose->Position.XZ();
    }
}
void CommandMark::Check(Frame& frame, EntityHandle entity) {
    if (InBanInteracting(frame)) return;
    const auto* command = GetCommand<CommandMark>(frame, entity);
    SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    if (!command || !squad) return;
    squad->showMark = !command->IsDelete;
    if (!command->IsDelete) squad->MarkPoint = command->Point;
}
bool CommandGameEvent::Check(Frame& frame, EntityHandle entity) {
    const auto* command = GetCommand<CommandGameEvent>(frame, entity);
    if (command) SdGameEvent::ExecuteEvent(frame, entity, command->KeyName, true);
    return command != nullptr;
}
void CommandChallengeTipClick::Check(Frame& frame, EntityHandle entity) {
    if (BirthConfig::GameModel1 != GameModel::Challenge || !frame.HasMainLink()) return;
    if (const auto* command = GetCommand<CommandChallengeTipClick>(frame, entity))
        OnNewbieTipClickEvent::ExecuteEvent(frame, entity, command->TextKey);
}
void CommandLoadFinish::Check(Frame& frame, EntityHandle entity) {
    InputLink* link = frame.TryGet<InputLink>(entity);
    if (link && !link->isLoad && GetCommand<CommandLoadFinish>(frame, entity)) link->isLoad = true;
}
void CommandEntityInstantiated::Check(Frame& frame, EntityHandle entity) {
    Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!avatar || avatar->IsInstantiated || !GetCommand<CommandEntityInstantiated>(frame, entity)) return;
    avatar->IsInstantiated = true;
    frame.Events.Instantiated(entity);
    SdOnEntityInstantiatedEvent::ExecuteEvent(frame, entity);
}
void CommandMsg::Check(Frame& frame, EntityHandle entity) {
    const auto* command = GetCommand<CommandMsg>(frame, entity);
    if (!command) return;
    if (command->Type != 1) {
        frame.Events.OnMsg(entity, command->Type, command->Value, command->Msg);
        return;
    }
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (command->Value == 0 || !avatar || !frame.Has<EffectContainer>(entity) || !frame.Has<Pose3D>(entity)) return;
    EffectUtil::DispatchEvent(frame, entity, command->Value, avatar->SkinId, EffectEventType::Auto,
                              CommonUtils::EffectInstId(frame, entity), 0, EffectVisibleType::All, {}, {}, {});
}

// The first player for whom take(command) is true ends the search: characters bound to players, then players still
// unbound.
namespace {

template <class Command, class Take>
void ForEachPlayerCommand(Frame& frame, Take&& take) {
    for (auto [entity, link] : frame.All<InputLink>()) {
        if (!link->IsInit || link->IsLeave) continue;
        const auto* command = GetPlayerCommand<Command>(frame, link->Player);
        if (command && take(*command)) return;
    }
    for (auto [user, player] : frame.Resolve(frame.Global()->LinkDict)) {
        const auto* command = GetPlayerCommand<Command>(frame, player);
        if (command && take(*command)) return;
    }
}

} // namespace

void CommandMatchEnd::Check(Frame& frame) {
    if (!InMatching(frame)) return;
    if (frame.HasMainLink()) {
        if (GetPlayerCommand<CommandMatchEnd>(frame, frame.Global()->MainLink.Player)) frame.GameMatchEnd();
        return;
    }
    ForEachPlayerCommand<CommandMatchEnd>(frame, [&](const CommandMatchEnd&) {
        frame.GameMatchEnd();
        return true;
    });
}

int32_t CommandMatchEnd::GetBotLevel(Frame& frame, const std::vector<int32_t>* weights) {
    if (!weights) return 0;
    int32_t sum = 0;
    for (size_t i = 1; i < weights->size(); i += 2) sum += (*weights)[i];
    int32_t r = frame.RNGNext(0, sum), total = 0;
    for (size_t i = 1; i < weights->size(); i += 2)
        if ((total += (*weights)[i]) > r) return (*weights)[i - 1];
    return 0;
}

const CommandSyncPlayers* CommandSyncPlayers::GetCommand(Frame& frame, PlayerSlot player) {
    const auto* command = GetPlayerCommand<CommandSyncPlayers>(frame, player);
    return command && command->TimeStamp > frame.Global()->TimeStamp ? command : nullptr;
}

void CommandSyncPlayers::Check(Frame& frame) {
    if (!InMatching(frame)) return;
    const CommandSyncPlayers* newest = nullptr;
    if (frame.HasMainLink()) {
        newest = GetCommand(frame, frame.Global()->MainLink.Player);
    } else {
        ForEachPlayerCommand<CommandSyncPlayers>(frame, [&](const CommandSyncPlayers& command) {
            if (command.TimeStamp > (newest ? newest->TimeStamp : std::max<int64_t>(frame.Global()->TimeStamp, 0)))
                newest = &command;
            return false;
        });
    }
    if (!newest) return;
    // A list that can't be taken leaves the stamp, so that a sound one of the same stamp still counts.
    std::vector<PlayerData> players;
    try {
        PlayerData::Decode(newest->Data, players);
        AvatarUtils::CheckPlayers(players);
    } catch (const std::exception& error) {
        SimLog::Warn("A player list is dropped: {0}", error.what());
        return;
    }
    frame.Global()->TimeStamp = newest->TimeStamp;
    AvatarUtils::UpdatePlayers(frame, players);
    if (BirthConfig::IsAITraining) frame.GameMatchEnd();
}

bool CommandRebirth::Check(Frame& frame, EntityHandle entity) {
    // Whoever is dead stays so where the scene knows no rebirth, but for training and offline play.
    bool allowed =
        BirthConfig::RebirthType1 != RebirthType::None || BirthConfig::IsAITraining || frame.Context().IsLocal;
    return allowed && InGaming(frame) && GetCommand<CommandRebirth>(frame, entity) && Rebirth(frame, entity);
}

bool CommandRebirth::Rebirth(Frame& frame, EntityHandle entity) {
    CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!fsm || fsm->State != CombatState::Death) return false;
    if (InputLink* link = frame.TryGet<InputLink>(entity)) link->IsLeave = false;
    if (Damageable* damageable = frame.TryGet<Damageable>(entity)) {
        damageable->Health = damageable->MaxHealth;
        damageable->ReplyHealth = damageable->MaxReplyHealth;
    }
    CombatFsmDeath::DeathToIdle(frame, entity);
    fsm->State = CombatState::Idle;
    OnAvatarRebirthEvent::ExecuteEvent(frame, entity);
    frame.Events.Rebirth(entity, TransformUtils::Position(frame, entity));
    return true;
}

// Leaves out where a foe stands near; if that is everywhere, all but the place where the nearest one is farthest away.
static void AvoidFoes(Frame& frame, EntityHandle entity, std::vector<const BirthGroupData*>& groups) {
    constexpr int32_t Near = 30;
    const int32_t flag = SquadUtils::Flag(frame, entity);
    auto toNearestFoe = [&](const BirthGroupData* group) {
        FixedNum nearest = FixedNum::Max();
        for (auto [other, avatar] : frame.All<Avatar>())
            if (SquadUtils::Flag(frame, other) != flag && !IsDead(frame, other))
                nearest = Min(nearest, Distance(frame.Get<Pose3D>(other).Position.XZ(), group->Center));
        return nearest;
    };
    if (groups.empty()) return;
    const BirthGroupData* farthest = *std::ranges::max_element(groups, {}, toNearestFoe);
    std::erase_if(groups, [&](const BirthGroupData* group) { return group != farthest && toNearestFoe(group) < Near; });
}

void CommandRebirth::RandomRebirth(Frame& frame, EntityHandle entity) {
    int32_t group = 0, index = -1;
    switch (BirthConfig::RebirthType1) {
    case RebirthType::Initial:
        if (const Avatar* avatar = frame.TryGet<Avatar>(entity)) group = avatar->BirthId, index = avatar->BirthIndex;
        break;
    case RebirthType::Random:
    case RebirthType::SafeRandom: {
        PooledList<const BirthGroupData*> groups;
        BirthConfig::GetGroups(frame, groups, BirthConfig::RebirthType1 == RebirthType::SafeRandom);
        if (BirthConfig::RebirthType1 == RebirthType::SafeRandom) AvoidFoes(frame, entity, groups);
        if (groups.empty()) break;
        PooledList<int32_t> used;
        group = BirthConfig::GetRandomGroupId(frame, used, &groups);
        used.clear();
        index = BirthConfig::GetRandomPointIndex(frame, used, group);
        break;
    }
    default:
        break;
    }
    Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (pose && group != 0 && index != -1)
        pose->Position = FromXZ(BirthConfig::GetPoint(group, index), PrototypeConfig::GetModelLimitY());
    Rebirth(frame, entity);
    SimpleFrameUtils::InsertPose(frame, entity);
}

void CommandSurrender::Check(Frame& frame, EntityHandle entity) {
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!InGaming(frame) || IsDead(frame, entity) || !avatar || frame.Number() < avatar->ForbiddenSurrenderTick) return;
    if (!GetCommand<CommandSurrender>(frame, entity)) return;
    if (InputLink* link = frame.TryGet<InputLink>(entity)) link->IsLeave = true;
    KdaRecord* record = frame.TryGet<KdaRecord>(entity);
    if (BirthConfig::GameModel1 == GameModel::Reward && record) {
        record->CurrData.RewardScore = 0;
        record->CurrData.SurvivalTime = frame.Number() - frame.Global()->GameStartTick;
        KdaRecordSystem::UpdateRewardRank(frame);
    }
    const Damageable* damageable = frame.TryGet<Damageable>(entity);
    if (!damageable) return;
    HarmInfo harm{HarmSource::Poison, damageable->Health + damageable->ReplyHealth, false, WeaponHarmType::Default,
                  frame.Global()->PoisonCircleEntity};
    CombatUtils::ReceiveDamage(frame, entity, harm, 0, 0, true);
}

} // namespace sim
