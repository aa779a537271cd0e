#pragma once
#include <memory>

#include "lockstep/frame/system.h"

// Factory functions of all systems. Each is defined with its system; system_setup.cpp determines the order.
namespace sim {

#define SIM_SYSTEM(Name)                            \
    namespace Name {                                \
    std::unique_ptr<lockstep::SystemBase> Create(); \
    }
SIM_SYSTEM(BulletRaycastQuerySystem)
SIM_SYSTEM(AIControlSystem)
SIM_SYSTEM(EnvQuerySystem)
SIM_SYSTEM(PhysicsQuerySystem)
SIM_SYSTEM(EnvInfoSystem)
SIM_SYSTEM(SquadFlagSystem)
SIM_SYSTEM(MainSystem)
SIM_SYSTEM(StateDevRemoveSystem)
SIM_SYSTEM(NpcSpawnSystem)
SIM_SYSTEM(InteractionMainSystem)
SIM_SYSTEM(InteractionSystem)
SIM_SYSTEM(BulletThreadSystem)
SIM_SYSTEM(BulletMainSystem)
SIM_SYSTEM(MissileThreadSystem)
SIM_SYSTEM(MissileMainSystem)
SIM_SYSTEM(TurretThreadSystem)
SIM_SYSTEM(TurretMainSystem)
SIM_SYSTEM(TacThreadSystem)
SIM_SYSTEM(TacMainSystem)
SIM_SYSTEM(AbilityThreadSystem)
SIM_SYSTEM(AbilityMainSystem)
SIM_SYSTEM(BuffThreadSystem)
SIM_SYSTEM(BuffMainSystem)
SIM_SYSTEM(FilterSystem)
SIM_SYSTEM(StateDevSystem)
SIM_SYSTEM(PoisonCircleSystem)
SIM_SYSTEM(KdaRecordSystem)
SIM_SYSTEM(CreateAvatarSystem)
SIM_SYSTEM(AvatarThreadSystem)
SIM_SYSTEM(AvatarMainSystem)
SIM_SYSTEM(NpcThreadUpdateSystem)
SIM_SYSTEM(NpcMainUpdateSystem)
SIM_SYSTEM(DamageableSystem)
SIM_SYSTEM(InputSystem)
SIM_SYSTEM(WeaponSystem)
SIM_SYSTEM(CombatFsmSystem)
SIM_SYSTEM(MovementThreadSystem)
SIM_SYSTEM(MovementMainSystem)
SIM_SYSTEM(TransferSystem)
SIM_SYSTEM(KnapsackSystem)
SIM_SYSTEM(PickSystemMutiThread)
SIM_SYSTEM(PickSystemMainThread)
SIM_SYSTEM(PathFindSystem)
SIM_SYSTEM(AIPrepareSystem)
SIM_SYSTEM(AICoreSystem)
SIM_SYSTEM(AIMainSystem)
SIM_SYSTEM(UnitTestSystem)
SIM_SYSTEM(FallingSystem)
SIM_SYSTEM(ParamSystem)
SIM_SYSTEM(RewardSystem)
SIM_SYSTEM(VersusSystem)
SIM_SYSTEM(StateDevMainSystem)
SIM_SYSTEM(EntityCommandBufferSystem)
SIM_SYSTEM(RemoveSystem)
#undef SIM_SYSTEM

} // namespace sim
