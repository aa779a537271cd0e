#include "sim/setup/system_setup.h"

#include "lockstep/frame/core_systems.h"
#include "sim/setup/system_makers.h"

namespace sim {

namespace SystemSetup {

std::vector<std::unique_ptr<lockstep::SystemBase>> CreateSystems() {
    std::vector<std::unique_ptr<lockstep::SystemBase>> systems;
    systems.push_back(lockstep::CreateCullingSystem3D());
    systems.push_back(BulletRaycastQuerySystem::Create());
    systems.push_back(AIControlSystem::Create());
    systems.push_back(EnvQuerySystem::Create());
    systems.push_back(PhysicsQuerySystem::Create());
    systems.push_back(lockstep::CreatePhysicsSystem3D());
    systems.push_back(lockstep::CreateNavigationSystem());
    systems.push_back(lockstep::CreateEntityTemplateSystem());
    systems.push_back(lockstep::CreatePlayerConnectionSystem());
    systems.push_back(EnvInfoSystem::Create());
    systems.push_back(SquadFlagSystem::Create());
    systems.push_back(MainSystem::Create());
    systems.push_back(StateDevRemoveSystem::Create());
    systems.push_back(NpcSpawnSystem::Create());
    systems.push_back(InteractionMainSystem::Create());
    systems.push_back(InteractionSystem::Create());
    systems.push_back(BulletThreadSystem::Create());
    systems.push_back(BulletMainSystem::Create());
    systems.push_back(MissileThreadSystem::Create());
    systems.push_back(MissileMainSystem::Create());
    systems.push_back(TurretThreadSystem::Create());
    systems.push_back(TurretMainSystem::Create());
    systems.push_back(TacThreadSystem::Create());
    systems.push_back(TacMainSystem::Create());
    systems.push_back(AbilityThreadSystem::Create());
    systems.push_back(AbilityMainSystem::Create());
    systems.push_back(BuffThreadSystem::Create());
    systems.push_back(BuffMainSystem::Create());
    systems.push_back(FilterSystem::Create());
    systems.push_back(StateDevSystem::Create());
    systems.push_back(PoisonCircleSystem::Create());
    systems.push_back(KdaRecordSystem::Create());
    systems.push_back(CreateAvatarSystem::Create());
    systems.push_back(AvatarThreadSystem::Create());
    systems.push_back(AvatarMainSystem::Create());
    systems.push_back(NpcThreadUpdateSystem::Create());
    systems.push_back(NpcMainUpdateSystem::Create());
    systems.push_back(DamageableSystem::Create());
    systems.push_back(InputSystem::Create());
    systems.push_back(WeaponSystem::Create());
    systems.push_back(CombatFsmSystem::Create());
    systems.push_back(MovementThreadSystem::Create());
    systems.push_back(MovementMainSystem::Create());
    systems.push_back(TransferSystem::Create());
    systems.push_back(KnapsackSystem::Create());
    systems.push_back(PickSystemMutiThread::Create());
    systems.push_back(PickSystemMainThread::Create());
    systems.push_back(PathFindSystem::Create());
    systems.push_back(AIPrepareSystem::Create());
    systems.push_back(AICoreSystem::Create());
    systems.push_back(AIMainSystem::Create());
    systems.push_back(UnitTestSystem::Create());
    systems.push_back(FallingSystem::Create());
    systems.push_back(ParamSystem::Create());
    systems.push_back(RewardSystem::Create());
    systems.push_back(VersusSystem::Create());
    systems.push_back(StateDevMainSystem::Create());
    systems.push_back(EntityCommandBufferSystem::Create());
    systems.push_back(RemoveSystem::Create());
    return systems;
}

} // namespace SystemSetup
} // namespace sim
