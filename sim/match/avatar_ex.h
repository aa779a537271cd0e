#pragma once
#include "common/enum_names.h"
#include "sim/model/combat_state.h"
#include "sim/model/core.h"
#include "sim/model/enum_flags.h"
#include "sim/model/goap_agent.h"
#include "sim/model/perception.h"

namespace lockstep {
class CommandBase;
}
namespace sim {

struct EnvEntity;
struct Input;
struct InputLink;
enum class WeaponHoldType : uint8_t;

enum class PropertyType : uint8_t {
    Health,
    Armor,
    HealthRatio,
    ArmorRatio,
    Rage,
    MoveSpeed,
    ReplyHealth,
    ReplyHealthRatio
};
ENUM_NAMES(PropertyType, Health, Armor, HealthRatio, ArmorRatio, Rage, MoveSpeed, ReplyHealth, ReplyHealthRatio)
enum class DistanceType : uint8_t {
    Simple, // sum of the distances along X and Z
    Real
};
ENUM_NAMES(DistanceType, Simple, Real)
enum class AttackRangeType : int32_t { Ability, Tactical, CurrentWeapon, AnotherWeapon };
ENUM_NAMES(AttackRangeType, Ability, Tactical, CurrentWeapon, AnotherWeapon)
enum class CalcType : uint8_t { Fixed, Ratio };
ENUM_NAMES(CalcType, Fixed, Ratio)

// Set of damage sources: bit n - 1 stands for source n.
enum class EHarmSource : uint8_t {
    None = 0,
    Weapon = 1,
    ShortWeapon = 2,
    Ability = 4,
    Buff = 8,
    Poison = 16,
    TacticalProp = 32,
    Base = 64,
    Npc = 128,
    All = 255
};
ENUM_NAMES(EHarmSource, None, Weapon, ShortWeapon, Ability, Buff, Poison, TacticalProp, Base, Npc, All)
SIM_FLAGS(EHarmSource)
using ECombatState = ICombatState; // name used by the bots' functions

// Queries and actions on a character, whether a player or a bot controls it. If a component is missing, the result is
// neutral (zero or false), and a distance is FixedNum::Max(). isShowLog: writes to the bots' log.
namespace AvatarEx {

// The input that controls the entity: the AI's or its player's. link: the entity's component, can be null. Returns null
// if nothing controls the entity.
Input* GetPLayerInput(ThreadFrameView frame, EntityHandle entity, const InputLink* link);
// The first command of the class that applies to the entity in this tick: the bot's own if an AI controls the entity,
// else its player's. Null: none. For player commands regardless of the AI see commands/command.h.
const CommandBase* GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId);
void SetAIMoveEnable(ThreadFrameView frame, EntityHandle entity, bool enable);
bool GetAIMoveEnable(ThreadFrameView frame, EntityHandle entity);
bool SendAICommandAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                         FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog);
void CastSpellToTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target);

bool IsEntityInBattle(ThreadFrameView frame, EntityHandle entity);
CombatState GetEntityCombatState(ThreadFrameView frame, EntityHandle entity); // Any: no combat state
int32_t GetAvatarId(ThreadFrameView frame, EntityHandle entity);
int32_t GetBirthAreaId(ThreadFrameView frame, EntityHandle entity);
bool CheckAvatarInGrass(ThreadFrameView frame, EntityHandle entity);
FixedVector3 GetAvatarLastFovPos(ThreadFrameView frame, EntityHandle entity); // last seen position of its target
FixedVector3 GetShotPos(ThreadFrameView frame, EntityHandle entity, bool random);

FixedNum CalcDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target);
FixedNum CalcSimpleDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target);
FixedNum CalcSqrDistanceToEntity(ThreadFrameView frame, EntityHandle self, EntityHandle target);
FixedNum CalcDistanceToPos(ThreadFrameView frame, EntityHandle self, FixedVector3 pos);

FixedNum GetAvatarCurHealth(ThreadFrameView frame, EntityHandle entity);
int32_t GetAvatarMaxHealth(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarHealthRatio(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarCurReplyHealth(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarMaxReplyHealth(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarReplyHealthRatio(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarRage(ThreadFrameView frame, EntityHandle entity);
FixedNum GetAvatarMoveSpeed(ThreadFrameView frame, EntityHandle entity);
bool SetMoveSpeed(ThreadFrameView frame, EntityHandle entity, FixedNum speed);
// The current value; for ReplyHealth the maximum. 0 for Armor, ArmorRatio and Rage.
FixedNum GetAvatarProperties(ThreadFrameView frame, EntityHandle entity, PropertyType type);

void SetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state, bool value);
void ResetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state);
bool HasBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);

bool CheckCastSpell(ThreadFrameView frame, EntityHandle self); // whether a bot can cast its ability now
FixedNum GetAvatarAttackRange(ThreadFrameView frame, EntityHandle entity, AttackRangeType attackRangeType);
// Includes the exact edge of the range.
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target,
                              AttackRangeType attackRangeType);
// Excludes the exact edge of the range. For an NPC, its own range applies instead of a weapon's.
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                              WeaponHoldType holdType);
bool CheckTargetCanAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                          WeaponHoldType holdType);
// Whether the horizontal distance is within dist. Always false if |X| + |Z| is 2 or more.
bool CheckArrivedPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 pos, FixedNum dist, bool isShowLog);
// Whether the last damage came from one of the sources, within the last `vaild` ticks.
bool CheckReceiveHarm(ThreadFrameView frame, EntityHandle entity, int32_t vaild, EHarmSource source, bool isShowLog);
// Rotates the entity one step towards dir. Returns false if it already faces dir or can't rotate.
bool RotateToDir(ThreadFrameView frame, EntityHandle entity, FixedVector2 dir, int32_t source = 0);

// Aim direction that leads a moving target. precision: 0 to 100, where 100 is exact; maxOffset: maximum error and
// maxRotate: maximum turn, both in degrees. Returns zero if there is no direction.
FixedVector2 PrecomputeAttackDir(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                                 FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog);
FixedVector2 PrecomputeAttackDir(ThreadFrameView frame, EntityHandle self, FixedVector2 selfPos, FixedVector2 targetPos,
                                 FixedVector2 targetMoveDir, FixedNum targetMoveSpeed, FixedNum bulletMoveSpeed);
// Whether no wall blocks the line of fire from self to target.
bool CheckHitTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, bool isShowLog);
// The nearest enemy that the character can perceive; a null handle if there is none.
EntityHandle GetNearestAvatar(ThreadFrameView frame, EntityHandle self, FixedNum range, DistanceType distanceType,
                              StealthType stealthType, PeculiarType peculiarType, bool isShowLog);
// The rectangle is aligned to the world's X and Z axes.
bool CheckInRectRange(FixedVector3 pos, FixedVector3 center, FixedVector3 size);
bool CheckInRectRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size, bool isShowLog);

// Positions for a bot to move to. correct: keeps the position out of the poison.
FixedVector3 GetNearTargetPosition(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum ratio,
                                   FixedNum randomRange);
// A position beside or behind the target, relative to the sampled line. envEntity: the bot's perception of the target.
FixedVector3 GetAttackTargetPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, CalcType calcType,
                                FixedVector3 sampleStart, FixedVector3 sampleEnd, FixedNum value, FixedNum randomRange,
                                const EnvEntity& envEntity, bool isShowLog);
// Direction away from other avatars.
FixedVector3 GetSafeRangeDir(ThreadFrameView frame, EntityHandle entity, FixedNum radius);
FixedVector3 GetSafeRangePos(ThreadFrameView frame, EntityHandle entity, FixedNum radius, FixedNum distance,
                             FixedNum range);
// A random position around the target; the second overload limits it to a ring.
FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum range,
                                bool correct, bool isShowLog);
FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum minRange,
                                FixedNum maxRange, bool correct, bool isShowLog);
// Position of a grassland near pos, or near the entity if pos is zero.
FixedVector3 GetNearestGrass(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedVector3 pos, bool random);

} // namespace AvatarEx
} // namespace sim
