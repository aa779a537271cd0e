#include <algorithm>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/net/battle_result_data.h"
#include "common/errors.h"
#include "lockstep/session/sim_game.h"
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

// Whom the camera follows. Like all views it reads the verified frame: what a prediction makes up is never shown.
namespace client {

using lockstep::EntityHandle, lockstep::FixedNum;
using sim::CombatState;
using Entities = std::vector<EntityHandle>;

static bool IsDead(sim::Frame& frame, EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    return fsm && fsm->State == CombatState::Death;
}
static bool IsAlive(sim::Frame& frame, EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death;
}
static bool IsReward() { return sim::BirthConfig::GameModel1 == sim::GameModel::Reward; }

bool CameraFollow::IsSelf(EntityHandle entity, sim::Frame* frame) {
    if (!frame) frame = VorlanTools::GetFrame();
    if (!frame || !frame->Exists(entity)) return false;
    if (!frame->Exists(s_selfEntity)) RoomData::UpdatePlayerData(); // it may be known by now
    return entity == s_selfEntity && frame->Exists(s_selfEntity);
}

bool CameraFollow::IsFollow(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrame();
    return entity == s_entity && frame && frame->Exists(entity);
}

bool CameraFollow::IsFollowSelf() { return s_entity == s_selfEntity && IsFollow(s_entity); }

int CameraFollow::GetEntityInput(bool isSelf) {
    sim::Frame* frame = VorlanTools::GetFrame();
    const auto* link = frame ? frame->TryGet<sim::InputLink>(isSelf ? Self() : Followed()) : nullptr;
    return link ? link->Player.Index() : -1;
}

bool CameraFollow::OpenNewbieTip() {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame) return false;
    const sim::GameStatus status = frame->GameStatus();
    return (status == sim::GameStatus::BanInteracting || status == sim::GameStatus::Gaming) && IsFollowSelf() &&
           GameData::BattleOpenNewbieTip;
}

DuvFov* CameraFollow::PlayerFov() { return s_playerFov.Get(); }
void CameraFollow::SetPlayerFov(DuvFov* fov) { s_playerFov = fov; }

void CameraFollow::UpdateMainEntity(sim::Frame& frame, EntityHandle entity) {
    OnUpdateCamera.Raise(frame);
    UpdatePlayerFov(frame, entity);
}

void CameraFollow::UpdatePlayerFov(sim::Frame&, EntityHandle entity) {
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity)) s_playerFov = view->Owner().Get<DuvFov>();
}

void CameraFollow::OnSelfEntityChange(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame) return;
    s_selfEntity = s_entity = entity;
    s_selfFlag = sim::SquadUtils::Flag(*frame, entity);
    sim::SimpleFrameUtils::InputFrame = 0;
    sim::CommandAttack::SetEntity(entity);
    sim::CommandSwitch::SetEntity(entity);
    sim::CommandTac::SetEntity(entity);
    NeedUpdateCameraPosition = true;
    RangeOffset = glm::vec3(0);
    s_inCorrect = false;
    s_outCorrectTime = 0;
    UpdateMainEntity(*frame, s_entity);
    OnSelfEntity.Raise(entity);
}

void CameraFollow::OnUpdateView(SimGame& game) {
    m_game = &game;
    UpdateView(false, {});
}

void CameraFollow::UpdateView(bool findNext, EntityHandle killer) {
    auto* frame = m_game ? static_cast<sim::Frame*>(m_game->VerifiedFrame()) : nullptr;
    if (!frame || frame->Global()->GameInitTick == 0) return;
    RoomData::UpdatePlayerData();
    RoomData::UpdatePlayerPoints();
    if (!frame->Exists(s_selfEntity)) return;
    s_previousEntity = s_entity;

    if (s_inWatching && !IsDead(*frame, s_selfEntity) && frame->GameStatus() != sim::GameStatus::End) {
        const auto* link = frame->TryGet<sim::InputLink>(s_selfEntity);
        s_inWatching = IsReward() && link && !link->IsLeave; // there the reborn go on watching
    }
    ChooseFollowed(*frame, findNext, killer);
    if (!frame->Exists(s_entity)) return;
    const RoomData* data = RoomData::GetData(s_entity);
    if (!data) throw common::KeyNotFoundError("CameraFollow_________data is null");
    m_game->SetPredictionArea(data->Point, 15);

    UpdateOffset(*frame);
    if (s_previousEntity != s_entity) {
        CarryRangeOffset();
        UpdateMainEntity(*frame, s_entity);
    }
    s_flag = sim::SquadUtils::Flag(*frame, s_entity);
    UpdateTarget(*frame);
    Sight::UpdateVisibility(*frame);
}

void CameraFollow::ChooseFollowed(sim::Frame& frame, bool findNext, EntityHandle killer) {
    const auto* own = frame.TryGet<sim::CombatFsm>(s_selfEntity);
    if (!s_inWatching && own && !(own->State == CombatState::Death && own->IsDeath)) {
        s_entity = s_selfEntity;
        return;
    }
    m_findWatcher = false;
    if (frame.Has<sim::Avatar>(killer) && IsAlive(frame, killer) && BattleResultData::TeamRank != 0) {
        s_entity = killer;
        WatchedList.push_back(killer);
    }
    m_findWatcher = (findNext && IsDead(frame, s_entity)) || s_entity == s_selfEntity;
    if (frame.Exists(s_entity) && !m_findWatcher) return;
    if (EntityHandle next = GetNextFollowEntity()) s_entity = next;
}

void CameraFollow::UpdateCanWatch() {
    auto* frame = m_game ? static_cast<sim::Frame*>(m_game->VerifiedFrame()) : nullptr;
    if (!frame) return;
    if (const RoomData* data = RoomData::GetData(s_entity)) s_watchFrom = data->Point.XZ();
    CanWatchList.clear();
    Entities team;
    sim::SquadFlagSystem::GetTeams(*frame, s_selfFlag, team);
    for (EntityHandle entity : team) {
        const auto* squad = frame->TryGet<sim::SquadFlag>(entity);
        if (squad && squad->Flag == s_selfFlag && IsAlive(*frame, entity) && entity != s_selfEntity)
            CanWatchAdd(*frame, entity);
    }
    if (!team.empty() || !IsWatchOther) return;
    for (auto [entity, avatar] : frame->All<sim::Avatar>())
        if (sim::SquadUtils::Flag(*frame, entity) != s_selfFlag && IsAlive(*frame, entity) && entity != s_selfEntity)
            CanWatchAdd(*frame, entity);
}

void CameraFollow::CanWatchAdd(sim::Frame& frame, EntityHandle entity) {
    auto keyOf = [](const RoomData& data) {
        const glm::vec2 way = ToScene(data.Point.XZ() - s_watchFrom);
        return glm::dot(way, way);
    };
    const RoomData* data = frame.Exists(entity) ? RoomData::GetData(entity) : nullptr;
    if (!data) return;
    auto place = std::find_if(CanWatchList.begin(), CanWatchList.end(), [&](EntityHandle each) {
        const RoomData* other = RoomData::GetData(each);
        return other && keyOf(*other) >= keyOf(*data);
    });
    CanWatchList.insert(place, entity);
}

// The nearest who wasn't watched yet; when all were, it begins anew.
EntityHandle CameraFollow::GetNextFollowEntity() {
    for (int round = 0; round < 2; ++round) {
        UpdateCanWatch();
        if (CanWatchList.empty()) return {};
        for (EntityHandle entity : CanWatchList)
            if (std::find(WatchedList.begin(), WatchedList.end(), entity) == WatchedList.end())
                return WatchedList.emplace_back(entity);
        if (CanWatchList.size() == 1) return CanWatchList[0];
        WatchedList = {WatchedList.back()};
    }
    return {};
}

void CameraFollow::FindNextFollow(EntityHandle killer) {
    s_delayFindNext = 0;
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!Instance || !frame || !frame->Exists(s_selfEntity)) return;
    s_inWatching = true;
    Instance->UpdateCanWatch();
    if (!frame->Exists(killer)) {
        if (CanWatchList.empty()) return;
        if (CanWatchList.size() == 1 && CanWatchList[0] == s_entity) return;
    }
    s_entity = {};
    Instance->UpdateView(true, killer);
}

bool CameraFollow::HasNext(bool watchesOthers) {
    if (!Instance || !VorlanTools::GetFrame()) return false; // the battle has ended
    const bool before = std::exchange(IsWatchOther, IsWatchOther || watchesOthers);
    Instance->UpdateCanWatch();
    IsWatchOther = before;
    return std::ranges::any_of(CanWatchList, [](EntityHandle each) { return each != s_entity; });
}

void CameraFollow::OnKill(EntityHandle victim) {
    if (victim == s_entity && victim != s_selfEntity && !IsReward()) s_delayFindNext = delayFindNextTime;
}

void CameraFollow::OnGameEnd(SimGame& game) {
    if (!IsReward()) return;
    auto& frame = static_cast<sim::Frame&>(*game.VerifiedFrame());
    for (auto [entity, record] : frame.All<sim::KdaRecord>()) {
        if (record->CurrData.Rank != 1) continue;
        s_entity = entity;
        s_inWatching = true;
        return;
    }
}

bool CameraFollow::CheckInSelfScoutRange(sim::Frame& frame, EntityHandle entity) {
    if (Sight::AutoScout()) return true;
    const RoomData *data = RoomData::GetData(entity), *own = RoomData::GetData(s_entity);
    const auto* avatar = frame.TryGet<sim::Avatar>(s_entity);
    if (!data || !own || !avatar || data->IsHidden() || data->IsDisguise) return false;
    const FixedNum distance = Distance(own->Point.XZ(), data->Point.XZ());
    return data->InScoutRange ? distance < avatar->SeparationDistance || !data->CanBeingScout
                              : distance < avatar->ScoutDistance && data->CanBeingScout;
}

} // namespace client
