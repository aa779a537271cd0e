#include "client/bridge/room_data.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/numbers.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/tables/game_asset_config.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/globals.h"
#include "sim/model/input_link.h"
#include "sim/model/npc.h"
#include "sim/model/squad_flag.h"

// Reads the verified frame only, as views show it: a prediction doesn't know what other players do.
namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2, lockstep::Pose3D;
using sim::CombatState;
using Entities = std::vector<EntityHandle>;

static constexpr float HeadHeight = 1.7f;

static auto& s_players = common::PerBattle<RoomData::Players>();
static auto& s_followed = common::PerBattle<RoomData*>();
static auto& s_teams = common::PerBattle<std::vector<PlayerPointData>>();
static auto& s_enemies = common::PerBattle<std::vector<PlayerPointData>>();
static auto& s_found = common::PerBattle<Entities>();
static auto& s_self = common::PerBattle<EntityHandle>();
// Set by the camera, which may outlive a battle.
static auto& s_onSelfChange = common::PerGame<std::function<void(EntityHandle)>>();
static auto& s_hasSelf = common::PerBattle<bool>();

RoomData* RoomData::MainData() { return s_followed; }
const RoomData::Players& RoomData::PlayerDict() { return s_players; }
const std::vector<PlayerPointData>& RoomData::Teams() { return s_teams; }
const std::vector<PlayerPointData>& RoomData::Enemies() { return s_enemies; }
const Entities& RoomData::BeFoundList() { return s_found; }

RoomData* RoomData::GetData(EntityHandle entity) {
    if (!entity) return nullptr;
    const auto* found = s_players.TryGet(entity);
    return found ? found->get() : UpdateEntityData(entity);
}

RoomData* RoomData::GetData(int userId) {
    if (userId < 0) userId = GameData::UserId();
    for (auto [entity, data] : s_players)
        if (data->UserId == userId) return data.get();
    return nullptr;
}

static void TakeNames(RoomData& data, sim::Frame& frame) {
    data.NickName = data.Name = BattleMatchData::GetName(data.UserId);
    const sim::AIAgent* agent = frame.TryGet<sim::AIAgent>(data.Entity);
    if (GameAssetConfig::apiData().markingRobot && agent && agent->AIType == sim::AvatarAIType::GOAP)
        data.Name = common::Format("[R{0}]{1}", agent->AIInfo.Level, data.NickName);
}

static void SetSelf(sim::Frame& frame, EntityHandle entity) {
    if (entity == s_self && frame.Exists(entity)) return;
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!avatar || avatar->UserId != GameData::UserId()) return;
    const auto* link = frame.TryGet<sim::InputLink>(entity);
    s_hasSelf = link && link->IsInit;
    if (!s_hasSelf) return;
    s_self = entity;
    if (s_onSelfChange) s_onSelfChange(entity);
}

RoomData* RoomData::UpdateEntityData(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(entity) || frame->Has<sim::Npc>(entity)) return nullptr;
    const auto* avatar = frame->TryGet<sim::Avatar>(entity);
    const auto* fsm = frame->TryGet<sim::CombatFsm>(entity);
    if (!avatar || !fsm) return nullptr;

    std::unique_ptr<RoomData>& record = s_players.GetOrAdd(entity);
    if (!record) {
        record = std::make_unique<RoomData>();
        record->Entity = entity;
        record->UserId = avatar->UserId;
        record->AvatarId = avatar->AvatarId;
        record->Index = sim::SquadUtils::Index(*frame, entity);
    }
    RoomData& data = *record;
    if (data.NickName.empty()) TakeNames(data, *frame);
    data.Flag = sim::SquadUtils::Flag(*frame, entity);
    data.State = fsm->State;
    if (const Pose3D* pose = frame->TryGet<Pose3D>(entity)) data.Point = pose->Position;

    const engine::Camera* camera = WorldCamera.Get();
    const glm::vec3 seen =
        camera ? camera->WorldToViewport(ToScene(data.Point) + glm::vec3(0, HeadHeight, 0)) : glm::vec3(0, 0, -1);
    data.InCamera = CheckInMainCamera2(seen, -0.1f, -0.1f);
    data.InCamera2 = CheckInMainCamera2(seen, 0.02f, 0.02f);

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
        s_followed = &data;
    } else {
        const DuvFov* fov = CameraFollow::PlayerFov();
        data.InBlindSpot =
            !Sight::AutoScout() && fov && !CameraFollow::IsFlag(data.Flag, false) && fov->InBlindSpot(entity);
    }
    SetSelf(*frame, entity);
    return &data;
}

bool RoomData::IsSeen() const {
    const bool isFooled = IsDisguise && State != CombatState::Ghost && !CameraFollow::IsFlag(Flag, false);
    return InCamera && !IsHidden() && !isFooled;
}

void RoomData::UpdatePlayerData() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    s_found.clear();
    Entities gone;
    for (auto [entity, data] : s_players)
        if (!frame->Exists(entity)) gone.push_back(entity);
    for (EntityHandle entity : gone) {
        if (s_followed && s_followed->Entity == entity) s_followed = nullptr;
        s_players.Remove(entity);
    }
    // The followed entity first: the others are compared with it.
    const EntityHandle followed = CameraFollow::Followed();
    UpdateEntityData(followed);
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) {
        if (entity != followed) UpdateEntityData(entity);
        const auto* extra = frame->TryGet<sim::ExtraAvatar>(entity);
        if (extra && extra->BeFound) s_found.push_back(entity);
    }
}

void RoomData::UpdatePlayerPoints() {
    s_teams.clear();
    s_enemies.clear();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const Pose3D* center = frame ? frame->TryGet<Pose3D>(CameraFollow::Followed()) : nullptr;
    if (!center) return;
    const glm::vec2 origin = ToScene(center->Position.XZ());
    auto keyOf = [origin](FixedVector2 point) {
        const glm::vec2 offset = ToScene(point) - origin;
        return glm::dot(offset, offset);
    };
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) {
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        if (!pose) continue;
        const auto* squad = frame->TryGet<sim::SquadFlag>(entity);
        std::vector<PlayerPointData>& list = squad && CameraFollow::IsFlag(squad->Flag, false) ? s_teams : s_enemies;
        const RoomData* data = GetData(entity);
        const PlayerPointData point{entity, pose->Position.XZ(), data && data->InCamera};
        const float key = keyOf(point.Point);
        auto place = std::find_if(list.begin(), list.end(),
                                  [&](const PlayerPointData& each) { return keyOf(each.Point) >= key; });
        list.insert(place, point);
    }
}

void RoomData::InitSelf(std::function<void(EntityHandle)> callback) { s_onSelfChange = std::move(callback); }

bool RoomData::IsSelfDead() {
    const RoomData* data = GetData(CameraFollow::Self());
    return data && data->State == sim::CombatState::Death;
}
bool RoomData::SelfIsInit() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() == sim::GameStatus::UnInit) return false;
    if (s_hasSelf) return true;
    return frame->Global() && frame->Resolve(frame->Global()->LinkDict).TryGet(GameData::UserId());
}

} // namespace client
