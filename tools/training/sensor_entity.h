#pragma once
#include <span>

#include "sim/model/combat_state.h"
#include "sim/tables/weapon_config.h"
#include "tools/training/body.h"

namespace training {

struct SensorWeapon {
    int32_t WeaponId = 0; // 0: none
    uint8_t BulletCount = 0;
    uint8_t BulletMax = 0;   // nobody fills it, so that a policy never reloads by hand
    uint8_t AttackRange = 0; // whole units
    sim::WeaponType Type{};
    sim::WeaponOptType OptType{};
};

// A character, monster or thing that can be harmed, as an agent sees it. Entity none: nobody.
struct SensorEntity {
    EntityHandle Entity;
    sim::CombatState CurState{}, PreState{};
    sim::InputType InputType{};
    bool HasObstacle = false; // something is in the way
    float Ray = 0;            // part of the way to it that the agent's weapon reaches
    float Health = 0, Armor = 0;
    Vec3 Position, Forward, Velocity;
    float AttackRange = 0; // of itself in units; of others the part of the way back that they reach
    float BulletCount = 0;
    SensorWeapon PrimaryWeapon, SecondaryWeapon; // in hand, and the other one
    int32_t TacProp = 0, TacValue = 0;           // nobody fills them, as BulletMax

    // The first `size` of: ray, health, armour, x, z, forward x and z, velocity x and z, range, bullets, two weapons,
    // and three that stay 0.
    void Serialize(int index, int size, std::span<float> buffer) const;
};

} // namespace training
