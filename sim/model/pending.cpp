#include "lockstep/frame/frame.h"

// Makers of systems that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {
namespace {

class PendingSystem : public lockstep::SystemBase {
  public:
    using SystemBase::SystemBase;
};

} // namespace

#define PENDING(Name)                                                      \
    namespace Name {                                                       \
    __attribute__((weak)) std::unique_ptr<lockstep::SystemBase> Create() { \
        return std::make_unique<PendingSystem>(#Name);                     \
    }                                                                      \
    }
PENDING(BulletRaycastQuerySystem)
PENDING(AIControlSystem)
PENDING(EnvQuerySystem)
PENDING(PhysicsQuerySystem)
PENDING(EnvInfoSystem)
PENDING(SquadFlagSystem)
PENDING(MainSystem)
PENDING(StateDevRemoveSystem)
PENDING(NpcSpawnSystem)
PENDING(InteractionMainSystem)
PENDING(InteractionSystem)
PENDING(BulletThreadSystem)
PENDING(BulletMainSystem)
PENDING(MissileThreadSystem)
PENDING(MissileMainSystem)
PENDING(TurretThreadSystem)
PENDING(TurretMainSystem)
PENDING(TacThreadSystem)
PENDING(TacMainSystem)
PENDING(AbilityThreadSystem)
PENDING(AbilityMainSystem)
PENDING(BuffThreadSystem)
PENDING(BuffMainSystem)
PENDING(FilterSystem)
PENDING(StateDevSystem)
PENDING(PoisonCircleSystem)
PENDING(KdaRecordSystem)
PENDING(CreateAvatarSystem)
PENDING(AvatarThreadSystem)
PENDING(AvatarMainSystem)
PENDING(NpcThreadUpdateSystem)
PENDING(NpcMainUpdateSystem)
PENDING(DamageableSystem)
PENDING(InputSystem)
PENDING(WeaponSystem)
PENDING(CombatFsmSystem)
PENDING(MovementThreadSystem)
PENDING(MovementMainSystem)
PENDING(TransferSystem)
PENDING(KnapsackSystem)
PENDING(PickSystemMutiThread)
PENDING(PickSystemMainThread)
PENDING(PathFindSystem)
PENDING(AIPrepareSystem)
PENDING(AICoreSystem)
PENDING(AIMainSystem)
PENDING(UnitTestSystem)
PENDING(FallingSystem)
PENDING(ParamSystem)
PENDING(RewardSystem)
PENDING(VersusSystem)
PENDING(StateDevMainSystem)
PENDING(EntityCommandBufferSystem)
PENDING(RemoveSystem)
#undef PENDING

} // namespace sim
