#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Every enumeration of the data model. Their values are stored, sent and written into tables.
namespace sim {

// For sets of flags: | & ~ and HasFlag(set, flag), true when every bit of flag is set.
#define SIM_FLAGS(E)                                                                                   \
    constexpr E operator|(E a, E b) { return E(static_cast<uint32_t>(a) | static_cast<uint32_t>(b)); } \
    constexpr E operator&(E a, E b) { return E(static_cast<uint32_t>(a) & static_cast<uint32_t>(b)); } \
    constexpr E operator~(E a) { return E(~static_cast<uint32_t>(a)); }                                \
    constexpr E& operator|=(E& a, E b) { return a = a | b; }                                           \
    constexpr E& operator&=(E& a, E b) { return a = a & b; }                                           \
    constexpr bool HasFlag(E set, E flag) { return (set & flag) == flag; }

// The match. The status follows from the phase ticks and is stored nowhere.
enum class GameStatus : int32_t {
    UnInit = 0,
    Matching = 100,
    Waiting = 200,
    BanInteracting = 500,
    Gaming = 600,
    End = 700
};
ENUM_NAMES(GameStatus, UnInit, Matching, Waiting, BanInteracting, Gaming, End)
enum class GameModel : int32_t { Battle = 0, Reward = 2, Challenge = 3, Versus = 4, AITraining = 100 };
ENUM_NAMES(GameModel, Battle, Reward, Challenge, Versus, AITraining)
enum class RebirthType : int32_t { None, Random, Fixed, SafeRandom, Initial };
ENUM_NAMES(RebirthType, None, Random, Fixed, SafeRandom, Initial)

// Input: what the attack control is used for.
enum class InputType : int32_t { Invalid, Attack, Prop, Ability };
ENUM_NAMES(InputType, Invalid, Attack, Prop, Ability)

// Combat.
enum class CombatState : int32_t {
    Any = -1, // any of them; never a state
    Idle,
    Aim,
    Attack,
    Reload,
    Throwing,
    Switch,
    ReplenishBlood,
    Pick,
    Spell,
    Fall, // downed, waits for rescue
    Death,
    PreSpell, // aims the ability
    Ghost,
};
ENUM_NAMES(CombatState, Any, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Pick, Spell, Fall, Death,
           PreSpell, Ghost)
enum class HarmSource : int32_t { Any, Weapon, ShortWeapon, Ability, Buff, Poison, TacticalProp, Base, Npc };
ENUM_NAMES(HarmSource, Any, Weapon, ShortWeapon, Ability, Buff, Poison, TacticalProp, Base, Npc)
enum class WeaponHarmType : int32_t { Default, Melee, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun, SpecialGun };
ENUM_NAMES(WeaponHarmType, Default, Melee, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun, SpecialGun)
enum class RecoverSource : int32_t { Any, Drug, Skill, Buff, Base };
ENUM_NAMES(RecoverSource, Any, Drug, Skill, Buff, Base)
enum class RecoverType : int32_t { Health, Armor, FallHealth, BaseArmor, Vigor, GhostHealth, ReplyHealth };
ENUM_NAMES(RecoverType, Health, Armor, FallHealth, BaseArmor, Vigor, GhostHealth, ReplyHealth)
enum class ProjectileRemoveType : int32_t { OutOfRange, Hit };
ENUM_NAMES(ProjectileRemoveType, OutOfRange, Hit)
enum class BuffReplaceType : uint8_t {
    Refresh,
    Parallel,
    Superposition,
    Forbidden
}; // the same buff from the same source again
ENUM_NAMES(BuffReplaceType, Refresh, Parallel, Superposition, Forbidden)
enum class FilterType : int32_t { Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost };
ENUM_NAMES(FilterType, Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost)
enum class SpellStatus : uint8_t { Pause, Notice, Running, Effect, Finish };
ENUM_NAMES(SpellStatus, Pause, Notice, Running, Effect, Finish)

// Sets of combat states: bit n stands for state n.
enum class ICombatState : int32_t {
    None = 0,
    Idle = 1 << 0,
    Aim = 1 << 1,
    Attack = 1 << 2,
    Reload = 1 << 3,
    Throwing = 1 << 4,
    Switch = 1 << 5,
    ReplenishBlood = 1 << 6,
    Pick = 1 << 7,
    Spell = 1 << 8,
    Fall = 1 << 9,
    Death = 1 << 10,
    PreSpell = 1 << 11,
    Ghost = 1 << 12,
};
ENUM_NAMES(ICombatState, None, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Pick, Spell, Fall, Death,
           PreSpell, Ghost)
SIM_FLAGS(ICombatState)
inline bool InState(ICombatState states, CombatState state) { // Any is in none
    return state >= CombatState::Idle && state <= CombatState::Ghost && HasFlag(states, ICombatState(1 << int(state)));
}
enum class SwitchWeaponType : int32_t { In, Out };
ENUM_NAMES(SwitchWeaponType, In, Out)
enum class ReplenishBloodState : int32_t { Start, Success, End };
ENUM_NAMES(ReplenishBloodState, Start, Success, End)
// How state graphs and buffs compare: equal, less, greater, less or equal, greater or equal, not equal.
enum class SdBranchOp : int32_t { E, LT, GT, LTE, GTE, NOE };
ENUM_NAMES(SdBranchOp, E, LT, GT, LTE, GTE, NOE)

// Characters and what stands around.
enum class BotType : uint8_t { None, GOAP, Training };
ENUM_NAMES(BotType, None, GOAP, Training)
enum class ControlType : int32_t { None, Repel, ForcedMove };
ENUM_NAMES(ControlType, None, Repel, ForcedMove)
enum class ForbiddenType : int32_t {
    All,
    Move,
    Rotate,
    Aim,
    Attack,
    ReloadBullet,
    SwitchWeapon,
    ActiveSkills,
    PassiveSkills,
    ReplenishBlood,
    UseTacticalProp,
    Pick,
};
ENUM_NAMES(ForbiddenType, All, Move, Rotate, Aim, Attack, ReloadBullet, SwitchWeapon, ActiveSkills, PassiveSkills,
           ReplenishBlood, UseTacticalProp, Pick)
enum class ModelType : int32_t { TacticalProp, Ability, Bullet };
ENUM_NAMES(ModelType, TacticalProp, Ability, Bullet)
enum class ObstacleType : int32_t { Default, Damageable, Role, Wall, Npc };
ENUM_NAMES(ObstacleType, Default, Damageable, Role, Wall, Npc)
enum class PropType : int32_t {
    Any = -1,
    Weapon = 0,
    Tactical = 2,
    BulletBag = 4,
    BloodBottleVolume = 6,
    TacVolume = 7
};
ENUM_NAMES(PropType, Any, Weapon, Tactical, BulletBag, BloodBottleVolume, TacVolume)

// Bots.
enum class AvatarAIType : uint8_t {
    None,
    Unmanaged, // a person
    Managed,   // a person's character, steered by the AI
    GOAP,      // a bot
    Training,
};
ENUM_NAMES(AvatarAIType, None, Unmanaged, Managed, GOAP, Training)
enum class AICommandType : uint8_t {
    None,
    Attack,
    Spell,
    PickProp,
    ReplenishBlood,
    Reload,
    Switch,
    GameEvent,
    TacticalPropUse
};
ENUM_NAMES(AICommandType, None, Attack, Spell, PickProp, ReplenishBlood, Reload, Switch, GameEvent, TacticalPropUse)
enum class AIEvent : uint8_t { None = 0, PreAttack = 1, Attack = 2, Spell = 4, RemoveEntity = 128 };
ENUM_NAMES(AIEvent, None, PreAttack, Attack, Spell, RemoveEntity)
enum class GameEventType : uint8_t { CancelPeculiarState = 1 };
ENUM_NAMES(GameEventType, CancelPeculiarState)
enum class EWorldState : uint32_t {
    None = 0,
    Idle = 1u << 0,
    DefeatTarget = 1u << 1,
    InAttackRange = 1u << 2,
    InPickRange = 1u << 3,
    InSafeRange = 1u << 4,
    InHealth = 1u << 5,
    InSpellRange = 1u << 6,
    CastSpell = 1u << 7,
    CollectDone = 1u << 8,
    InSafeArea = 1u << 9,
    RandomMoveDone = 1u << 10,
    ReloadDone = 1u << 11,
    SwitchDone = 1u << 12,
    AimDone = 1u << 13,
    UseTacticalProp = 1u << 14,
    AmbushDone = 1u << 15,
    State16 = 1u << 16,
    State17 = 1u << 17,
    State18 = 1u << 18,
    State19 = 1u << 19,
    State20 = 1u << 20,
    State21 = 1u << 21,
    State22 = 1u << 22,
    State23 = 1u << 23,
    State24 = 1u << 24,
    State25 = 1u << 25,
    State26 = 1u << 26,
    State27 = 1u << 27,
    State28 = 1u << 28,
    State29 = 1u << 29,
    Patrol = 1u << 30,
    Death = 1u << 31,
};
ENUM_NAMES(EWorldState, None, Idle, DefeatTarget, InAttackRange, InPickRange, InSafeRange, InHealth, InSpellRange,
           CastSpell, CollectDone, InSafeArea, RandomMoveDone, ReloadDone, SwitchDone, AimDone, UseTacticalProp,
           AmbushDone, State16, State17, State18, State19, State20, State21, State22, State23, State24, State25,
           State26, State27, State28, State29, Patrol, Death)
SIM_FLAGS(EWorldState)

// Perception.
enum class OverlapType : uint8_t { Sphere, Box };
ENUM_NAMES(OverlapType, Sphere, Box)
enum class ECollectPropType : uint8_t {
    None = 0,
    Weapon = 1,
    Armor = 2,
    TacticalProp = 4,
    EnhancedCard = 8,
    BulletBag = 16,
    BloodBottle = 32,
    BloodBottleVolume = 64,
    TacVolume = 128,
    All = 255,
};
ENUM_NAMES(ECollectPropType, None, Weapon, Armor, TacticalProp, EnhancedCard, BulletBag, BloodBottle, BloodBottleVolume,
           TacVolume, All)
SIM_FLAGS(ECollectPropType)
enum class PropBoxState : uint8_t { None = 0, Unopened = 1, Opened = 2, All = 3 };
ENUM_NAMES(PropBoxState, None, Unopened, Opened, All)
SIM_FLAGS(PropBoxState)
enum class StealthType : uint8_t { Default = 0, Avatar = 1, Grass = 2, All = 255 };
ENUM_NAMES(StealthType, Default, Avatar, Grass, All)
SIM_FLAGS(StealthType)
enum class PeculiarType : uint8_t { Ignore, Cancel, InState };
ENUM_NAMES(PeculiarType, Ignore, Cancel, InState)
enum class EnvWidgetType : uint8_t { Teleport, Fruit };
ENUM_NAMES(EnvWidgetType, Teleport, Fruit)

// What events tell the view.
enum class EffectEventType : int32_t { Add, Remove, Auto };
ENUM_NAMES(EffectEventType, Add, Remove, Auto)
enum class EffectVisibleType : int32_t { All, Self, Other };
ENUM_NAMES(EffectVisibleType, All, Self, Other)
// Parameters that every animator has.
enum class AcPresetFlag : int32_t {
    Idle = 1,
    Move = 2,
    Attack = 4,
    Death = 8,
    Run = 16,
    Alarm = 32,
    Spell = 64,
    Win = 128,
    Jump = 256,
    GraGun = 512
};
ENUM_NAMES(AcPresetFlag, Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun)
enum class VibrateParam : uint8_t { Preset, Custom };
ENUM_NAMES(VibrateParam, Preset, Custom)
enum class VibrateType : uint8_t {
    Selection,
    Success,
    Warning,
    Failure,
    LightImpact,
    MediumImpact,
    HeavyImpact,
    RigidImpact,
    SoftImpact,
    Simple,
};
ENUM_NAMES(VibrateType, Selection, Success, Warning, Failure, LightImpact, MediumImpact, HeavyImpact, RigidImpact,
           SoftImpact, Simple)
enum class ShakeReceiver : uint8_t { All, Self };
ENUM_NAMES(ShakeReceiver, All, Self)
enum class ShakeType : uint8_t { Random, TopBottom, LeftRight };
ENUM_NAMES(ShakeType, Random, TopBottom, LeftRight)
enum class MountPoint : int32_t { Default, Top, Middle, Bottom };
ENUM_NAMES(MountPoint, Default, Top, Middle, Bottom)

} // namespace sim
