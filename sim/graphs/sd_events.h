#pragma once
#include <string_view>
#include <vector>

#include "sim/model/core.h"

// Events of a battle, sent to the state graphs of an entity: the first one among the parameters, unless a comment says
// otherwise. A call runs the chains that begin with the event before it returns. For an entity without such nodes, it
// only costs a look-up. From 300 ticks after its death on, a character only gets its rebirth event, events with
// isForce, and those sent to a single graph instance, as for buffs. Simulation thread only.
namespace sim {

struct BuffInst;
struct DeleteFlyerData;
struct HarmInfo;
enum class AIEvent : uint8_t;
enum class CombatState : int32_t;
enum class GameStatus : int32_t;
enum class ReplenishBloodState : int32_t;
enum class SwitchWeaponType : int32_t;

#define SD_EVENT(Name, Function, ...)                       \
    namespace Name {                                        \
    void Function(Frame& frame __VA_OPT__(, ) __VA_ARGS__); \
    }

// The match. SdGameStatusEvent is sent to every entity that has state graphs.
SD_EVENT(SdGameStatusEvent, ExecuteEvent, GameStatus type)
SD_EVENT(SdGameStatusEvent, ExecuteOtherEvent, int32_t tempValue) // 1: ban waiting ended, 2: one team left, 3: none
// key: KeyName of the nodes. isForce: also on a dead entity.
SD_EVENT(SdGameEvent, ExecuteEvent, EntityHandle entity, std::string_view key, bool isForce)
SD_EVENT(OnChallengeStartEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(OnChallengeStateChangeEvent, ExecuteEvent, EntityHandle entity, int32_t state)
SD_EVENT(OnNewbieStateChangeEvent, ExecuteEvent, EntityHandle entity, int32_t state)
SD_EVENT(OnNewbieTipClickEvent, ExecuteEvent, EntityHandle entity, int32_t textKey)
SD_EVENT(SdRewardTargetEvent, On, EntityHandle entity)
SD_EVENT(SdOnBanFruitChange, ExecuteEvent, EntityHandle entity, bool isBan)

// Abilities and buffs.
SD_EVENT(SdAbilityStartEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdAbilityUpdateEvent, ExecuteEvent, EntityHandle entity, bool isFirst)
// Also makes a bot search its path again.
SD_EVENT(SdAbilityEndEvent, ExecuteEvent, EntityHandle entity, bool isInterruptEnd)
SD_EVENT(SdAbilityEnterCDEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdAbilityLayerChangeEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdEnhancedCardChangeEvent, ExecuteEvent, EntityHandle entity, int32_t instId, bool isAdd)
SD_EVENT(SdAddBuffToEvent, On, EntityHandle source, int32_t buffId, EntityHandle target)
SD_EVENT(SdAddedBuffRemoveEvent, On, EntityHandle source, int32_t buffId, EntityHandle target)
// Sent to the buff's own graph instance on its holder. Returns false if that doesn't run, or the graph table doesn't
// list the event.
#define SD_BUFF_EVENT(Name)                                              \
    namespace Name {                                                     \
    bool ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff); \
    }
SD_BUFF_EVENT(SdBuffAddEvent)
SD_BUFF_EVENT(SdBuffRefreshEvent)
SD_BUFF_EVENT(SdBuffSuperpositionEvent)
SD_BUFF_EVENT(SdBuffUpdateEvent)
SD_BUFF_EVENT(SdBuffRemoveEvent)
#undef SD_BUFF_EVENT

// Attacks and hits.
SD_EVENT(SdAttackEvent, ExecuteEvent, EntityHandle entity, EntityHandle target)
SD_EVENT(SdPrepareAttackEvent, PrepareAttack, EntityHandle entity, EntityHandle target, AIEvent aiEvent)
SD_EVENT(SdOnMeleeAttackEvent, ExecuteEvent, EntityHandle entity, int32_t weaponId, FixedVector2 direction,
         bool isChargeAttack)
SD_EVENT(SdOnOtherAttackEvent, ExecuteEvent, EntityHandle entity, FixedNum range, FixedNum angle, FixedNum width,
         FixedVector2 direction, HarmInfo harmInfo, FixedVector3 launchPoint, FixedNum repelForce, int32_t weaponId,
         bool isChargeAttack)
SD_EVENT(SdHitEvent, ExecuteEvent, EntityHandle entity, EntityHandle target, EntityHandle projectile)
SD_EVENT(SdCommonHitEvent, ExecuteEvent, EntityHandle entity, bool isBullet, EntityHandle target, int32_t weaponId,
         bool chargeAttack, HarmInfo harmInfo, FixedVector2 direction)
SD_EVENT(SdMeleeHitEvent, ExecuteEvent, EntityHandle entity, EntityHandle target, int32_t weaponId, bool chargeAttack,
         HarmInfo harmInfo, FixedVector2 direction)
SD_EVENT(SdBeingMeleeHitEvent, ExecuteEvent, EntityHandle entity, EntityHandle source, int32_t weaponId,
         bool chargeAttack, HarmInfo harmInfo, FixedVector2 direction)
SD_EVENT(SdBeingHitEvent, ExecuteEvent, EntityHandle projectile, EntityHandle target) // sent to the target
SD_EVENT(SdCastSpellEvent, OnCastSpell, EntityHandle entity, EntityHandle target, FixedVector3 targetPos)
SD_EVENT(SdSpellObjEffectEvent, OnSpellObjEffect, EntityHandle entity, EntityHandle target, FixedVector3 targetPos)
SD_EVENT(SdThreatChanged, OnThreatChanged, EntityHandle entity, int32_t last, int32_t count)

// Damage, death and rescue.
SD_EVENT(SdReceiveHarmEvent, ExecuteEvent, EntityHandle target, EntityHandle source, HarmInfo harmInfo)
// Sent to the source.
SD_EVENT(SdSufferHarmEvent, ExecuteEvent, EntityHandle target, EntityHandle source, HarmInfo harmInfo)
SD_EVENT(SdHealthChangeEvent, Execute, EntityHandle entity, int32_t t) // 0 health, 1 reply health, 2 armour
SD_EVENT(SdBaseArmorChangeEvent, OnBaseArmorChange, EntityHandle entity)
SD_EVENT(SdKillEvent, ExecuteEvent, EntityHandle source, EntityHandle target)
SD_EVENT(SdBeingKillEvent, ExecuteEvent, EntityHandle source, EntityHandle target) // sent to the target
SD_EVENT(OnKillDamageableEvent, ExecuteEvent, EntityHandle entity, EntityHandle target)
SD_EVENT(OnFlattenTargetEvent, ExecuteEvent, EntityHandle entity, EntityHandle target)
SD_EVENT(OnAvatarRebirthEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(OnTreatedEvent, ExecuteEvent, EntityHandle entity, int32_t t) // 0 started, 1 interrupted, 2 rescued
SD_EVENT(SdReplenishBloodEvent, ExecuteEvent, EntityHandle entity, ReplenishBloodState state)

// Projectiles, thrown props and turrets.
SD_EVENT(SdBulletHitEvent, ExecuteEvent, EntityHandle bullet)
SD_EVENT(SdBulletRemoveEvent, ExecuteEvent, EntityHandle initiator, EntityHandle bullet)
SD_EVENT(SdConsumePlayerPenetrateBulletEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdConsumeWallPenetrateBulletEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdMissileFindTargetEvent, ExecuteEvent, EntityHandle missile)
SD_EVENT(SdMissileLostTargetEvent, ExecuteEvent, EntityHandle missile)
SD_EVENT(SdMissileBlastEvent, ExecuteEvent, EntityHandle missile)
SD_EVENT(OnSdUseTacEvent, ExecuteEvent, EntityHandle entity, int32_t id, FixedVector3 point, FixedVector3 forward,
         int32_t volLeft, EntityHandle createdEntity)
SD_EVENT(SdTacLandingEvent, ExecuteEvent, EntityHandle tac)
SD_EVENT(SdTacBlastEvent, ExecuteEvent, EntityHandle tac)
SD_EVENT(SdTurretUpdateEvent, ExecuteEvent, EntityHandle turret)

// Combat states, weapons, movement and transfers.
SD_EVENT(SdFsmStateChangeEvent, ExecuteEvent, EntityHandle entity, CombatState previousState, CombatState state)
SD_EVENT(SdFsmStateChange2Event, ExecuteEvent, EntityHandle entity, CombatState previousState, CombatState state)
SD_EVENT(SdFamStateChange3Event, ExecuteEvent, EntityHandle entity, CombatState previousState, CombatState state)
SD_EVENT(SdInBattleEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdOutBattleEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdSwitchWeaponEvent, ExecuteEvent, EntityHandle entity, int32_t weaponId, SwitchWeaponType type)
SD_EVENT(SdSwitchWeapon2Event, ExecuteEvent, EntityHandle entity, int32_t weaponId, SwitchWeaponType type)
SD_EVENT(OnSdReloadEndEvent, OnReloadEnd, EntityHandle entity)
SD_EVENT(SdInRunningEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdOutRunningEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdOnDragMoveJoystickEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdOnNormalMoveEvent, On, EntityHandle entity)
SD_EVENT(SdOnMoveEvent, ExecuteEvent, EntityHandle entity, FixedNum speed)
SD_EVENT(OnStillnessStartEvent, OnStillnessStart, EntityHandle entity)
SD_EVENT(OnStillnessEvent, OnStillness, EntityHandle entity)
SD_EVENT(OnStillnessEndEvent, OnStillnessEnd, EntityHandle entity)
SD_EVENT(SdTransferStartEvent, ExecuteEvent, EntityHandle entity, int32_t type)
SD_EVENT(SdTransferStopEvent, ExecuteEvent, EntityHandle entity, int32_t type)
SD_EVENT(SdTransferEndEvent, ExecuteEvent, EntityHandle entity, int32_t type)
SD_EVENT(SdBeingTransferEvent, ExecuteEvent, EntityHandle entity, int32_t sId)

// Visibility, models and parameters.
SD_EVENT(SdEnterGrasslandEvent, OnEnterGrassland, EntityHandle entity, int32_t enterEffectId)
SD_EVENT(SdOutGrasslandEvent, OnOutGrassland, EntityHandle entity)
SD_EVENT(SdInvisibleChangeEvent, ExecuteEvent, EntityHandle entity)
SD_EVENT(SdInPeculiarStateEvent, OnInPeculiarState, EntityHandle entity)
SD_EVENT(SdOutPeculiarStateEvent, OnOutPeculiarState, EntityHandle entity)
SD_EVENT(SdOnParamTimeEnd, OnParamTimeEnd, EntityHandle entity)
SD_EVENT(OnSdModelChangeEvent, ExecuteEvent, EntityHandle entity, std::string_view key)
SD_EVENT(OnSdModelResetEvent, ExecuteEvent, EntityHandle entity, std::string_view key)
SD_EVENT(SdOnEntityInstantiatedEvent, ExecuteEvent, EntityHandle entity)

// Interactables and props.
SD_EVENT(OnScoutEvent, ExecuteEvent, EntityHandle entity, EntityHandle source, int32_t key, FixedVector3 v3)
SD_EVENT(OnScoutTargetsEvent, ExecuteEvent, EntityHandle source, const std::vector<EntityHandle>& list, int32_t key,
         FixedVector3 v3)
SD_EVENT(SdOnCastingEnd, On, EntityHandle entity, int32_t id, bool isFinish)
SD_EVENT(OnAddDeleteFlyerEvent, ExecuteEvent, EntityHandle entity, DeleteFlyerData data, bool isRefresh)
SD_EVENT(OnDeleteFlyerEvent, ExecuteEvent, EntityHandle entity, EntityHandle target, FixedVector3 v3,
         DeleteFlyerData data)
SD_EVENT(OnRemoveDeleteFlyerEvent, ExecuteEvent, EntityHandle entity, DeleteFlyerData data)
SD_EVENT(OnPickPropEvent, ExecuteEvent, EntityHandle entity, int32_t id, int32_t level)
SD_EVENT(OnStealPropEvent, ExecuteEvent, EntityHandle entity, int32_t id)

#undef SD_EVENT

} // namespace sim
