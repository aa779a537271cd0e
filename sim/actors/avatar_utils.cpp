#include "sim/actors/avatar_utils.h"

#include <algorithm>

#include "common/errors.h"
#include "common/format.h"
#include "lockstep/physics/physics.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/player_data.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_data.h"
#include "sim/model/components.h"
#include "sim/model/frame_events.h"
#include "sim/runtime/simple_frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/arguments.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

namespace sim::AvatarUtils {
namespace {

template <class... T>
void AddAll(Frame& frame, EntityHandle entity) {
    (frame.Add<T>(entity), ...);
}

void AddUnique(std::vector<int32_t>& list, int32_t value) {
    if (std::find(list.begin(), list.end(), value) == list.end()) list.push_back(value);
}

void AddGraphs(Frame& frame, EntityHandle entity, const std::vector<int32_t>& ids) {
    for (int32_t id : ids) {
        frame.Resolve(frame.Get<Avatar>(entity).GraphIDs).Add(id);
        StateDevSystem::AddStateDev(frame, entity, id, 0);
    }
}

EntityHandle AvatarOf(const Frame& frame, int32_t userId) {
    for (auto [entity, avatar] : frame.All<Avatar>())
        if (avatar->UserId == userId) return entity;
    return {};
}

int32_t ChooseBirthGroup(Frame& frame, int32_t flag, const std::vector<EntityHandle>& mates) {
    if (BirthConfig::GameModel1 == GameModel::Versus) return flag % 2 + 1;
    if (BirthConfig::GameModel1 == GameModel::Reward) return frame.CountOf<Avatar>();
    if (!mates.empty()) return frame.Get<Avatar>(mates[0]).BirthId;
    PooledList<int32_t> used;
    for (auto [other, avatar] : frame.All<Avatar>())
        if (SquadUtils::Flag(frame, other) != flag) AddUnique(used, avatar->BirthId);
    return BirthConfig::GetRandomGroupId(frame, used);
}

int32_t ChooseBirthIndex(Frame& frame, int32_t group, const std::vector<EntityHandle>& mates) {
    PooledList<int32_t> used;
    for (EntityHandle mate : mates) AddUnique(used, frame.Get<Avatar>(mate).BirthIndex);
    return BirthConfig::GetRandomPointIndex(frame, used, group);
}

// Completes a new avatar after CreateAvatarInst: combat state, AI, what its level grants, and its kill record.
void MakeReady(Frame& frame, EntityHandle entity, const AvatarData& data, int32_t strength, BotType bot) {
    CombatFsm& fsm = frame.Get<CombatFsm>(entity);
    fsm.State = CombatState::Idle;
    fsm.Duration = 0;
    frame.Get<AvatarTacticalProp>(entity).InCoolDown = true;
    const int32_t userId = frame.Get<InputLink>(entity).UserId;
    const AIDataTable* table = frame.Context().AIDataDict.get();
    const auto own = table ? table->find(userId) : AIDataTable::const_iterator();
    const IAIData ai = table && own != table->end() ? IAIData(own->second) : IAIData(data);
    InitAI(frame, entity, ai, bot == BotType::None ? -1 : strength, bot);
    InitAvatarLevelData(frame, entity);
    KdaRecordSystem::InitKdaRecord(frame, entity);
}

void Refill(Damageable& d) {
    d.Health = d.MaxHealth;
    d.ReplyHealth = d.MaxReplyHealth;
    d.Armor = d.MaxArmor;
}

// What is needed to recreate an avatar at its position.
struct AvatarResetData {
    sim::InputLink Link;
    sim::Avatar Avatar;
    int32_t Flag, Index, BotStrength, DeathBoxSkinId, KillEffectId, JumpTotal, JumpId;
    FixedVector3 V3;
    std::vector<int32_t> PropSkinIds, PropIds, GraphIds, EquipmentIds;
};

AvatarResetData Capture(const Frame& frame, EntityHandle entity) {
    auto copy = [&](FrameListRef<int32_t> ref) {
        auto list = frame.Resolve(ref);
        return std::vector<int32_t>(list.begin(), list.end());
    };
    const Avatar& avatar = frame.Get<Avatar>(entity);
    const SquadFlag& squad = frame.Get<SquadFlag>(entity);
    const Personalize& looks = frame.Get<Personalize>(entity);
    const KdaRecord& kda = frame.Get<KdaRecord>(entity);
    AvatarResetData data{frame.Get<InputLink>(entity),
                         avatar,
                         squad.Flag,
                         squad.Index,
                         frame.Get<AIAgent>(entity).AIInfo.Level,
                         looks.DeathBoxSkinId,
                         looks.KillEffectId,
                         kda.JumpTotalNum,
                         kda.JumpEndId,
                         frame.Get<Pose3D>(entity).Position,
                         {},
                         copy(avatar.RewardProps),
                         copy(avatar.GraphIDs),
                         copy(avatar.EquipmentIds)};
    for (auto [kind, skin] : frame.Resolve(looks.PropSkinDict))
        data.PropSkinIds.insert(data.PropSkinIds.end(), {kind, skin});
    return data;
}

EntityHandle ResetAvatarItem(Frame& frame, const AvatarResetData& data) {
    const EntityHandle entity = GenerateAvatarEntity(frame, data.Link.BotType);
    InputLink& link = frame.Get<InputLink>(entity);
    link.UserId = data.Link.UserId;
    link.Player = data.Link.Player;
    link.BotType = data.Link.BotType;
    link.IsInit = true;
    const AvatarData& table = AvatarConfig::GetAvatarData(data.Avatar.AvatarId);
    AbilityUtils::ChangeAbility(frame, entity, table.AbilityId, false, false);
    AvatarConfig::CreateAvatarInst(frame, entity, table, data.Avatar.UserId, data.Avatar.Level, data.Avatar.SkinId,
                                   data.DeathBoxSkinId, data.KillEffectId, data.PropSkinIds, data.EquipmentIds);
    Avatar& avatar = frame.Get<Avatar>(entity);
    avatar.BirthId = data.Avatar.BirthId;
    avatar.BirthIndex = data.Avatar.BirthIndex;
    avatar.HeadIcon = data.Avatar.HeadIcon;
    avatar.HeadFrame = data.Avatar.HeadFrame;
    for (int32_t id : data.PropIds) frame.Resolve(avatar.RewardProps).Add(id);
    TransformUtils::SetPosition(frame, entity, data.V3);
    SquadUtils::UpdateFlag(frame, entity, data.Flag, data.Index);
    MakeReady(frame, entity, table, data.BotStrength, data.Link.BotType);
    KdaRecord& kda = frame.Get<KdaRecord>(entity);
    kda.JumpEndId = data.JumpId;
    kda.JumpTotalNum = data.JumpTotal;
    Refill(frame.Get<Damageable>(entity));
    AddGraphs(frame, entity, data.GraphIds);
    return entity;
}

} // namespace

void CheckPlayers(const std::vector<PlayerData>& players) {
    using common::DataError, common::Format;
    if (players.size() > size_t(Frame::MaxPlayers))
        throw DataError(Format("{0} players are more than a match can hold", players.size()));
    for (const PlayerData& player : players) {
        AvatarConfig::GetAvatarData(player.AvatarId);
        if (player.Bot == BotType::GOAP) AILevelConfig::GetAILevelDataById(player.BotStrength);
        if (Max(player.V3.X, player.V3.Z) > WorldSize || Min(player.V3.X, player.V3.Z) < -WorldSize)
            throw DataError(Format("user {0} would start outside the world", player.UserId));
        const std::vector<int32_t> skins = CombatUtils::ParseIntArguments(player.PropSkinIds),
                                   equipment = CombatUtils::ParseIntArguments(player.EquipmentIds);
        if (skins.size() % 2 || equipment.size() % 2)
            throw DataError(Format("user {0} has an incomplete pair of skins or equipment", player.UserId));
        for (size_t i = 0; i < skins.size(); i += 2)
            for (size_t j = 0; j < i; j += 2)
                if (skins[i] == skins[j]) throw DataError(Format("user {0} has two skins for one kind", player.UserId));
        for (int32_t id : CombatUtils::ParseIntArguments(player.GraphIDs))
            if (id != 0) SdGraphConfig::GetSdGraph(id);
    }
}

void UpdatePlayers(Frame& frame, const std::vector<PlayerData>& players) {
    frame.GameInit();
    if (!FrameExtensions::InMatching(frame)) return;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        const int32_t userId = avatar->UserId;
        if (std::any_of(players.begin(), players.end(), [&](const PlayerData& p) { return p.UserId == userId; }))
            continue;
        StateDevSystem::RemoveAllStateDev(frame, entity);
        ResetAdditive(frame, entity);
        frame.Destroy(entity);
    }
    for (const PlayerData& player : players) CreateAvatar(frame, player);
    frame.UpdateTotalTeamNum();
}

EntityHandle CreateAvatar(Frame& frame, const PlayerData& player) {
    if (EntityHandle known = AvatarOf(frame, player.UserId)) {
        SquadFlag* squad = frame.TryGet<SquadFlag>(known);
        if (squad && squad->Flag != player.Flag) {
            squad->Flag = player.Flag;
            SquadUtils::SetIndex(frame, known);
            SquadUtils::UpdateFlag(frame, known, player.Flag, squad->Index);
        }
        return known;
    }

    const AvatarData& table = AvatarConfig::GetAvatarData(player.AvatarId);
    const EntityHandle entity = GenerateAvatarEntity(frame, player.Bot);
    InputLink& link = frame.Get<InputLink>(entity);
    link.UserId = player.UserId;
    link.BotType = player.Bot;
    if (player.Bot != BotType::None) {
        const PlayerSlot* slot = frame.Resolve(frame.Global()->LinkDict).TryGet(player.UserId);
        link.Player = slot ? *slot : PlayerSlot(GetBotPlayer(frame));
        link.IsInit = true;
        frame.Events.BindInput(entity);
    }
    AbilityUtils::ChangeAbility(frame, entity, table.AbilityId, false, false);
    AvatarConfig::CreateAvatarInst(
        frame, entity, table, player.UserId, player.Level, player.SkinId, player.DeathBoxSkinId, player.KillEffectId,
        CombatUtils::ParseIntArguments(player.PropSkinIds), CombatUtils::ParseIntArguments(player.EquipmentIds));
    AddGraphs(frame, entity, CombatUtils::ParseIntArguments(player.GraphIDs));

    frame.Get<SquadFlag>(entity).Flag = player.Flag;
    SquadUtils::SetIndex(frame, entity);
    SquadUtils::UpdateFlag(frame, entity, player.Flag, SquadUtils::Index(frame, entity));
    PooledList<EntityHandle> mates;
    SquadFlagSystem::GetTeams(frame, entity, mates);
    Avatar& avatar = frame.Get<Avatar>(entity);
    avatar.BirthId = ChooseBirthGroup(frame, player.Flag, mates);
    avatar.BirthIndex = ChooseBirthIndex(frame, avatar.BirthId, mates);
    const FixedVector2 place =
        player.V3 == FixedVector3() ? BirthConfig::GetPoint(avatar.BirthId, avatar.BirthIndex) : player.V3.XZ();
    TransformUtils::SetPosition(frame, entity, FromXZ(place, PrototypeConfig::GetModelLimitY()));
    SimpleFrameUtils::InsertPose(frame, entity);
    MakeReady(frame, entity, table, player.BotStrength, player.Bot);
    Refill(frame.Get<Damageable>(entity));
    SimpleFrameUtils::ClearPoses(frame, entity);
    return entity;
}

EntityHandle GenerateAvatarEntity(Frame& frame, BotType bot) {
    const EntityHandle e = frame.Create(
        bot == BotType::Training ? PrototypeConfig::GetAgentPrototype(frame, int32_t(*BirthConfig::GameModel1))
                                 : PrototypeConfig::AvatarPrototype);
    frame.Add<InputLink>(e);
    frame.Set(e, QRandom::Create(frame));
    AddAll<Damageable, Movable, BuffContainer, WeaponContainer, ExtraWeaponContainer, AbilityContainer, CombatFsm,
           Forbidden, Knapsack, Avatar, Obstacle, KdaRecord, SquadFlag, StateDevContainer, AvatarRecover,
           AvatarInteraction, AvatarTacticalProp, AvatarInvisible, AvatarDeath>(frame, e);
    frame.Set(e, CreateContainer{frame.Number(), e});
    AddAll<FilterContainer, AvatarBeTreated, PropNodePicker, ReplenishBlood, ParamContainer, Transfer, Personalize,
           NodeContainer, EnvInfo, PhysicsQuery>(frame, e);
    return e;
}

void InitAI(Frame& frame, EntityHandle entity, const IAIData& data, int32_t level, BotType bot) {
    AIAgent& agent = *frame.Add<AIAgent>(entity);
    agent.EnableMove = true;
    agent.AIInfo.Level = bot == BotType::None ? 10 : level;
    switch (bot) {
    case BotType::GOAP:
        agent.AIType = AvatarAIType::GOAP;
        break;
    case BotType::Training:
        agent.AIType = AvatarAIType::Training;
        return; // controlled by the training harness
    default:
        agent.AIType = AvatarConfig::ForceAIManaged() ? AvatarAIType::Managed : AvatarAIType::Unmanaged;
    }
    AICoreSystem::EnableAIManage(frame, entity, data);
}

void ResetAllAvatars(Frame& frame) {
    std::vector<AvatarResetData> avatars;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        avatars.push_back(Capture(frame, entity));
        StateDevSystem::RemoveAllStateDev(frame, entity);
        frame.Destroy(entity);
    }
    for (const AvatarResetData& data : avatars) ResetAvatarItem(frame, data);
}

bool InView(ThreadFrameView frame, const std::vector<EntityHandle>& team, EntityHandle target) {
    if (!AvatarThreadSystem::IsInvisible(frame, target)) return true;
    const Pose3D* pose = frame->TryGet<Pose3D>(target);
    if (!pose) return false;
    for (EntityHandle member : team) {
        const Avatar* avatar = frame->TryGet<Avatar>(member);
        const Pose3D* memberPose = frame->TryGet<Pose3D>(member);
        if (avatar && memberPose && Distance(memberPose->Position.XZ(), pose->Position.XZ()) < avatar->ViewRadius)
            return true;
    }
    return false;
}

void ChangeCanBeingScout(ThreadFrameView frame, EntityHandle entity, bool canBeingScout) {
    if (Avatar* avatar = frame->TryGet<Avatar>(entity)) avatar->CanBeingScout = canBeingScout;
}

} // namespace sim::AvatarUtils
