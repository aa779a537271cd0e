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
    Simple, // along X and Z, added up
    Real
};
ENUM_NAMES(DistanceType, Simple, Real)
enum class AttackRangeType : int32_t { Ability, Tactical, CurrentWeapon, AnotherWeapon };
ENUM_NAMES(AttackRangeType, Ability, Tactical, CurrentWeapon, AnotherWeapon)
enum class CalcType : uint8_t { Fixed, Ratio };
ENUM_NAMES(CalcType, Fixed, Ratio)

// Sets of harm sources: bit n - 1 stands for source n.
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
using ECombatState = ICombatState; // as the bots' questions call it

// What a character does and can do, whoever steers it. A missing component gives the neutral answer; a distance that
// can't be measured is FixedNum::Max(). isShowLog: tells the bots' log.
namespace AvatarEx {

// The input that steers the entity: an AI's, else its player's. link: the entity's; null: none. Null: nobody steers it.
Input* GetPLayerInput(ThreadFrameView frame, EntityHandle entity, const InputLink* link);
// The first command of that class that drives the entity in this tick: a bot's own where an AI steers, else its
// player's. Null: none. What a player sent, whoever steers: commands/command.h.
const CommandBase* GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId);
void SetAIMoveEnable(ThreadFrameView frame, EntityHandle entity, bool enable);
bool GetAIMoveEnable(ThreadFrameView frame, EntityHandle entity);
bool SendAICommandAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                         FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog);
void CastSpellToTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target);

bool IsEntityInBattle(ThreadFrameView frame, EntityHandle entity);
CombatState GetEntityCombatState(ThreadFrameView frame, EntityHandle entity); // Any: it has none
int32_t GetAvatarId(ThreadFrameView frame, EntityHandle entity);
int32_t GetBirthAreaId(ThreadFrameView frame, EntityHandle entity);
bool CheckAvatarInGrass(ThreadFrameView frame, EntityHandle entity);
FixedVector3 GetAvatarLastFovPos(ThreadFrameView frame, EntityHandle entity); // where it last saw whom it is after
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
FixedNum GetAvatarProperties(ThreadFrameView frame, EntityHandle entity, PropertyType type); // ReplyHealth: the most

void SetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state, bool value);
void ResetGOAPState(ThreadFrameView frame, EntityHandle entity, EWorldState state);
bool HasBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);

bool CheckCastSpell(ThreadFrameView frame, EntityHandle self); // may a bot cast its ability now
FixedNum GetAvatarAttackRange(ThreadFrameView frame, EntityHandle entity, AttackRangeType attackRangeType);
// The first form takes the very edge in, the second leaves it out. An NPC has a range of its own.
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target,
                              AttackRangeType attackRangeType);
bool CheckAvatarInAttackRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                              WeaponHoldType holdType);
bool CheckTargetCanAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, DistanceType distanceType,
                          WeaponHoldType holdType);
// On the ground. Never farther than 2 along X and Z together, whatever dist says.
bool CheckArrivedPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 pos, FixedNum dist, bool isShowLog);
// Whether the last harm came from one of the sources, at most that many ticks ago.
bool CheckReceiveHarm(ThreadFrameView frame, EntityHandle entity, int32_t vaild, EHarmSource source, bool isShowLog);
// Turns it a step further. False: it looks there already, or can't turn.
bool RotateToDir(ThreadFrameView frame, EntityHandle entity, FixedVector2 dir, int32_t source = 0);

// Where to shoot to hit a target on its way. precision: 0 to 100, which misses nothing; maxOffset: the most it misses
// by, and maxRotate: the most it turns, in degrees. Zero: no direction.
FixedVector2 PrecomputeAttackDir(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                                 FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog);
FixedVector2 PrecomputeAttackDir(ThreadFrameView frame, EntityHandle self, FixedVector2 selfPos, FixedVector2 targetPos,
                                 FixedVector2 targetMoveDir, FixedNum targetMoveSpeed, FixedNum bulletMoveSpeed);
bool CheckHitTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, bool isShowLog); // no wall between
// The nearest enemy that it can perceive; none: nobody.
EntityHandle GetNearestAvatar(ThreadFrameView frame, EntityHandle self, FixedNum range, DistanceType distanceType,
                              StealthType stealthType, PeculiarType peculiarType, bool isShowLog);
bool CheckInRectRange(FixedVector3 pos, FixedVector3 center, FixedVector3 size); // along the world's X and Z
bool CheckInRectRange(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size, bool isShowLog);

// Places to go to. correct: not outside the poison circle.
FixedVector3 GetNearTargetPosition(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum ratio,
                                   FixedNum randomRange);
// Beside or behind the target, seen along a sampled line. envEntity: what the bot perceives of the target.
FixedVector3 GetAttackTargetPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, CalcType calcType,
                                FixedVector3 sampleStart, FixedVector3 sampleEnd, FixedNum value, FixedNum randomRange,
                                const EnvEntity& envEntity, bool isShowLog);
FixedVector3 GetSafeRangeDir(ThreadFrameView frame, EntityHandle entity, FixedNum radius); // away from other avatars
FixedVector3 GetSafeRangePos(ThreadFrameView frame, EntityHandle entity, FixedNum radius, FixedNum distance,
                             FixedNum range);
// Around the target; the second form in a ring.
FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum range,
                                bool correct, bool isShowLog);
FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum minRange,
                                FixedNum maxRange, bool correct, bool isShowLog);
// Around pos, or the entity when that is zero.
FixedVector3 GetNearestGrass(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedVector3 pos, bool random);

} // namespace AvatarEx
} // namespace sim
