#include "client/bridge/followed_entity.h"

#include <algorithm>
#include <utility>

#include "client/bridge/duv_fov.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/net/battle_result_data.h"
#include "sim/commands/attack.h"
#include "sim/commands/switch.h"
#include "sim/commands/tac.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using lockstep::EntityHandle, lockstep::FixedNum;
using sim::CombatState;

static bool IsDead(sim::Frame& frame, EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    return fsm && fsm->State == CombatState::Death;
}
static bool IsAlive(sim::Frame& frame, EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death;
}
static bool IsReward() { return sim::BirthConfig::GameModel1 == sim::GameModel::Reward; }

bool FollowedEntity::IsSelf(EntityHandle entity, sim::Frame* frame) {
    if (!frame) frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(entity)) return false;
    if (!frame->Exists(s_selfEntity)) RoomData::UpdatePlayerData(); // sets s_selfEntity once the character exists
    return entity == s_selfEntity && frame->Exists(s_selfEntity);
}

bool FollowedEntity::IsFollow(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return entity == s_entity && frame && frame->Exists(entity);
}

bool FollowedEntity::IsFollowSelf() { return s_entity == s_selfEntity && IsFollow(s_entity); }

int FollowedEntity::GetEntityInput(bool isSelf) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* link = frame ? frame->TryGet<sim::InputLink>(isSelf ? Self() : Followed()) : nullptr;
    return link ? link->Player.Index() : -1;
}

bool FollowedEntity::OpenNewbieTip() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return false;
    const sim::GameStatus status = frame->GameStatus();
    return (status == sim::GameStatus::BanInteracting || status == sim::GameStatus::Gaming) && IsFollowSelf() &&
           GameData::BattleOpenNewbieTip;
}

DuvFov* FollowedEntity::PlayerFov() { return s_playerFov.Get(); }
void FollowedEntity::SetPlayerFov(DuvFov* fov) { s_playerFov = fov; }

void FollowedEntity::UpdateMainEntity(sim::Frame& frame, EntityHandle entity) {
    OnUpdateCamera.Raise(frame);
    UpdatePlayerFov(frame, entity);
}

void FollowedEntity::UpdatePlayerFov(sim::Frame&, EntityHandle entity) {
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity)) s_playerFov = view->Owner().Get<DuvFov>();
}

bool FollowedEntity::IsFlag(int flag, bool isSelf) {
    return sim::SquadUtils::AreAllies(flag, isSelf ? s_selfFlag : s_flag);
}
void FollowedEntity::UpdateFlag(sim::Frame& frame) { s_flag = sim::SquadUtils::Flag(frame, s_entity); }

void FollowedEntity::BecomeSelf(sim::Frame& frame, EntityHandle entity) {
    s_selfEntity = s_entity = entity;
    s_selfFlag = sim::SquadUtils::Flag(frame, entity);
    sim::SimpleFrameUtils::InputFrame = 0;
    sim::ResetCachedCommands(); // from the previous battle
    sim::CommandAttack::SetEntity(entity);
    sim::CommandSwitch::SetEntity(entity);
    sim::CommandTac::SetEntity(entity);
}

void FollowedEntity::ChooseFollowed(sim::Frame& frame, bool findNext, EntityHandle killer) {
    if (IsReward() && frame.GameStatus() == sim::GameStatus::End) return WatchWinner(frame);
    if (s_inWatching && !IsDead(frame, s_selfEntity) && frame.GameStatus() != sim::GameStatus::End) {
        const auto* link = frame.TryGet<sim::InputLink>(s_selfEntity);
        s_inWatching = IsReward() && link && !link->IsLeave; // in this mode, players go on watching after a respawn
    }
    const auto* own = frame.TryGet<sim::CombatFsm>(s_selfEntity);
    if (!s_inWatching && own && !(own->State == CombatState::Death && own->IsDeath)) {
        s_entity = s_selfEntity;
        return;
    }
    if (frame.Has<sim::Avatar>(killer) && IsAlive(frame, killer) && BattleResultData::TeamRank != 0) {
        s_entity = killer;
        WatchedList.push_back(killer);
    }
    const bool findsNext = (findNext && IsDead(frame, s_entity)) || s_entity == s_selfEntity;
    if (frame.Exists(s_entity) && !findsNext) return;
    if (EntityHandle next = GetNextFollowEntity(frame)) s_entity = next;
}

void FollowedEntity::UpdateCanWatch(sim::Frame& frame) {
    if (const RoomData* data = RoomData::GetData(s_entity)) s_watchFrom = data->Point.XZ();
    CanWatchList.clear();
    Entities team;
    sim::SquadFlagSystem::GetTeams(frame, s_selfFlag, team);
    for (EntityHandle entity : team) {
        const auto* squad = frame.TryGet<sim::SquadFlag>(entity);
        if (squad && squad->Flag == s_selfFlag && IsAlive(frame, entity) && entity != s_selfEntity)
            CanWatchAdd(frame, entity);
    }
    if (!team.empty() || !IsWatchOther) return;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (sim::SquadUtils::Flag(frame, entity) != s_selfFlag && IsAlive(frame, entity) && entity != s_selfEntity)
            CanWatchAdd(frame, entity);
}

void FollowedEntity::CanWatchAdd(sim::Frame& frame, EntityHandle entity) {
    auto keyOf = [](const RoomData& data) {
        const glm::vec2 offset = ToScene(data.Point.XZ() - s_watchFrom);
        return glm::dot(offset, offset);
    };
    const RoomData* data = frame.Exists(entity) ? RoomData::GetData(entity) : nullptr;
    if (!data) return;
    auto place = std::find_if(CanWatchList.begin(), CanWatchList.end(), [&](EntityHandle each) {
        const RoomData* other = RoomData::GetData(each);
        return other && keyOf(*other) >= keyOf(*data);
    });
    CanWatchList.insert(place, entity);
}

// The nearest character that wasn't watched yet. Once all were, it starts again.
EntityHandle FollowedEntity::GetNextFollowEntity(sim::Frame& frame) {
    for (int round = 0; round < 2; ++round) {
        UpdateCanWatch(frame);
        if (CanWatchList.empty()) return {};
        for (EntityHandle entity : CanWatchList)
            if (std::find(WatchedList.begin(), WatchedList.end(), entity) == WatchedList.end())
                return WatchedList.emplace_back(entity);
        if (CanWatchList.size() == 1) return CanWatchList[0];
        WatchedList = {WatchedList.back()};
    }
    return {};
}

bool FollowedEntity::StartWatching(sim::Frame& frame, EntityHandle killer) {
    s_inWatching = true;
    UpdateCanWatch(frame);
    if (!frame.Exists(killer)) {
        if (CanWatchList.empty()) return false;
        if (CanWatchList.size() == 1 && CanWatchList[0] == s_entity) return false;
    }
    s_entity = {};
    return true;
}

void FollowedEntity::WatchWinner(sim::Frame& frame) {
    for (auto [entity, record] : frame.All<sim::KdaRecord>()) {
        if (record->CurrData.Rank != 1) continue;
        s_entity = entity;
        s_inWatching = true;
        return;
    }
}

bool FollowedEntity::CheckInSelfScoutRange(sim::Frame& frame, EntityHandle entity) {
    if (Sight::AutoScout()) return true;
    const RoomData *data = RoomData::GetData(entity), *own = RoomData::GetData(s_entity);
    const auto* avatar = frame.TryGet<sim::Avatar>(s_entity);
    if (!data || !own || !avatar || data->IsHidden() || data->IsDisguise) return false;
    return Sight::IsNoticed(*data, *avatar, Distance(own->Point.XZ(), data->Point.XZ()));
}

} // namespace client
