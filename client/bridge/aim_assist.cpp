#include "client/bridge/aim_assist.h"

#include <algorithm>
#include <limits>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "common/lifetimes.h"
#include "engine/scene/maths.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using namespace lockstep;
using sim::CombatState, sim::NpcState, sim::SquadUtils::AreAllies;

namespace {

bool IsHostile(sim::Frame& frame, EntityHandle npc) { // hostile and alive
    const auto* obstacle = frame.TryGet<sim::Obstacle>(npc);
    if (obstacle && CameraFollow::IsFlag(obstacle->Val, false)) return false;
    const NpcState state = sim::NpcThreadUpdateSystem::GetNpcState(frame, npc, false);
    return state != NpcState::Death && state != NpcState::Remove;
}

bool IsFoe(const RoomData& data, const RoomData& own) { // hostile, and neither dead nor knocked down
    return !AreAllies(data.Flag, own.Flag) && data.State != CombatState::Fall && data.State != CombatState::Death;
}

// A box ahead of the shooter. Keeps the offered candidate that is nearest to its centre line.
struct AimBox {
    glm::vec2 Shooter, Muzzle, Forward;
    float Width, Length; // from the muzzle
    float Best = std::numeric_limits<float>::max();
    EntityHandle Target{};
    glm::vec2 Place{0}; // of the target

    void Offer(EntityHandle entity, glm::vec2 point) {
        const float off = OffLine(point);
        if (off >= 0 && off <= Best) {
            Best = off;
            Target = entity;
            Place = point;
        }
    }

    float OffLine(glm::vec2 point) const { // distance from the centre line; below 0: outside the box
        const glm::vec2 offset = point - Muzzle;
        const float along = glm::dot(offset, Forward);
        const float off = glm::length(offset - Forward * along);
        const bool isAhead = glm::dot(point - Shooter, Forward) >= 0; // a target may stand between shooter and muzzle
        return isAhead && along <= Length && off <= Width / 2 ? off : -1;
    }
    // From the muzzle; for a close target from the shooter, since the direction from the muzzle would change abruptly.
    glm::vec2 DirectionToTarget() const {
        constexpr float Beside = 1;
        if (!Target) return glm::vec2(0);
        return engine::Normalized(Place - (glm::dot(Place - Muzzle, Forward) < Beside ? Shooter : Muzzle));
    }
};

} // namespace

static auto& s_autoAim = common::PerGame<bool>();
bool AimAssist::AutoAim() { return s_autoAim && CameraFollow::IsFollowSelf(); }
void AimAssist::SetAutoAim(bool on) { s_autoAim = on; }

// The nearest enemy on the screen. With showsHidden, hidden and off-screen players count, too.
static EntityHandle NearestFoe(sim::Frame& frame, const RoomData& own, bool showsHidden, glm::vec2& offset) {
    const glm::vec2 from = ToScene(own.Point.XZ());
    EntityHandle nearest;
    float best = std::numeric_limits<float>::max();
    auto offer = [&](EntityHandle entity, FixedVector3 at) {
        const glm::vec2 each = ToScene(at.XZ()) - from;
        if (glm::length(each) > best || !frame.Exists(entity)) return;
        best = glm::length(each);
        nearest = entity;
        offset = each;
    };
    for (auto [entity, data] : RoomData::PlayerDict()) {
        if (IsFoe(*data, own) && (showsHidden || data->IsSeen())) offer(data->Entity, data->Point);
    }
    for (auto [entity, npc] : frame.All<sim::Npc>()) {
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        if (pose && IsHostile(frame, entity) && CheckInMainCamera(ToScene(pose->Position), 0, 0))
            offer(entity, pose->Position);
    }
    return nearest;
}

// Leads the target: the direction to where it will be when a bullet arrives.
static glm::vec2 Ahead(sim::Frame& frame, EntityHandle shooter, EntityHandle target, glm::vec2 direction) {
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, shooter);
    const auto* avatar = frame.TryGet<sim::Avatar>(shooter);
    const Pose3D* pose = frame.TryGet<Pose3D>(shooter);
    if (!avatar || !pose || weapon.IsNull()) return direction;
    const sim::WeaponData& data = sim::WeaponConfig::GetData(weapon.WeaponId);
    if (data.AttackType != sim::AttackType::Bullet) return direction;
    const FixedVector3 start =
        pose->TransformPoint(sim::AvatarConfig::GetAvatarData(avatar->AvatarId).LaunchPoint + data.LaunchPoint);
    return ToScene(sim::WeaponShots::ForecastAttack(frame, start.XZ(), target, weapon.BulletSpeed, ToSim(direction)));
}

glm::vec2 AimAssist::GetNearestInCamera(bool isWeapon, float range) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle shooter = CameraFollow::Self();
    const RoomData* own = RoomData::GetData(shooter);
    glm::vec2 result(0);
    const EntityHandle nearest = frame && own ? NearestFoe(*frame, *own, AutoAim(), result) : EntityHandle();
    if (!nearest) return glm::vec2(0);
    if (range > 0) {
        const float distance = glm::length(result);
        result = engine::Normalized(result);
        if (distance < range) result *= distance / range;
    }
    return isWeapon ? Ahead(*frame, shooter, nearest, result) : result;
}

glm::vec2 AimAssist::GetNearestInCamera3(glm::vec2 forward, float width, float length, EntityHandle& target) {
    target = {};
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle shooter = CameraFollow::Self();
    const RoomData* own = RoomData::GetData(shooter);
    const Pose3D* pose = frame ? frame->TryGet<Pose3D>(shooter) : nullptr;
    if (!own || !pose) return glm::vec2(0);
    const FixedVector3 offset = GetIndicatorOffset(*frame, shooter);
    AimBox box{ToScene(pose->Position.XZ()), ToScene(pose->TransformPoint(offset).XZ()), engine::Normalized(forward),
               width, length};

    // Ghosts are targeted only if there is no other enemy.
    const auto isGhost = [](const RoomData& data) { return data.State == CombatState::Ghost; };
    bool onlyGhosts = true;
    for (auto [entity, data] : RoomData::PlayerDict()) onlyGhosts &= !IsFoe(*data, *own) || isGhost(*data);
    for (auto [entity, data] : RoomData::PlayerDict())
        if (IsFoe(*data, *own) && isGhost(*data) == onlyGhosts && data->IsSeen())
            box.Offer(data->Entity, ToScene(data->Point.XZ()));
    for (auto [entity, npc] : frame->All<sim::Npc>()) {
        const Pose3D* at = frame->TryGet<Pose3D>(entity);
        if (at && IsHostile(*frame, entity)) box.Offer(entity, ToScene(at->Position.XZ()));
    }
    target = box.Target;
    return box.DirectionToTarget();
}

glm::vec2 AimAssist::GetNearEnemyDirection(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    const RoomData* own = RoomData::GetData(followed);
    const auto* avatar = frame.TryGet<sim::Avatar>(followed);
    if (!own || !avatar) return glm::vec2(0);
    const RoomData* nearest = nullptr;
    FixedNum best = avatar->ScoutDistance;
    for (auto [entity, data] : RoomData::PlayerDict()) {
        if (!frame.Exists(entity) || data->InvisibleType == InvisibleType::Absolutely ||
            AreAllies(data->Flag, own->Flag) || data->State == CombatState::Death)
            continue;
        if (data->InCamera) return glm::vec2(0);
        const FixedNum distance = Distance(own->Point.XZ(), data->Point.XZ());
        if (distance < best) {
            best = distance;
            nearest = data.get();
        }
    }
    return nearest ? ToScene(nearest->Point.XZ() - own->Point.XZ()) : glm::vec2(0);
}

} // namespace client
