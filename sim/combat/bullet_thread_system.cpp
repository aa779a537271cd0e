#include "sim/combat/bullet_flight.h"
#include "sim/combat/flight_hits.h"
#include "sim/combat/kda_record_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/create_container.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"
#include "sim/tables/static_collider_config.h"

namespace sim::BulletThreadSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Bullet* Bullet;
    BulletHit* Hit;
};

bool IsDead(CombatState state) { return state == CombatState::Death; }

// Shortens the bullet's range to the nearest wall, once. The range queries hit static colliders only. Returns whether
// there is a wall.
bool CheckWalls(ThreadFrameView frame, Bullet& bullet) {
    PhysicsEngine3D& physics = frame->Context().Physics();
    FixedNum range = bullet.Range;
    int32_t lines = 1 + 2 * std::max(1, bullet.RayNum);
    for (int32_t i = 0; i < lines; ++i)
        for (const HitRecord3D& hit : physics.Hits(bullet.RangeInst + i)) // nearest first
            if (StaticColliderConfig::IsResist(hit.StaticIndex)) {
                range = Min(range, Distance(bullet.StartPoint, hit.Point));
                break;
            }
    bullet.RangeInst = -1;
    if (bullet.Range - range < FixedNum::Half()) return false;
    bullet.Range = range;
    bullet.RemoveType = ProjectileRemoveType::Hit;
    bullet.HitWall = true;
    return true;
}

// Determines how far a bullet moves in this tick and what it hits. BulletMainSystem applies the result.
class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("BulletThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        Bullet& bullet = *filter.Bullet;
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        // Created by a state graph earlier in this tick: its raycasts aren't registered yet.
        const CreateContainer* created = frame->TryGet<CreateContainer>(filter.Entity);
        if (created && created->Tick == frame->Number()) return;

        bool isCut = !bullet.IsPenetrateWall && bullet.RangeInst >= 0 && CheckWalls(frame, bullet);
        ProfilerScope scope("BulletThreadSystem Check");
        BulletFlight flight(bullet, filter.Pose->Position);
        bullet.Range = flight.Move > 0 ? bullet.Range - flight.Move : 0; // a bullet that doesn't move ends here
        int32_t flag = SquadUtils::Flag(frame, bullet.Initiator);
        FixedVector3 end = filter.Pose->Position + flight.Direction * flight.Move;
        // This tick's raycasts were registered before the wall was known, and may reach beyond it.
        FixedNum reach = isCut ? flight.Move + BulletFlight::Behind : FixedNum::Max();
        FixedVector3 stop = Hit(frame, filter, flight, FindHits(frame, bullet, flight, flag), flag, reach, end);

        if (frame->Resolve(filter.Hit->HitTargets).Count() > 0) {
            filter.Hit->HitPoint = stop;
            if (!bullet.IsPenetrate) bullet.HitWall = false; // the target is in front of the wall
        }
        filter.Hit->IsRemove = filter.Hit->IsRemove || bullet.Range <= 0;
        bullet.TempPoint = bullet.Range > 0 ? end : stop;
    }

  private:
    static const FlightHits& FindHits(ThreadFrameView frame, const Bullet& bullet, const BulletFlight& flight,
                                      int32_t flag) {
        ProfilerScope scope("BulletThreadSystem LinecastAll");
        PhysicsEngine3D& physics = frame->Context().Physics();
        int32_t line = bullet.RayInst;
        std::span<const HitRecord3D> middle = physics.Hits(line);
        ProfilerScope merging("BulletThreadSystem MergeHitCollection3D");
        FlightHits& hits = FlightHits::Take();
        hits.Merge(frame, middle, flight.Start, flag, IsDead);
        ForEachSideRay(bullet, flight.Direction, [&](FixedVector3 offset) {
            if (auto met = physics.Hits(++line); !met.empty())
                hits.Merge(frame, met, flight.Start + offset, flag, IsDead);
        });
        return hits;
    }

    // Stores the targets hit. Returns the point where the bullet is stopped, setting its range to 0, or `end` if
    // nothing stops it.
    static FixedVector3 Hit(ThreadFrameView frame, const Filter& filter, const BulletFlight& flight,
                            const FlightHits& hits, int32_t flag, FixedNum reach, FixedVector3 end) {
        ProfilerScope scope("BulletThreadSystem hitTargets");
        Bullet& bullet = *filter.Bullet;
        FrameList<EntityHandle> targets = frame->Resolve(filter.Hit->HitTargets);
        targets.Clear();
        for (const FlightHit& hit : hits) {
            if (hit.Entity == bullet.Initiator || Distance(hit.Start, hit.Point) > reach) continue;
            ObstacleType type;
            Obstruction obstruction = ObstructionOf(frame, hit.Entity, flag, type);
            if (obstruction == Obstruction::None) continue;
            if (obstruction == Obstruction::Target) {
                if ((type == ObstacleType::Damageable && bullet.IsPenetrateDamageable) ||
                    (type == ObstacleType::Npc && bullet.IsPenetrateNPC) ||
                    KdaRecordSystem::CheckRepetitionHarm(frame, hit.Entity, bullet.Initiator, bullet.HarmKey))
                    continue;
                targets.Add(hit.Entity);
            }
            if (obstruction == Obstruction::Target ? bullet.IsPenetrate : bullet.IsPenetrateWall) continue;
            bullet.Range = 0;
            return flight.Start + flight.Direction * Distance(hit.Start, hit.Point);
        }
        return end;
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::BulletThreadSystem
