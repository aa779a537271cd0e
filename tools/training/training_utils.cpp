#include "tools/training/training_utils.h"

#include <cmath>

#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/tables/npc_config.h"

namespace training {

using namespace sim;
using lockstep::ToFloat;

int Body::Slot() const {
    const sim::Frame* frame = Frame();
    const InputLink* link = frame ? frame->TryGet<InputLink>(Entity()) : nullptr;
    return link && link->Player.IsValid() ? link->Player.Index() : -1;
}

void SensorEntity::Serialize(int index, int size, std::span<float> buffer) const {
    using TrainingUtils::Normalized, TrainingUtils::PropNormalized;
    const float values[15] = {Ray,
                              Health / Normalized,
                              Armor / Normalized,
                              Position.X / Normalized,
                              Position.Z / Normalized,
                              Forward.X / Normalized,
                              Forward.Z / Normalized,
                              Velocity.X / Normalized,
                              Velocity.Z / Normalized,
                              AttackRange,
                              BulletCount,
                              float(PrimaryWeapon.WeaponId) / PropNormalized,
                              float(SecondaryWeapon.WeaponId) / PropNormalized,
                              0,
                              float(TacProp) / PropNormalized};
    std::copy_n(values, size, buffer.begin() + index * size);
}

namespace TrainingUtils {

static constexpr float Degrees = 57.29578f, Radians = 0.017453292f;

Vec2 PolarToCartesian2D(float radius, float angle) {
    return {radius * std::cos(angle * Radians), radius * std::sin(angle * Radians)};
}
Vec2 Cartesian2DToPolar(Vec2 pos) {
    return {std::sqrt(pos.X * pos.X + pos.Y * pos.Y), std::atan2(pos.Y, pos.X) * Degrees};
}
float NormalizeAngle(float angle) {
    if (angle < 0) angle += 360;
    return angle >= 360 ? angle - 360 : angle;
}
float NormalizePolarAngle(float polar) { return NormalizeAngle(polar + 90); }
int SectorOf(Vec2 direction) {
    return std::min(int(NormalizePolarAngle(Cartesian2DToPolar(direction).Y) / SectorDegrees), SectorCount - 1);
}
Vec2 BuildAxisByAngle(float value, int index) {
    return PolarToCartesian2D(1, (value * 0.5f + 0.5f + float(index)) * SectorDegrees - 90);
}
Vec2 BuildAxisByAngle(float value) { return PolarToCartesian2D(1, value * 180 + 90); }

// The range includes what aiming has added to it.
static SensorWeapon WeaponOf(const WeaponContainer& hands, const WeaponInst& weapon, float* range = nullptr) {
    if (weapon.WeaponId < 1) return {};
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    const float reach = ToFloat(weapon.BulletRange + Min(data.GrowRange * hands.AimTime, weapon.BulletExtraRange));
    if (range) *range = reach;
    return {weapon.WeaponId, uint8_t(weapon.BulletNum), 0, uint8_t(reach), data.WeaponType, data.OptType};
}

void UpdateSensorEntity(sim::Frame& frame, const Body& body, const EnvEntity& seen, bool isSelf, SensorEntity& record) {
    const EntityHandle e = seen.Entity;
    record = {};
    record.Entity = e;
    record.HasObstacle = seen.HasHit;
    record.Ray = ToFloat(seen.Ray);
    if (const InputLink* link = frame.TryGet<InputLink>(e)) record.InputType = link->Type;
    const CombatFsm* fsm = frame.TryGet<CombatFsm>(e);
    record.CurState = fsm ? fsm->State : CombatState::Any;
    record.PreState = fsm ? fsm->LastState : CombatState::Any;
    if (const Damageable* damageable = frame.TryGet<Damageable>(e)) {
        record.Health = float(damageable->Health);
        record.Armor = float(damageable->Armor);
    }
    if (const Pose3D* pose = frame.TryGet<Pose3D>(e)) {
        record.Position = ToFloats(pose->Position);
        record.Forward = ToFloats(pose->Forward());
    } else if (const auto shown = body.ShownAt(e)) {
        record.Position = shown->Position;
        record.Forward = shown->Forward;
    }
    if (const Movable* movable = frame.TryGet<Movable>(e)) record.Velocity = ToFloats(movable->Velocity);
    if (const WeaponContainer* hands = frame.TryGet<WeaponContainer>(e)) {
        float range = 0;
        const WeaponInst& weapon = WeaponUtils::Weapon(*hands);
        record.PrimaryWeapon = WeaponOf(*hands, weapon, &range);
        record.AttackRange = isSelf ? range : ToFloat(seen.Extra);
        record.BulletCount = float(weapon.BulletNum);
        if (hands->CurIndex != 0)
            record.SecondaryWeapon = WeaponOf(*hands, WeaponUtils::Weapon(*hands, 3 - hands->CurIndex));
    } else if (const Npc* npc = frame.TryGet<Npc>(e)) {
        record.AttackRange = ToFloat(NpcConfig::GetNpcAttackRange(npc->Id));
        record.BulletCount = float(npc->NpcInfo.BulletCount);
    }
}

// obstacle->type is used as a bit mask itself, not as a bit index, as the masks in the scenes expect.
static bool Accepts(sim::Frame& frame, EntityHandle entity, RayHitType hitType) {
    const Obstacle* obstacle = frame.TryGet<Obstacle>(entity);
    return !obstacle || (int(hitType) & int(obstacle->type)) != 0;
}
int GetHitObstacleIndex(sim::Frame& frame, const HitList3D& hits, RayHitType hitType) {
    for (int i = 0; i < hits.Count(); ++i)
        if (hits[i].StaticIndex >= 0 || Accepts(frame, hits[i].Entity, hitType)) return i;
    return -1;
}

} // namespace TrainingUtils
} // namespace training
