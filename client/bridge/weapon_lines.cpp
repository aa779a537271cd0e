#include "client/bridge/weapon_lines.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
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
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using namespace lockstep;
using sim::CombatState, sim::NpcState, sim::WeaponData, sim::SquadUtils::AreAllies;

namespace {

// Properties that all shots of an entity's weapon share.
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
    const glm::vec2 offset = ToScene(pose->Position.XZ() - start.XZ());
    return glm::dot(offset, offset);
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

} // namespace

std::vector<EntityHandle> WeaponLines::AimTargets() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const int slot = CameraFollow::GetEntityInput(true);
    if (!frame || frame->GameStatus() == sim::GameStatus::End || !LocalInput::GetAttackIsDown(slot)) return {};
    const EntityHandle shooter = CameraFollow::Followed();
    const auto* fsm = frame->TryGet<sim::CombatFsm>(shooter);
    if (!fsm || !IsShooting(fsm->State)) return {};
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
        const FixedVector2 direction = sim::CombatUtils::GetDirection(angle, axis), straight = direction.Normalized();
        const FixedVector3 end = shots.Start + FromXZ(straight) * shots.LengthAlong(*frame, direction, range);
        const FixedVector3 left =
            FromXZ(FixedVector2(-direction.Y, direction.X).Normalized()) * (shots.Weapon.BulletWidth / 2);
        for (FixedVector3 aside : {FixedVector3(), left, -left}) {
            sim::HitListLease hits(*frame);
            frame->Context().Physics().LineCast(*frame, shots.Start + aside, end + aside, *hits);
            CheckPushAimTarget(*frame, list, shooter, *hits, shots.Start + aside, shots.Flag);
        }
    }
    return list;
}

FixedNum WeaponLines::GetNearDistanceByWeapon(sim::Frame& frame, EntityHandle shooter, FixedVector2 direction,
                                              FixedNum range) {
    const Shots shots(frame, shooter);
    if (!shots.Data || shots.Weapon.ConsumeBulletNum == 0) return 0;
    const FixedVector2 ray =
        shots.IsPenetrating ? direction * range : direction.Normalized() * shots.LengthAlong(frame, direction, range);
    sim::HitListLease hits(frame);
    frame.Context().Physics().LineCast(frame, shots.Start, shots.Start + FromXZ(ray), *hits);
    hits->SortByDistanceTo(shots.Start);
    for (const HitRecord3D& hit : *hits) {
        if (!hit.Entity || hit.Entity == shooter || !frame.Has<sim::Avatar>(hit.Entity)) continue;
        const RoomData* data = RoomData::GetData(hit.Entity);
        if (data && data->State != CombatState::Death && data->InvisibleType != InvisibleType::Absolutely &&
            !AreAllies(data->Flag, shots.Flag))
            return Distance(shots.Start, hit.Point);
    }
    return range;
}

} // namespace client
