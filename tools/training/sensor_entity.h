#pragma once
#include <span>

#include "sim/model/combat_state.h"
#include "sim/tables/weapon_config.h"
#include "tools/training/body.h"

namespace training {

struct SensorWeapon {
    int32_t WeaponId = 0; // 0: none
    uint8_t BulletCount = 0;
    uint8_t BulletMax = 0;   // never set, so policies can't reload by command
    uint8_t AttackRange = 0; // whole units
    sim::WeaponType Type{};
    sim::WeaponOptType OptType{};
};

// A character, NPC or destructible object as observed by an agent. Without an Entity: empty.
struct SensorEntity {
    EntityHandle Entity;
    sim::CombatState CurState{}, PreState{};
    sim::InputType InputType{};
    bool HasObstacle = false; // an obstacle is between it and the agent
    float Ray = 0;            // part of the distance that the agent's weapon reaches (1: in range)
    float Health = 0, Armor = 0;
    Vec3 Position, Forward, Velocity;
    // For the agent itself and NPCs: in units. For other characters: fraction of the distance to the agent that their
    // weapon reaches.
    float AttackRange = 0;
    float BulletCount = 0;
    SensorWeapon PrimaryWeapon, SecondaryWeapon; // current weapon, other weapon
    int32_t TacProp = 0, TacValue = 0;           // never set, so policies can't throw

    // Writes the first `size` of: ray, health, armour, x, z, forward x and z, velocity x and z, range, bullets, ids of
    // both weapons, 0, TacProp.
    void Serialize(int index, int size, std::span<float> buffer) const;
};

} // namespace training
