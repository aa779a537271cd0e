#include "tests/battle/simulated_person.h"

#include <cmath>
#include <numbers>

#include "lockstep/math/conversions.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/attack.h"
#include "sim/commands/reload.h"
#include "sim/commands/spell.h"
#include "sim/match/ability_ex.h"
#include "sim/model/damageable.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/weapon_config.h"

namespace tests {

using namespace sim;

FixedVector2 DirectionOf(double radians) {
    return {lockstep::FromFloat(float(std::cos(radians))), lockstep::FromFloat(float(std::sin(radians)))};
}

static bool IsHurt(Frame& frame, EntityHandle entity) {
    const Damageable& own = frame.Get<Damageable>(entity);
    return (own.Health + own.ReplyHealth) * 10 < (own.MaxHealth + own.MaxReplyHealth) * 9;
}

void SimulatedPerson::Fight(tools::LocalBattle& battle, TickInputs& inputs, int player, EntityHandle foe,
                            bool seesFoe) {
    Frame& frame = battle.Frame();
    const EntityHandle self = battle.AvatarOf(player);
    const FixedVector3 here = frame.Get<Pose3D>(self).Position, there = frame.Get<Pose3D>(foe).Position;
    m_seen.push_back({ToFloat(there.X), ToFloat(there.Z), seesFoe});
    if (m_seen.size() > m_skill.Reaction + 1) m_seen.pop_front();
    const Sight& seen = m_seen.front();
    const bool sees = seen.Is && m_seen.size() > m_skill.Reaction;
    if (seen.Is) {
        m_x = seen.X;
        m_z = seen.Z;
    }
    if (m_aimed-- == 0) {
        m_error = std::normal_distribution<double>(0, m_skill.Error * std::numbers::pi / 180)(m_random);
        m_aimed = 10;
    }
    if (m_turned-- == 0) {
        m_side = m_random() % 2 ? 1 : -1;
        m_turned = 15 + int(m_random() % 30);
    }
    const WeaponInst& weapon = WeaponUtils::Weapon(frame, self);
    double x = m_x - ToFloat(here.X), z = m_z - ToFloat(here.Z);
    if (m_skill.Leads && sees) {
        const Sight& then = m_seen[3];
        const double ticks =
            double(m_skill.Reaction) + std::hypot(x, z) / std::max(0.5, double(ToFloat(weapon.BulletSpeed)));
        x += (then.X - seen.X) / 3 * ticks;
        z += (then.Z - seen.Z) / 3 * ticks;
    }
    const double distance = std::hypot(x, z);
    const double ahead = std::atan2(z, x), range = ToFloat(weapon.BulletRange);
    const FixedVector2 aim = DirectionOf(ahead + m_error);
    const bool isInRange = sees && distance < range;
    // Single-shot weapons fire when the stick is released.
    const bool firesOnce = WeaponConfig::GetData(weapon.WeaponId).OptType == WeaponOptType::Single;

    Input input;
    // Moves sideways when in range, else towards the enemy.
    input.MDirection = DirectionOf(sees && distance < range * 0.8 ? ahead + m_side * std::numbers::pi / 2 : ahead);
    if (isInRange && !firesOnce) {
        input.Type = InputType::Attack;
        input.ADirection = aim;
    }
    battle.SetInput(inputs, player, input);

    if (m_skill.UsesAbility && sees && AbilityEx::CheckAbilityReady(frame, self) &&
        AbilityEx::CheckTargetInAbilityRange(frame, self, foe, 0) &&
        (AbilityEx::GetAbilityData(frame, self)->Directional || IsHurt(frame, self))) {
        CommandSpell spell;
        spell.Direction = aim;
        battle.AddCommand(inputs, player, spell);
    } else if (weapon.BulletNum == 0) {
        CommandReload reload;
        battle.AddCommand(inputs, player, reload);
    } else if (isInRange && firesOnce && frame.Number() % 3 == 0) {
        CommandAttack shot;
        shot.Direction = aim;
        battle.AddCommand(inputs, player, shot);
    }
}

} // namespace tests
