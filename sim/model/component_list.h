#pragma once
#include "sim/model/core.h"

// The game's component types. The order fixes their ids, which must be the same on every peer. Adding, finding and
// removing a component needs only its declared name, so most files include just the records whose fields they use.
#define SIM_COMPONENTS(X)         \
    X(AIAgent, 20)                \
    X(AIBlackboardComponent, 21)  \
    X(AbilityContainer, 22)       \
    X(Avatar, 23)                 \
    X(AvatarBeTreated, 24)        \
    X(AvatarDeath, 25)            \
    X(AvatarExcludeCollision, 26) \
    X(AvatarInteraction, 27)      \
    X(AvatarInvisible, 28)        \
    X(AvatarRecover, 29)          \
    X(AvatarTacticalProp, 30)     \
    X(BTAgent, 31)                \
    X(BuffContainer, 32)          \
    X(Bullet, 33)                 \
    X(BulletHit, 34)              \
    X(CombatFsm, 35)              \
    X(CommonContainer, 36)        \
    X(CreateBulletContainer, 37)  \
    X(CreateContainer, 38)        \
    X(Damageable, 39)             \
    X(DamageableMark, 40)         \
    X(EffectContainer, 41)        \
    X(EnvInfo, 42)                \
    X(ExtraAvatar, 43)            \
    X(ExtraWeaponContainer, 44)   \
    X(FactorExcludeCollision, 45) \
    X(Falling, 46)                \
    X(FilterContainer, 47)        \
    X(Forbidden, 48)              \
    X(Fruit, 49)                  \
    X(FruitGenerator, 50)         \
    X(GOAPAgent, 51)              \
    X(GOAPData, 52)               \
    X(HFSMAgent, 53)              \
    X(InputLink, 54)              \
    X(KdaRecord, 55)              \
    X(Knapsack, 56)               \
    X(Missile, 57)                \
    X(ModelContainer, 58)         \
    X(Movable, 59)                \
    X(NodeContainer, 60)          \
    X(Npc, 61)                    \
    X(NpcElite, 62)               \
    X(Obstacle, 63)               \
    X(ParamContainer, 64)         \
    X(Patrol, 65)                 \
    X(Personalize, 66)            \
    X(PhysicsQuery, 67)           \
    X(PoisonCircle, 68)           \
    X(PropNodePicker, 69)         \
    X(QRandom, 70)                \
    X(ReplenishBlood, 71)         \
    X(RewardInfo, 72)             \
    X(Scout, 73)                  \
    X(SquadFlag, 74)              \
    X(StateDevContainer, 75)      \
    X(TacticalProp, 76)           \
    X(TempGrassland, 77)          \
    X(Transfer, 78)               \
    X(Turret, 79)                 \
    X(UTAgent, 80)                \
    X(VersusInfo, 81)             \
    X(VersusSettle, 82)           \
    X(WeaponContainer, 83)

namespace sim {
#define SIM_DECLARE(Name, Id) struct Name;
SIM_COMPONENTS(SIM_DECLARE)
#undef SIM_DECLARE
} // namespace sim

namespace lockstep {
#define SIM_NUMBER(Name, Id) \
    template <>              \
    inline constexpr int ComponentId<sim::Name> = Id;
SIM_COMPONENTS(SIM_NUMBER)
#undef SIM_NUMBER
} // namespace lockstep
