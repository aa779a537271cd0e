#include <algorithm>
#include <limits>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "engine/scene/maths.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/weapon_shots.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/npc.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using namespace lockstep;
using sim::CombatState, sim::NpcState, sim::WeaponData, sim::SquadUtils::AreAllies;

namespace {

// What the shots of an entity's weapon have in common.
struct Shots {
    const sim::WeaponInst& Weapon;
    const WeaponData* Data = nullptr; // null: it has no weapon
    FixedVector3 Start;
    int Flag = 0;
    bool IsPenetrating = false;

    Shots(sim::Frame& frame, EntityHandle shooter) : Weapon(sim::WeaponUtils::Weapon(frame, shooter)) {
        const auto* avatar = frame.TryGet<sim::Avatar>(shooter);
        const Pose3D* pose = frame.TryGet<Pose3D>(shooter);
        if (!avatar || !pose || Weapon.IsNull()) return;
        Data = &sim::WeaponConfig::GetData(Weapon.WeaponId);
        Start = pose->TransformPoint(sim::AvatarConfig::GetLaunchPoint(avatar->AvatarId, Weapon.WeaponId) +
                                     Data->LaunchPoint);
        Flag = sim::SquadUtils::Flag(frame, shooter);
        IsPenetrating = Data->IsPenetrateWall || sim::ParamUtils::GetWallPenetrateBullet(frame, shooter) > 0;
        if (!IsPenetrating) Start = sim::WeaponShots::GetStart(frame, pose->Position, Start);
    }

    FixedNum LengthAlong(sim::Frame& frame, FixedVector2 direction, FixedNum range) const {
        return IsPenetrating
                   ? range
                   : sim::WeaponShots::GetRange(frame, Flag, Start, range, direction.Normalized(), Weapon.BulletWidth);
    }
};

bool IsAlive(sim::Frame& frame, EntityHandle entity) {
    if (frame.Has<sim::Avatar>(entity)) {
        const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
        return fsm && fsm->State != CombatState::Death;
    }
    return frame.Has<sim::Npc>(entity) &&
           sim::NpcThreadUpdateSystem::GetNpcState(frame, entity, false) != NpcState::Remove;
}

float SquareDistance(sim::Frame& frame, EntityHandle entity, FixedVector3 start) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (!pose) return -1;
    const glm::vec2 way = ToScene(pose->Position.XZ() - start.XZ());
    return glm::dot(way, way);
}

void PushAimTarget(sim::Frame& frame, std::vector<EntityHandle>& list, FixedVector3 start, EntityHandle entity) {
    const float key = SquareDistance(frame, entity, start);
    if (key < 0) return;
    list.insert(std::find_if(list.begin(), list.end(),
                             [&](EntityHandle each) { return SquareDistance(frame, each, start) >= key; }),
                entity);
}

void CheckPushAimTarget(sim::Frame& frame, std::vector<EntityHandle>& list, EntityHandle shooter, HitList3D& hits,
                        FixedVector3 start, int flag) {
    hits.SortByDistanceTo(start);
    for (const HitRecord3D& hit : hits) {
        if (!hit.Entity || hit.Entity == shooter || std::find(list.begin(), list.end(), hit.Entity) != list.end())
            continue;
        if (!IsAlive(frame, hit.Entity) || AreAllies(sim::SquadUtils::Flag(frame, hit.Entity), flag)) continue;
        const RoomData* data = RoomData::GetData(hit.Entity);
        if (!data || data->InvisibleType != InvisibleType::Absolutely) PushAimTarget(frame, list, start, hit.Entity);
    }
}

bool IsHidden(const RoomData& data) {
    return data.InvisibleType == InvisibleType::Absolutely || (data.InBlindSpot && !data.ViewBlockBeFound);
}

bool IsHostile(sim::Frame& frame, EntityHandle npc) { // and alive
    const auto* obstacle = frame.TryGet<sim::Obstacle>(npc);
    if (obstacle && CameraFollow::IsFlag(obstacle->Val, false)) return false;
    const NpcState state = sim::NpcThreadUpdateSystem::GetNpcState(frame, npc, false);
    return state != NpcState::Death && state != NpcState::Remove;
}

// A box ahead of the shooter; the candidate nearest to its middle line counts.
struct AimBox {
    glm::vec2 Shooter, Muzzle, Forward;
    float Width, Length; // from the muzzle on
    float Best = std::numeric_limits<float>::max();

    float OffLine(glm::vec2 point) const { // below 0: outside
        const glm::vec2 way = point - Muzzle;
        const float along = glm::dot(way, Forward);
        const float off = glm::length(way - Forward * along);
        const bool isAhead = glm::dot(point - Shooter, Forward) >= 0; // he may stand closer than the muzzle
        return isAhead && along <= Length && off <= Width / 2 ? off : -1;
    }
    glm::vec2 WayTo(glm::vec2 point) const { // from the muzzle, whose way turns wildly for somebody beside it
        constexpr float Beside = 1;
        return engine::Normalized(point - (glm::dot(point - Muzzle, Forward) < Beside ? Shooter : Muzzle));
    }
};

} // namespace

std::vector<EntityHandle> RoomData::AimTargets() {
    sim::Frame* frame = VorlanTools::GetFrame();
    const int slot = CameraFollow::GetEntityInput(true);
    if (!frame || frame->GameStatus() == sim::GameStatus::End || !LocalInput::GetAttackIsDown(slot)) return {};
    const EntityHandle shooter = CameraFollow::Followed();
    const auto* fsm = frame->TryGet<sim::CombatFsm>(shooter);
    if (!fsm || (fsm->State != CombatState::Aim && fsm->State != CombatState::Attack)) return {};
    const Shots shots(*frame, shooter);
    if (!shots.Data || shots.Data->AttackType == sim::AttackType::Other) return {};

    std::vector<EntityHandle> list;
    const FixedNum range = sim::WeaponConfig::GetRange(*frame, shooter);
    const FixedNum spread = sim::WeaponConfig::GetAngle(*frame, shooter);
    const FixedVector2 axis = ToSim(LocalInput::GetAttackAxis(slot));
    const int lines = std::max(1, shots.Data->BallisticNum);
    for (int i = 0; i < lines; ++i) {
        const FixedNum angle =
            lines < 2 ? FixedNum(0) : FixedNum::FromRaw(spread.Raw / (lines - 1) * i - spread.Raw / 2);
        const FixedVector2 way = sim::CombatUtils::GetDirection(angle, axis), straight = way.Normalized();
        const FixedVector3 end = shots.Start + FromXZ(straight) * shots.LengthAlong(*frame, way, range);
        const FixedVector3 left = FromXZ(FixedVector2(-way.Y, way.X).Normalized()) * (shots.Weapon.BulletWidth / 2);
        for (FixedVector3 aside : {FixedVector3(), left, -left}) {
            sim::HitListLease hits(*frame);
            frame->Context().Physics().LineCast(*frame, shots.Start + aside, end + aside, *hits);
            CheckPushAimTarget(*frame, list, shooter, *hits, shots.Start + aside, shots.Flag);
        }
    }
    return list;
}

FixedNum RoomData::GetNearDistanceByWeapon(sim::Frame& frame, EntityHandle shooter, FixedVector2 direction,
                                           FixedNum range) {
    const Shots shots(frame, shooter);
    if (!shots.Data || shots.Weapon.ConsumeBulletNum == 0) return 0;
    const FixedVector2 way =
        shots.IsPenetrating ? direction * range : direction.Normalized() * shots.LengthAlong(frame, direction, range);
    sim::HitListLease hits(frame);
    frame.Context().Physics().LineCast(frame, shots.Start, shots.Start + FromXZ(way), *hits);
    hits->SortByDistanceTo(shots.Start);
    for (const HitRecord3D& hit : *hits) {
        if (!hit.Entity || hit.Entity == shooter || !frame.Has<sim::Avatar>(hit.Entity)) continue;
        const RoomData* data = GetData(hit.Entity);
        if (data && data->State != CombatState::Death && data->InvisibleType != InvisibleType::Absolutely &&
            !AreAllies(data->Flag, shots.Flag))
            return Distance(shots.Start, hit.Point);
    }
    return range;
}

bool RoomData::AutoAim() { return s_autoAim && CameraFollow::IsFollowSelf(); }

// The nearest foe on the screen; with the testers' switch also who is hidden or out of sight.
static EntityHandle NearestFoe(sim::Frame& frame, const RoomData& own, bool showsHidden, glm::vec2& way) {
    const glm::vec2 from = ToScene(own.Point.XZ());
    EntityHandle nearest;
    float best = std::numeric_limits<float>::max();
    auto offer = [&](EntityHandle entity, FixedVector3 at) {
        const glm::vec2 each = ToScene(at.XZ()) - from;
        if (glm::length(each) > best || !frame.Exists(entity)) return;
        best = glm::length(each), nearest = entity, way = each;
    };
    for (auto [entity, data] : RoomData::PlayerDict) {
        if (AreAllies(data->Flag, own.Flag) || data->State == CombatState::Fall || data->State == CombatState::Death)
            continue;
        if (showsHidden || data->IsSeen()) offer(data->Entity, data->Point);
    }
    for (auto [entity, npc] : frame.All<sim::Npc>()) {
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        if (pose && IsHostile(frame, entity) && RoomData::CheckInMainCamera(ToScene(pose->Position), 0, 0))
            offer(entity, pose->Position);
    }
    return nearest;
}

glm::vec2 RoomData::GetNearestInCamera(bool isWeapon, float range) {
    sim::Frame* frame = VorlanTools::GetFrame();
    const EntityHandle shooter = CameraFollow::Self();
    const RoomData* own = GetData(shooter);
    glm::vec2 result(0);
    const EntityHandle nearest = frame && own ? NearestFoe(*frame, *own, AutoAim(), result) : EntityHandle();
    if (!nearest) return glm::vec2(0);
    if (range > 0) {
        const float distance = glm::length(result);
        result = engine::Normalized(result);
        if (distance < range) result *= distance / range;
    }
    if (!isWeapon) return result;
    const Shots shots(*frame, shooter);
    const auto* avatar = frame->TryGet<sim::Avatar>(shooter);
    if (!shots.Data || shots.Data->AttackType != sim::AttackType::Bullet || !avatar) return result;
    const FixedVector3 start = frame->Get<Pose3D>(shooter).TransformPoint(
        sim::AvatarConfig::GetAvatarData(avatar->AvatarId).LaunchPoint + shots.Data->LaunchPoint);
    return ToScene(
        sim::WeaponShots::ForecastAttack(*frame, start.XZ(), nearest, shots.Weapon.BulletSpeed, ToSim(result)));
}

glm::vec2 RoomData::GetNearestInCamera3(glm::vec2 forward, float width, float length, EntityHandle& target) {
    target = {};
    sim::Frame* frame = VorlanTools::GetFrame();
    const EntityHandle shooter = CameraFollow::Self();
    const RoomData* own = GetData(shooter);
    const Pose3D* pose = frame ? frame->TryGet<Pose3D>(shooter) : nullptr;
    if (!own || !pose) return glm::vec2(0);
    const FixedVector3 offset = GetIndicatorOffset ? GetIndicatorOffset(*frame, shooter) : FixedVector3();
    AimBox box{ToScene(pose->Position.XZ()), ToScene(pose->TransformPoint(offset).XZ()), engine::Normalized(forward),
               width, length};
    glm::vec2 chosen(0);

    // Ghosts only count while there is nobody else.
    bool onlyGhosts = true, choseGhost = false;
    for (auto [entity, data] : PlayerDict) {
        if (AreAllies(data->Flag, own->Flag) || data->State == CombatState::Fall || data->State == CombatState::Death)
            continue;
        const bool isGhost = data->State == CombatState::Ghost;
        if (isGhost && !onlyGhosts) continue;
        if (!isGhost) onlyGhosts = false;
        if (!data->InCamera || IsHidden(*data)) continue;
        const glm::vec2 point = ToScene(data->Point.XZ());
        const float off = box.OffLine(point);
        if (off < 0 || (off > box.Best && !(choseGhost && !isGhost))) continue;
        box.Best = off, target = data->Entity, chosen = point;
        choseGhost = isGhost;
    }
    for (auto [entity, npc] : frame->All<sim::Npc>()) {
        const Pose3D* at = frame->TryGet<Pose3D>(entity);
        if (!at || !IsHostile(*frame, entity)) continue;
        const glm::vec2 point = ToScene(at->Position.XZ());
        const float off = box.OffLine(point);
        if (off >= 0 && off <= box.Best) box.Best = off, target = entity, chosen = point;
    }
    return target ? box.WayTo(chosen) : glm::vec2(0);
}

glm::vec2 RoomData::GetNearEnemyDirection(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    const RoomData* own = GetData(followed);
    const auto* avatar = frame.TryGet<sim::Avatar>(followed);
    if (!own || !avatar) return glm::vec2(0);
    const RoomData* nearest = nullptr;
    FixedNum best = avatar->ScoutDistance;
    for (auto [entity, data] : PlayerDict) {
        if (!frame.Exists(entity) || data->InvisibleType == InvisibleType::Absolutely ||
            AreAllies(data->Flag, own->Flag) || data->State == CombatState::Death)
            continue;
        if (data->InCamera) return glm::vec2(0);
        const FixedNum distance = Distance(own->Point.XZ(), data->Point.XZ());
        if (distance < best) best = distance, nearest = data.get();
    }
    return nearest ? ToScene(nearest->Point.XZ() - own->Point.XZ()) : glm::vec2(0);
}

} // namespace client
