#include "sim/combat/missile_thread_system.h"

#include <algorithm>

#include "lockstep/math/fixed_math.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/flight_hits.h"
#include "sim/combat/weapon_shots.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/entity_state.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/missile.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/transform_utils.h"

namespace sim::MissileThreadSystem {
namespace {

constexpr FixedNum MinTurn = FixedNum::FromRaw(6554); // about 0.1 degrees; smaller turns are skipped
constexpr FixedNum LineBehind = FixedNum(1) / 10;     // raycasts start this far behind the missile

bool IsOut(CombatState state) {
    return state == CombatState::Fall || state == CombatState::Death || state == CombatState::Ghost;
}
FixedNum GroundDistance(FixedVector3 a, FixedVector3 b) { return Distance(a.XZ(), b.XZ()); }

// Whether the target isn't invisible, or is in view of a living member of the team.
bool CanSee(ThreadFrameView frame, int32_t flag, EntityHandle target) {
    if (!AvatarThreadSystem::IsInvisible(frame, target)) return true;
    FixedVector3 point = TransformUtils::Position(frame, target);
    for (auto [ally, avatar] : frame->All<Avatar>())
        if (SquadUtils::Flag(frame, ally) == flag && StateOf(frame, ally) != CombatState::Death &&
            GroundDistance(TransformUtils::Position(frame, ally), point) < avatar->ViewRadius)
            return true;
    return false;
}

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Missile* Missile;
};

class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("MissileThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        EntityHandle entity = filter.Entity;
        Missile& missile = *filter.Missile;
        if (CommonUtils::IsRemove(frame, entity)) return;
        const Damageable* health = frame->TryGet<Damageable>(entity);
        int32_t t = frame->Number() - missile.CreateTime - 1;
        missile.IsBlast = missile.IsBlast || (health && health->Health + health->ReplyHealth <= 0);
        if (missile.IsBlast) return;
        missile.CurrSpeed = Min(missile.CurrSpeed + Abs(missile.Acc), missile.MaxSpeed);
        if (t <= 0) MissileThreadSystem::CheckRange(frame, entity, missile);
        if (t >= missile.Lifetime) {
            missile.IsBlast = true;
            return;
        }
        KeepTarget(frame, entity, missile);
        if (frame->Number() > missile.InvincibleTime && frame->Exists(missile.Target) &&
            t % std::max(1, missile.Interval) == 0)
            Turn(frame, filter);
        TransformUtils::Rotation(frame, entity, missile.Direction);
        Fly(frame, filter);
    }

  private:
    static void KeepTarget(ThreadFrameView frame, EntityHandle entity, Missile& missile) {
        if (missile.Target) {
            EntityHandle previous = missile.Target;
            missile.Target = MissileThreadSystem::CheckTarget(frame, missile);
            if (!frame->Exists(missile.Target)) missile.LostTarget = previous;
        }
        if (frame->Exists(missile.Target)) return;
        int32_t now = frame->Number();
        if (now != missile.FindTargetTick && (now < missile.FindTargetTick || !missile.AutoFindTarget)) return;
        missile.Target = MissileThreadSystem::GetTarget(frame, entity, missile.Distance);
        if (frame->Exists(missile.Target)) missile.FindTarget = missile.Target;
    }

    static void Turn(ThreadFrameView frame, const Filter& filter) {
        Missile& missile = *filter.Missile;
        FixedVector3 target = TransformUtils::Position(frame, missile.Target);
        FixedVector3 local =
            CombatUtils::InverseTransformPoint(filter.Pose->Position, target, filter.Pose->EulerAngles());
        FixedNum angle = FixedMath::Angle(FixedVector2{0, 1}, local.XZ());
        if (angle < MinTurn) return;
        FixedNum turn = Min(missile.Angle, angle);
        if (local.X <= 0) turn = -turn;
        missile.Direction = CombatUtils::RotateRound(FromXZ(missile.Direction), turn, {}).XZ();
        MissileThreadSystem::CheckRange(frame, filter.Entity, missile);
    }

    static void Fly(ThreadFrameView frame, const Filter& filter) {
        Missile& missile = *filter.Missile;
        FixedVector3 position = filter.Pose->Position, d = FromXZ(missile.Direction).Normalized();
        FixedNum move = Min(d.Length() * missile.CurrSpeed, missile.Range);
        missile.Range -= move;
        FixedVector3 start = position - d * LineBehind, end = position + d * move;
        FixedVector3 stop = Hit(frame, filter.Entity, missile, d, start, end);
        missile.IsBlast = missile.Range <= 0;
        missile.TempPoint = missile.IsBlast ? stop : end;
    }

    // Returns the point where the missile is stopped, setting its range to 0, or `end` if nothing stops it.
    static FixedVector3 Hit(ThreadFrameView frame, EntityHandle self, Missile& missile, FixedVector3 d,
                            FixedVector3 start, FixedVector3 end) {
        HitListLease met(frame);
        FixedVector3 left = FixedVector3{-d.Z, 0, d.X}.Normalized() * missile.Radius;
        FixedVector3 right = FixedVector3{d.Z, 0, -d.X}.Normalized() * missile.Radius;
        for (FixedVector3 offset : {FixedVector3(), left, right})
            frame->Context().Physics().LineCast(*frame, start + offset, end + offset, *met, -1,
                                                QueryHitOptions::Kinematics);
        int32_t flag = SquadUtils::Flag(frame, self); // of the missile, since its initiator may be gone
        FlightHits& hits = FlightHits::Take();
        hits.Merge(frame, {met->begin(), size_t(met->Count())}, start, flag, IsOut);
        for (const FlightHit& hit : hits) {
            ObstacleType type;
            if (hit.Entity == self || hit.Entity == missile.Initiator ||
                ObstructionOf(frame, hit.Entity, flag, type) == Obstruction::None)
                continue;
            missile.Range = 0;
            return start + d * (Dot(hit.Point - start, end - start) / Distance(start, end));
        }
        return end;
    }
};

} // namespace

EntityHandle GetTarget(ThreadFrameView frame, EntityHandle entity, FixedNum distance) {
    int32_t flag = SquadUtils::Flag(frame, entity);
    FixedVector3 point = TransformUtils::Position(frame, entity);
    EntityHandle nearest;
    for (auto [target, avatar] : frame->All<Avatar>()) {
        if (SquadUtils::Flag(frame, target) == flag || IsOut(StateOf(frame, target))) continue;
        FixedNum away = GroundDistance(TransformUtils::Position(frame, target), point);
        if (away >= distance || !CanSee(frame, flag, target)) continue;
        distance = away;
        nearest = target;
    }
    return nearest;
}

EntityHandle CheckTarget(ThreadFrameView frame, const Missile& missile) {
    int32_t flag = SquadUtils::Flag(frame, missile.Initiator);
    bool isEnemy = frame->Has<CombatFsm>(missile.Target) && !IsOut(StateOf(frame, missile.Target)) &&
                   SquadUtils::Flag(frame, missile.Target) != flag;
    return isEnemy && CanSee(frame, flag, missile.Target) ? missile.Target : EntityHandle();
}

void CheckRange(ThreadFrameView frame, EntityHandle entity, Missile& missile) {
    missile.Range = missile.MaxSpeed * missile.Lifetime;
    if (!missile.WallPenetrate)
        missile.Range =
            WeaponShots::GetRange(frame, SquadUtils::Flag(frame, entity), TransformUtils::Position(frame, entity),
                                  missile.Range, missile.Direction, missile.Radius);
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::MissileThreadSystem
