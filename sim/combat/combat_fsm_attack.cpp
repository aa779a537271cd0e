#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/forbidden_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/input_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/combat/weapon_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/entity_state.h"
#include "sim/model/input_link.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::CombatFsmAttack {
namespace {

using EntityCommandBufferSystem::PushEvent;

constexpr int32_t ManifestTicks = 30; // for which an attacker can't be invisible

bool IsSingle(const WeaponData& data) { return data.OptType == WeaponOptType::Single; }

void FinishSwing(Frame& frame, WeaponContainer& weapon) {
    weapon.LastAttackDirection = weapon.WeaponDirection;
    weapon.LastAimDirection = {};
    weapon.LastAttackTick = frame.Number();
}

// Starts a swing once the attack interval has passed. What rounding up to whole ticks adds to one interval shortens the
// next, so that fractional intervals are right on average.
void CheckNewSwing(Frame& frame, const CombatCharacter& c, const WeaponInst& weapon, const WeaponData& data) {
    FixedNum interval = weapon.AttackInterval - c.Weapon->CacheAttackTime;
    FixedNum whole = interval.CeilToInt();
    if (whole >= FixedNum(frame.Number() - c.Weapon->LastAttackTick)) return;
    c.Weapon->CacheAttackTime = whole - interval;
    c.Fsm->Duration = data.Duration;
    PushEvent<EventTriggerAttack>(frame, c.Entity, data.Id);
}

// Largest deviation of a shot to either side, in degrees.
FixedNum Spread(const WeaponContainer& container, const WeaponInst& weapon) {
    return container.AttackOffsetAngle + weapon.OffsetAngle + container.MoveOffsetAngle;
}

FixedVector3 LaunchPoint(Frame& frame, EntityHandle entity, const WeaponData& data, const WeaponInst& weapon,
                         FixedVector2 lead = {}) {
    const Pose3D& pose = frame.Get<Pose3D>(entity);
    FixedVector3 offset = AvatarConfig::GetLaunchPoint(frame.Get<Avatar>(entity).AvatarId, weapon.WeaponId);
    FixedVector3 muzzle = pose.TransformPoint(offset + data.LaunchPoint) + FromXZ(lead);
    return data.IsPenetrateWall ? muzzle : WeaponShots::GetStart(frame, pose.Position, muzzle);
}

void Reveal(Frame& frame, EntityHandle entity) {
    AvatarThreadSystem::CloseInvisible(frame, entity);
    AvatarThreadSystem::OpenManifest(frame, entity, ManifestTicks);
}

} // namespace

bool CheckInAttack(Frame& frame, const CombatCharacter& c) {
    if (!c.HasCommand && c.Link->Type != InputType::Attack) return false;
    if (FrameExtensions::InBanInteracting(frame)) return false;
    if (c.HasCommand && WeaponSystem::CheckAttackCommand(frame, c.Entity)) return true;
    if (c.Link->Type != InputType::Attack || c.Avatar->Act.Length() == 0) return false;
    const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
    if (weapon.BulletNum < weapon.ConsumeBulletNum || IsSingle(WeaponConfig::GetData(weapon.WeaponId)) ||
        ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::Attack))
        return false;
    c.Weapon->IsClickAttack = false;
    return FixedNum(frame.Number() - c.Weapon->LastAttackTick) >= weapon.AttackInterval;
}

CombatState InAttack(Frame& frame, const CombatCharacter& c) {
    c.Weapon->PreheatTime = 0;
    c.Fsm->Duration = 0;
    c.Weapon->CacheAttackTime = 0;
    if (c.Fsm->LastState != CombatState::Aim && c.Fsm->State != CombatState::Aim) c.Weapon->AimTime = 0;
    if (!IsSingle(WeaponConfig::GetData(WeaponUtils::Weapon(*c.Weapon).WeaponId)))
        c.Weapon->WeaponDirection = c.Avatar->Act;
    TransformUtils::Rotation(frame, c.Entity, c.Weapon->WeaponDirection);
    return c.Fsm->State = CombatState::Attack;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmAttackState Deal");
    WeaponContainer& container = *c.Weapon;
    container.ReloadTime = 0;
    ++container.PreheatTime;
    const WeaponInst& weapon = WeaponUtils::Weapon(container);
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    if (ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::Attack))
        return CombatFsmIdle::CheckAndInIdle(frame, c);
    auto released = [&] { return !InputSystem::IsGiven(c.Avatar->Act); };
    if (container.PreheatTime < weapon.PreheatTime) {
        if (data.InterruptPreheatTime && !IsSingle(data) && released()) return CombatFsmIdle::CheckAndInIdle(frame, c);
        return CombatState::Attack;
    }

    // Whether there are too few bullets, decided once per tick.
    const bool isShort = weapon.BulletNum < WeaponConfig::GetNeedBulletCount(weapon);
    int32_t& left = c.Fsm->Duration;
    if (left == 0 && !isShort) CheckNewSwing(frame, c, weapon, data);
    const int32_t swing = data.Duration - left;
    if (swing > GetPostRock(data.HarmTicks)) {
        using enum CombatFsmIdle::FollowUp;
        if (const auto next = CombatFsmIdle::Follow(frame, c, {ReplenishBlood, Switch, ReloadByCommand, Throwing}))
            return *next;
    }
    if (left > 0) {
        auto landing = std::find(data.HarmTicks.begin(), data.HarmTicks.end(), swing);
        bool first = landing == data.HarmTicks.begin();
        if (landing != data.HarmTicks.end() && (!isShort || !first)) Attack(frame, c, data, first);
        if (--left == 0 && !IsSingle(data)) FinishSwing(frame, container);
    }
    if (left == 0 && (isShort || IsSingle(data) || released())) {
        FinishSwing(frame, container);
        return CombatFsmIdle::CheckAndInIdle(frame, c);
    }
    return CombatState::Attack;
}

int32_t GetPostRock(const std::vector<int32_t>& harmTicks) {
    int32_t last = 0;
    for (int32_t tick : harmTicks) last = std::max(last, tick);
    return last;
}

void Attack(Frame& frame, const CombatCharacter& c, const WeaponData& weaponData, bool isAttackFirstTick) {
    if (!IsSingle(weaponData) && InputSystem::IsGiven(c.Avatar->Act)) c.Weapon->WeaponDirection = c.Avatar->Act;
    FixedNum range = WeaponConfig::GetRange(frame, c.Entity), angle = WeaponConfig::GetAngle(frame, c.Entity);
    WeaponInst weapon = WeaponUtils::Weapon(*c.Weapon); // copied: state graphs may change the slot during the attack
    int32_t need = WeaponConfig::GetNeedBulletCount(weapon);
    if (isAttackFirstTick && weapon.BulletNum < need) {
        SimLog::Error("CombatFsmAttack__Attack__Bullet__NotEnough__{0}__{1}", weapon.BulletNum, weapon.WeaponId);
        return;
    }
    if (weaponData.AttackType == AttackType::Other) {
        OtherAttack(frame, c.Entity, weaponData, range, angle, weapon);
        KdaRecordSystem::AddWeaponAttack(frame, c.Entity, weaponData.Id);
    } else if (weaponData.AttackType == AttackType::Bullet) {
        CreateBullet(frame, c.Entity, weaponData, range, angle, weapon);
    }
    if (isAttackFirstTick && need > 0) {
        weapon.BulletNum -= need;
        // The attack's state graphs may have removed the weapon: don't put it back.
        if (WeaponUtils::Weapon(*c.Weapon, weapon.Index).WeaponId == weapon.WeaponId)
            WeaponUtils::UpdateWeapon(frame, c.Entity, weapon);
        PushEvent<EventConsumeBullet>(frame, c.Entity);
    }
    PushEvent<EventOnAttack>(frame, c.Entity);
    SdAttackEvent::ExecuteEvent(frame, c.Entity, {});
}

bool CreateBullet(Frame& frame, EntityHandle entity, const WeaponData& weaponData, FixedNum range, FixedNum angle,
                  const WeaponInst& weaponInst) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    HarmInfo harm = CombatUtils::CreateHarm(frame, entity, weaponInst.HarmVal, HarmSource::Weapon, false,
                                            weaponData.WeaponHarmType);

    // The spread is divided into sectors; the weapon's Scatters give the sector of each successive shot.
    FixedNum spread = Spread(container, weaponInst);
    int32_t sectors = std::max(1, int32_t(weaponData.Scatters.size()));
    container.LastScatterIndex = (container.LastScatterIndex + 1) % sectors;
    FixedNum sector = spread * 2 / sectors;
    int32_t place = weaponData.Scatters.empty() ? 0 : weaponData.Scatters[size_t(container.LastScatterIndex)];
    FixedNum offset = sector * place + RandomOf(frame, entity).Next(0, sector) - spread;

    FixedVector3 start = LaunchPoint(frame, entity, weaponData, weaponInst, WeaponShots::GetBulletPreV2(frame, entity));
    FixedVector2 direction = container.WeaponDirection;
    if (const Pose3D* target = frame.TryGet<Pose3D>(container.AssistTarget))
        direction = (target->Position - start).XZ().Normalized();
    if (!InputSystem::IsGiven(direction)) direction = TransformUtils::Forward(frame, entity);
    TransformUtils::Rotation(frame, entity, direction);
    container.WeaponDirection = container.LastAttackDirection = direction;

    const int32_t pellets = weaponData.BallisticNum < 2 ? 1 : weaponData.BallisticNum;
    FixedNum first = pellets == 1 ? FixedNum() : -angle / 2, between = angle / (pellets - 1);
    for (int32_t i = 0; i < pellets; ++i) {
        int32_t harmKey = weaponData.RepetitionHarm ? 0 : frame.Number() * 10 + container.CurIndex + i;
        WeaponShots::GenerateBullet(frame, {.Shooter = entity,
                                            .WeaponId = weaponInst.WeaponId,
                                            .BulletId = weaponInst.SkinId,
                                            .Index = weaponInst.Index,
                                            .Speed = weaponInst.BulletSpeed,
                                            .Width = weaponInst.BulletWidth,
                                            .RepelForce = weaponInst.RepelForce,
                                            .HarmInfo = harm,
                                            .Angle = first + between * i + offset,
                                            .Direction = direction,
                                            .StartPoint = start,
                                            .IsPenetrate = weaponData.IsPenetrate,
                                            .HarmKey = harmKey,
                                            .Range = range,
                                            .BulletGraphId = weaponData.BulletGraphId,
                                            .CauseHarm = weaponData.BulletCauseHarm,
                                            .IsPenetrateWall = weaponData.IsPenetrateWall});
        KdaRecordSystem::AddWeaponAttack(frame, entity, weaponData.Id);
    }
    WeaponSystem::AddAttackOffsetAngle(frame, entity);
    WeaponUtils::MarkGunSound(frame, entity, {});
    Reveal(frame, entity);
    return true;
}

bool OtherAttack(Frame& frame, EntityHandle entity, const WeaponData& weaponData, FixedNum range, FixedNum angle,
                 const WeaponInst& weaponInst) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    HarmInfo harm = CombatUtils::CreateHarm(frame, entity, weaponInst.HarmVal, HarmSource::Weapon, false,
                                            weaponData.WeaponHarmType);
    FixedNum spread = Spread(container, weaponInst);
    FixedNum offset = RandomOf(frame, entity).Next(-spread, spread);
    FixedVector3 start = LaunchPoint(frame, entity, weaponData, weaponInst);
    FixedVector2 direction = container.WeaponDirection;
    if (!InputSystem::IsGiven(direction)) direction = TransformUtils::Forward(frame, entity);
    container.WeaponDirection = container.LastAttackDirection = direction;
    SdOnOtherAttackEvent::ExecuteEvent(frame, entity, range, angle, weaponInst.BulletWidth,
                                       CombatUtils::GetDirection(offset, direction), harm, start, weaponInst.RepelForce,
                                       weaponData.Id, container.AimTime > 0);
    WeaponSystem::AddAttackOffsetAngle(frame, entity);
    Reveal(frame, entity);
    return true;
}

} // namespace sim::CombatFsmAttack
