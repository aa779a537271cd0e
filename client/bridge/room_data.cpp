#include "client/bridge/room_data.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "engine/render/camera.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/globals.h"
#include "sim/model/input_link.h"
#include "sim/model/npc.h"
#include "sim/model/squad_flag.h"

// Everything is read from the verified frame, which the views show: a prediction lets others run on whatever they do.
namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2, lockstep::Pose3D;
using sim::CombatState;
using Entities = std::vector<EntityHandle>;

static constexpr float HeadHeight = 1.7f;

RoomData* RoomData::GetData(EntityHandle entity) {
    if (!entity) return nullptr;
    const auto* found = PlayerDict.TryGet(entity);
    return found ? found->get() : UpdateEntityData(entity);
}

RoomData* RoomData::GetData(int userId) {
    if (userId < 0) userId = GameData::UserId();
    for (auto [entity, data] : PlayerDict)
        if (data->UserId == userId) return data.get();
    return nullptr;
}

static void TakeNames(RoomData& data, sim::Frame& frame) {
    data.NickName = data.Name = BattleMatchData::GetName(data.UserId);
    const sim::AIAgent* agent = frame.TryGet<sim::AIAgent>(data.Entity);
    if (RoomData::MarksRobots && agent && agent->AIType == sim::AvatarAIType::GOAP)
        data.Name = common::Format("[R{0}]{1}", agent->AIInfo.Level, data.NickName);
}

RoomData* RoomData::UpdateEntityData(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame || !frame->Exists(entity) || frame->Has<sim::Npc>(entity)) return nullptr;
    const auto* avatar = frame->TryGet<sim::Avatar>(entity);
    const auto* fsm = frame->TryGet<sim::CombatFsm>(entity);
    if (!avatar || !fsm) return nullptr;

    std::unique_ptr<RoomData>& record = PlayerDict.GetOrAdd(entity);
    if (!record) {
        record = std::make_unique<RoomData>();
        record->Entity = entity;
        record->UserId = avatar->UserId;
        record->AvatarId = avatar->AvatarId;
        record->Index = sim::SquadUtils::Index(*frame, entity);
    }
    RoomData& data = *record;
    if (data.NickName.empty()) TakeNames(data, *frame);
    if (avatar->UserId == GameData::UserId()) SelfNickName = data.Name;
    data.Flag = sim::SquadUtils::Flag(*frame, entity);
    data.State = fsm->State;
    if (const Pose3D* pose = frame->TryGet<Pose3D>(entity)) data.Point = pose->Position;

    const engine::Camera* camera = WorldCamera.Get();
    const glm::vec3 seen =
        camera ? camera->WorldToViewport(ToScene(data.Point) + glm::vec3(0, HeadHeight, 0)) : glm::vec3(0, 0, -1);
    data.InCamera = CheckInMainCamera2(seen, -0.1f, -0.1f);
    data.InCamera2 = CheckInMainCamera2(seen, 0.02f, 0.02f);
    data.InCamera3 = CheckInMainCamera2(seen, 0.05f, 0.03f);

    data.CanBeingScout = avatar->CanBeingScout;
    data.ViewRadius = data.State == CombatState::Death ? FixedNum(0) : avatar->ViewRadius;
    data.ViewBlockRadius = avatar->ViewBlockRadius;
    const std::string* disguise = sim::KnapsackUtils::IsDisguise(*frame, entity);
    data.IsDisguise = disguise;
    if (disguise)
        data.PersonalizeModelName = *disguise;
    else
        data.PersonalizeModelName.clear();

    if (entity == CameraFollow::Followed()) {
        data.InBlindSpot = false;
        MainData = &data;
    } else {
        const DuvFov* fov = CameraFollow::PlayerFov();
        data.InBlindSpot = !AutoScout && fov && !CameraFollow::IsFlag(data.Flag, false) && fov->InBlindSpot(entity);
    }
    SetSelf(*frame, entity);
    return &data;
}

bool RoomData::IsSeen() const {
    const bool isFooled = IsDisguise && State != CombatState::Ghost && !CameraFollow::IsFlag(Flag, false);
    return InCamera && InvisibleType != client::InvisibleType::Absolutely && !(InBlindSpot && !ViewBlockBeFound) &&
           !isFooled;
}

void RoomData::UpdatePlayerData() {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame) return;
    BeFoundList.clear();
    Entities gone;
    for (auto [entity, data] : PlayerDict)
        if (!frame->Exists(entity)) gone.push_back(entity);
    for (EntityHandle entity : gone) {
        if (MainData && MainData->Entity == entity) MainData = nullptr;
        PlayerDict.Remove(entity);
    }
    // The followed one first: the others are compared with it.
    const EntityHandle followed = CameraFollow::Followed();
    UpdateEntityData(followed);
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) {
        if (entity != followed) UpdateEntityData(entity);
        const auto* extra = frame->TryGet<sim::ExtraAvatar>(entity);
        if (extra && extra->BeFound) BeFoundList.push_back(entity);
    }
}

void RoomData::UpdatePlayerPoints() {
    Teams.clear();
    Enemies.clear();
    sim::Frame* frame = VorlanTools::GetFrame();
    const Pose3D* center = frame ? frame->TryGet<Pose3D>(CameraFollow::Followed()) : nullptr;
    if (!center) return;
    const glm::vec2 origin = ToScene(center->Position.XZ());
    auto keyOf = [origin](FixedVector2 point) {
        const glm::vec2 way = ToScene(point) - origin;
        return glm::dot(way, way);
    };
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) {
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        if (!pose) continue;
        const auto* squad = frame->TryGet<sim::SquadFlag>(entity);
        std::vector<PlayerPointData>& list = squad && CameraFollow::IsFlag(squad->Flag, false) ? Teams : Enemies;
        const RoomData* data = GetData(entity);
        const PlayerPointData point{entity, pose->Position.XZ(), data && data->InCamera};
        const float key = keyOf(point.Point);
        auto place = std::find_if(list.begin(), list.end(),
                                  [&](const PlayerPointData& each) { return keyOf(each.Point) >= key; });
        list.insert(place, point);
    }
}

void RoomData::UpdatePlayerGrassLand(sim::Frame&, const Entities& teams) {
    PlayerGList.clear();
    for (EntityHandle entity : teams) {
        const RoomData* data = GetData(entity);
        if (!data || !data->InCamera) continue;
        if (data->State == CombatState::Death && entity != CameraFollow::Followed()) continue;
        PlayerGList.push_back({ToScene(data->Point), ToFloat(data->ViewRadius)});
    }
}

// What the client's tables say of heroes and names, unless somebody has said otherwise.
static void AskTables() {
    RoomData::MarksRobots = GameAssetConfig::apiData().markingRobot;
    if (!RoomData::GetShotRange)
        RoomData::GetShotRange = [](int avatarId) { return FromFloat(AvatarAssetConfig::GetData(avatarId).shotRange); };
}

void RoomData::InitSelf(std::function<void(EntityHandle)> callback) {
    AskTables();
    s_onSelfEntityChange = std::move(callback);
}

void RoomData::SetSelf(sim::Frame& frame, EntityHandle entity) {
    if (entity == s_selfEntity && frame.Exists(entity)) return;
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!avatar || avatar->UserId != GameData::UserId()) return;
    const auto* link = frame.TryGet<sim::InputLink>(entity);
    s_hasSelf = link && link->IsInit;
    if (!s_hasSelf) return;
    s_selfEntity = entity;
    if (s_onSelfEntityChange) s_onSelfEntityChange(entity);
}

bool RoomData::IsSelfDead() {
    const RoomData* data = GetData(CameraFollow::Self());
    return data && data->State == sim::CombatState::Death;
}
bool RoomData::SelfIsInit() {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame || frame->GameStatus() == sim::GameStatus::UnInit) return false;
    if (s_hasSelf) return true;
    return frame->Global() && frame->Resolve(frame->Global()->LinkDict).TryGet(GameData::UserId());
}

bool RoomData::CheckInMainCamera(glm::vec3 point, float disX, float disY) {
    const engine::Camera* camera = WorldCamera.Get();
    return camera && CheckInMainCamera2(camera->WorldToViewport(point), disX, disY);
}

bool RoomData::CheckInMainCamera2(glm::vec3 v, float disX, float disY) {
    return disX < v.x && v.x < 1 - disX && disY < v.y && v.y < 1 - disY && v.z >= 0;
}

// Somebody once found stays so until he is farther away.
bool RoomData::CheckInScoutRange(sim::Frame& frame, EntityHandle entity, const Entities& teams) {
    if (AutoScout) return true;
    const RoomData* data = GetData(entity);
    if (!data || data->InvisibleType == InvisibleType::Absolutely || data->IsDisguise) return false;
    if (data->InBlindSpot && !data->ViewBlockBeFound) return false;
    for (EntityHandle member : teams) {
        const RoomData* own = GetData(member);
        const auto* avatar = frame.TryGet<sim::Avatar>(member);
        if (!own || !avatar) continue;
        const FixedNum distance =
            own->State == CombatState::Death ? FixedNum::Max() : Distance(own->Point.XZ(), data->Point.XZ());
        if (data->InScoutRange ? distance < avatar->SeparationDistance || !data->CanBeingScout
                               : distance < avatar->ScoutDistance && data->CanBeingScout)
            return true;
    }
    return false;
}

InvisibleType RoomData::UpdateTeamInvisibleType(sim::Frame& frame, EntityHandle entity, bool hasFsm) {
    const auto* fsm = hasFsm ? frame.TryGet<sim::CombatFsm>(entity) : nullptr;
    if (fsm && fsm->State == CombatState::Death) return InvisibleType::None;
    return sim::AvatarThreadSystem::CheckInvisible(frame, entity) ? InvisibleType::TeamVisible : InvisibleType::None;
}

InvisibleType RoomData::UpdateOtherInvisibleType(sim::Frame& frame, const Entities& teams, EntityHandle entity,
                                                 bool hasData) {
    if (AutoScout) return InvisibleType::None;
    lockstep::FixedVector3 point;
    if (hasData) {
        const RoomData* data = GetData(entity);
        if (!data || data->State == CombatState::Death) return InvisibleType::None;
        point = data->Point;
    } else if (const Pose3D* pose = frame.TryGet<Pose3D>(entity)) {
        point = pose->Position;
    }
    const auto* hidden = frame.TryGet<sim::AvatarInvisible>(entity);
    if (!hidden || !sim::AvatarThreadSystem::CheckInvisible(frame, entity)) return InvisibleType::None;
    for (EntityHandle member : teams) {
        const RoomData* own = GetData(member);
        const auto* avatar = frame.TryGet<sim::Avatar>(member);
        if (!own || !avatar) continue;
        const FixedNum distance = Distance(own->Point, point);
        if (distance <= hidden->DetectDistance && distance <= avatar->ViewRadius) return InvisibleType::RangeVisible;
    }
    return InvisibleType::Absolutely;
}

// The steps of UpdateVisibility.
namespace {

struct Sight {
    sim::Frame& Frame;
    const sim::Avatar& Followed;
    const RoomData& Main;
    Entities &Teams, &Others;

    void FindWhoIsFound() {
        for (EntityHandle entity : Others)
            if (RoomData* data = RoomData::GetData(entity))
                data->InvisibleType = RoomData::UpdateOtherInvisibleType(Frame, Teams, entity, true);
        for (EntityHandle member : Teams) {
            RoomData* own = RoomData::GetData(member);
            if (!own) continue;
            own->InvisibleType = RoomData::UpdateTeamInvisibleType(Frame, member, true);
            own->BeFound = own->ViewBlockBeFound = false;
            for (EntityHandle entity : Others) {
                const RoomData* other = RoomData::GetData(entity);
                const auto* avatar = Frame.TryGet<sim::Avatar>(entity);
                if (!other || !avatar || other->State == CombatState::Death) continue;
                const FixedNum distance = Distance(own->Point, other->Point);
                if (own->InvisibleType == InvisibleType::TeamVisible && distance < avatar->ViewRadius)
                    own->BeFound = true;
                if (own == &Main && other->InBlindSpot && distance < other->ViewBlockRadius)
                    own->ViewBlockBeFound = true;
            }
        }
        for (EntityHandle entity : Others)
            if (RoomData* data = RoomData::GetData(entity))
                data->ViewBlockBeFound = data->State != CombatState::Death && data->InBlindSpot &&
                                         Distance(Main.Point.XZ(), data->Point.XZ()) < Main.ViewBlockRadius;
    }

    void Scout(RoomData& data) {
        const bool isIn = RoomData::CheckInScoutRange(Frame, data.Entity, Teams);
        if (data.InScoutRange || isIn) data.IsFirstScout = !data.InScoutRange;
        data.InScoutRange = isIn;
    }

    // Lit every second time as long as it lasts: the display's sign keeps its own pace.
    void HearShots(RoomData& data) {
        const bool isSeen = data.InCamera || data.InvisibleType == InvisibleType::Absolutely ||
                            (data.InBlindSpot && !data.ViewBlockBeFound);
        data.InShotRange = !data.InShotRange && !isSeen && RoomData::GetShotRange &&
                           RoomData::GetShotRange(Followed.AvatarId) >= Distance(Main.Point.XZ(), data.Point.XZ());
    }

    void ScoutAlone(RoomData& data) {
        if (data.InCamera) {
            if (data.InSelfScoutRange) data.IsSelfFirstScout = false;
            data.InSelfScoutRange = false;
        } else {
            const bool isIn = CameraFollow::CheckInSelfScoutRange(Frame, data.Entity);
            if (data.InSelfScoutRange || isIn) data.IsSelfFirstScout = !data.InSelfScoutRange;
            data.InSelfScoutRange = isIn;
        }
        RoomData::InSelfScoutRangeCount += data.InCamera || data.InSelfScoutRange;
    }
};

} // namespace

void RoomData::UpdateVisibility(sim::Frame& frame) {
    Entities &teams = CameraFollow::TeamList, &others = CameraFollow::OtherList;
    const EntityHandle followed = CameraFollow::Followed();
    const auto* avatar = frame.TryGet<sim::Avatar>(followed);
    OnTeamMoved.Raise(frame, teams);
    if (!avatar || !MainData) return;

    const auto* squad = frame.TryGet<sim::SquadFlag>(followed);
    teams.clear();
    others.clear();
    for (auto [entity, data] : PlayerDict)
        if (frame.Has<sim::Avatar>(entity))
            (squad && sim::SquadUtils::AreAllies(data->Flag, squad->Flag) ? teams : others).push_back(entity);

    Sight sight{frame, *avatar, *MainData, teams, others};
    sight.FindWhoIsFound();
    InSelfScoutRangeCount = 0;
    for (EntityHandle entity : others) {
        RoomData& data = *GetData(entity);
        sight.Scout(data);
        sight.HearShots(data);
        sight.ScoutAlone(data);
    }
    UpdatePlayerGrassLand(frame, teams);
    OnTeamSeen.Raise(frame, teams);
}

} // namespace client
