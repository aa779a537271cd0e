#include "lockstep/physics/physics.h"
#include "sim/combat/bullet_flight.h"
#include "sim/model/systems.h"

namespace sim::BulletRaycastQuerySystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Bullet* Bullet;
    BulletHit* Hit;
};

// Registers each bullet's raycasts for the physics step of this tick. The bullet stores the query id of the middle
// line; those of the side lines follow.
class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("BulletRaycastQuerySystem") {}

    void Update(Frame& frame, Filter& filter) override {
        Bullet& bullet = *filter.Bullet;
        if (!bullet.IsPenetrateWall && bullet.RangeInst <= -2) { // once per bullet: walls up to the end of its range
            FixedVector3 direction = FromXZ(bullet.MoveDirection);
            bullet.RangeInst = Register(frame, bullet, direction, bullet.StartPoint,
                                        bullet.StartPoint + direction * bullet.Range, QueryHitOptions::Statics);
        }
        BulletFlight flight(bullet, filter.Pose->Position);
        bullet.RayInst = Register(frame, bullet, flight.Direction, flight.Start,
                                  filter.Pose->Position + flight.Direction * flight.Move, QueryHitOptions::Kinematics);
    }

  private:
    static int32_t Register(Frame& frame, const Bullet& bullet, FixedVector3 direction, FixedVector3 start,
                            FixedVector3 end, QueryHitOptions options) {
        PhysicsEngine3D& physics = frame.Context().Physics();
        int32_t first = physics.AddLineQuery(frame, start, end, false, -1, options);
        ForEachSideRay(bullet, direction, [&](FixedVector3 offset) {
            physics.AddLineQuery(frame, start + offset, end + offset, false, -1, options);
        });
        return first;
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::BulletRaycastQuerySystem
