#include "tests/battle/duels.h"

#include <algorithm>
#include <numbers>

#include "lockstep/assets/map.h"
#include "lockstep/math/conversions.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/knapsack.h"
#include "sim/model/qrandom.h"
#include "sim/model/weapon.h"

namespace tests {

using namespace sim;

namespace {

tools::BattleOptions BattleOf(const Duels::Options& options) {
    tools::BattleOptions battle;
    battle.Map = "Drill";
    battle.Players = 2;
    battle.Humans = options.First == Duels::Options::People ? 2 : options.First != Duels::Options::Bot;
    battle.Levels = options.Levels;
    battle.Heroes = options.Heroes;
    return battle;
}

} // namespace

Duels::Duels(const Options& options) : m_options(options), m_battle(BattleOf(options)) {
    Frame& frame = m_battle.Frame();
    while (frame.GameStatus() != GameStatus::Gaming) m_battle.Tick();
    frame.Core().Number += options.Begin;
    m_battle.Tick();
    for (int i : {0, 1}) m_fighters[i] = m_battle.AvatarOf(i);
    m_walls = frame.Map()->LayerMask("Fov") | frame.Map()->LayerMask("Obstacle");
    for (size_t i = 0; i < 2; ++i) {
        frame.Get<Knapsack>(m_fighters[i]).BulletBagVal = 100;
        if (options.Weapons.empty()) continue;
        WeaponUtils::RemoveWeapon(frame, m_fighters[i], 1, false);
        WeaponUtils::AddWeapon(frame, m_fighters[i], options.Weapons[i], 0, -1, false, 1);
    }
    m_start = m_battle.NewFrame();
    m_start->CopyFrom(frame);
}

bool Duels::IsFree(FixedVector3 place, FixedNum radius) {
    HitList3D hits;
    m_battle.Context().Physics().Overlap(m_battle.Frame(), Shape3D::Sphere(radius), place + FixedVector3{0, 1, 0}, {},
                                         hits, m_walls, QueryHitOptions::Statics);
    return hits.Count() == 0;
}

bool Duels::IsInSight() {
    Frame& frame = m_battle.Frame();
    const FixedVector3 up{0, 1, 0};
    HitRecord3D hit;
    return !m_battle.Context().Physics().LineCastFirst(frame, frame.Get<Pose3D>(m_fighters[0]).Position + up,
                                                       frame.Get<Pose3D>(m_fighters[1]).Position + up, hit, m_walls,
                                                       QueryHitOptions::Statics);
}

// Places both fighters at random, in sight of each other and outside of obstacles.
void Duels::Place(std::mt19937& random) {
    FixedVector3 *one = &m_battle.Frame().Get<Pose3D>(m_fighters[0]).Position,
                 *other = &m_battle.Frame().Get<Pose3D>(m_fighters[1]).Position;
    auto inside = [](FixedNum x) { return x < 18 && x > -18; };
    do {
        *one = {FixedNum(int(random() % 341) - 170) / 10, 0, FixedNum(int(random() % 341) - 170) / 10};
        // Drawn one by one: the order within an expression depends on the processor.
        const int percent = int(random() % 100);
        const double angle = double(random() % 360) * std::numbers::pi / 180;
        const FixedNum distance =
            m_options.Nearest + FixedNum(percent * (m_options.Farthest - m_options.Nearest)) / 100;
        *other = *one + lockstep::FromXZ(DirectionOf(angle)) * distance;
    } while (!inside(other->X) || !inside(other->Z) || !IsFree(*one, FixedNum(7) / 10) ||
             !IsFree(*other, FixedNum(7) / 10) || !IsInSight());
}

Duels::Result Duels::Fight(uint32_t seed) {
    std::mt19937 random(seed);
    Frame& frame = m_battle.Frame();
    frame.CopyFrom(*m_start);
    frame.Rng() = SessionRandom::FromSeed(int32_t(random()));
    for (auto [entity, own] : frame.All<QRandom>()) own->Init(int32_t(random()));
    Place(random);
    SimulatedPerson people[] = {{uint32_t(random()), m_options.Skill}, {uint32_t(random()), m_options.Skill}};
    const int count = m_options.First == Options::People ? 2 : m_options.First == Options::Person;
    m_battle.Steer = [&](TickInputs& inputs) {
        for (int i = 0; i < count; ++i) people[i].Fight(m_battle, inputs, i, m_fighters[1 - i], IsInSight());
    };
    int first = 0;
    for (int tick = 1; tick < 1800; ++tick) {
        m_battle.Tick([&](SimEventBase& event) {
            if (event.Id == EventCauseHarm::ID && first == 0) first = tick;
        });
        for (int i : {0, 1}) {
            const CombatState state = frame.Get<CombatFsm>(m_fighters[i]).State;
            if (state == CombatState::Death || state == CombatState::Fall)
                return {1 - i, first / 30.0, (tick - first) / 30.0};
        }
    }
    return {-1, 60, 60};
}

Duels::Sum Duels::Many(int count) {
    std::vector<double> seconds;
    Sum sum;
    for (int i = 0; i < count; ++i) {
        const Result result = Fight(uint32_t(i) + 1);
        sum.Won += (result.Winner == 0) / double(count);
        seconds.push_back(result.Seconds);
    }
    std::sort(seconds.begin(), seconds.end());
    auto at = [&](double share) { return seconds[size_t(share * double(seconds.size() - 1))]; };
    sum.Median = at(0.5);
    sum.Short = at(0.1);
    sum.Long = at(0.9);
    return sum;
}

} // namespace tests
