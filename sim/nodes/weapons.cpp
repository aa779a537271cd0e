#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/avatar_state.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"

// Graph nodes that change a character's weapons and tactical props.
namespace sim::nodes {
namespace {

// Sets the upgrade level for weapons that the character receives from now on.
struct SdChangeWeaponExtraLevel : SdAction {
    int32_t Level = 0;
    SdIn<SdPortInt> InputLevel;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeWeaponExtraLevel, SdAction, Level, InputLevel, Target)

    void Do(const SdContext& context) override {
        if (auto* container = context.F.TryGet<WeaponContainer>(Target.OrIfNone(context.Entity)))
            container->ExtraLevel = InputLevel.Or(Level);
    }
};

// Gives the entity a temporary weapon; SdOutExclusiveWeapon restores the previous one.
struct SdInExclusiveWeapon : SdAction {
    int32_t WeaponId = 0;
    SdIn<SdPortInt> BulletVal; // if not wired: a full clip
    SD_NODE(SdInExclusiveWeapon, SdAction, WeaponId, BulletVal)

    void Do(const SdContext& context) override {
        if (WeaponId != 0) WeaponUtils::InExtraWeapon(context.F, context.Entity, WeaponId, BulletVal.Or(-1));
    }
};
struct SdOutExclusiveWeapon : SdAction {
    SD_NODE(SdOutExclusiveWeapon, SdAction)
    void Do(const SdContext& context) override { WeaponUtils::OutExtraWeapon(context.F, context.Entity); }
};

struct SdUpgradeWeapon : SdAction {
    int32_t Cost = 0;
    int32_t Index = 0; // slot; 0: the current weapon
    int32_t Level = 0;
    SdIn<SdPortInt> InputLevel;
    SdIn<SdPortEntity> Target;
    bool mustInIdle = true;
    SdLink Success; // runs before Next, if the weapon was replaced by the upgraded one
    SD_NODE(SdUpgradeWeapon, SdAction, Cost, Index, Level, InputLevel, Target, mustInIdle, Success)

    void Do(const SdContext& context) override {
        if (WeaponUtils::UpgradeWeapon(context.F, Target.OrIfNone(context.Entity), Cost, Index, InputLevel.Or(Level),
                                       mustInIdle))
            Success.Execute(context);
    }
};

struct SdChangeWeaponNodeType : SdAction {
    bool IsHide = true;
    SD_NODE(SdChangeWeaponNodeType, SdAction, IsHide)

    void Do(const SdContext& context) override {
        if (auto* container = context.F.TryGet<WeaponContainer>(context.Entity)) container->WeaponNodeIsHide = IsHide;
    }
};

// Makes the client send the player's last attack, switch or throw command again if it hasn't been accepted.
struct SdUseCacheCommand : SdAction {
    int32_t num = 5; // maximum age of the command, in ticks
    SD_NODE(SdUseCacheCommand, SdAction, num)

    void Do(const SdContext& context) override {
        EntityCommandBufferSystem::PushEvent<EventOnUseCacheCommand>(context.F, context.Entity, num);
    }
};

// Starts the cooldown of the tactical prop.
struct SdSignTacticalCoolDown : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdSignTacticalCoolDown, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSignTacticalCoolDown Execute");
        auto* prop = context.F.TryGet<AvatarTacticalProp>(Target.OrIfNone(context.Entity));
        if (!prop) return;
        prop->InCoolDown = true;
        prop->LastUseTick = context.F.Number();
    }
};

} // namespace
} // namespace sim::nodes
