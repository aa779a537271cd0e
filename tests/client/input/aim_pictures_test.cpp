#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>
#include <random>

#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/weapon_lines.h"
#include "client/input/battle_indicator.h"
#include "client/input/ui_ability_control.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_prop_control.h"
#include "client/net/battle_newbie_data.h"
#include "engine/render/ground_mark.h"
#include "lockstep/physics/physics.h"
#include "lockstep/session/dispatcher.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/npc_spawn_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/tactical_prop.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/client/hud/hud_test.h"

// Compares the aim indicators on the ground with the simulation's hits, at random places of each map. The player's
// character aims at a standing enemy, with the sticks.
namespace client {
using engine::GroundMark, engine::MarkShape;
using glm::vec2, glm::vec3;
using lockstep::EntityHandle, lockstep::Pose3D;

static bool Covers(const GroundMark& mark, vec2 point) {
    const vec3 middle = mark.Owner().WorldPosition(), ahead = mark.Owner().Forward();
    const vec2 direction{ahead.x, ahead.z}, off = point - vec2(middle.x, middle.z);
    const float along = glm::dot(off, direction), aside = std::abs(off.x * direction.y - off.y * direction.x);
    if (mark.shape == MarkShape::Disc) return glm::length(off) <= mark.size.x / 2;
    if (mark.shape != MarkShape::Sector) return aside <= mark.size.x / 2 && std::abs(along) <= mark.size.y / 2;
    const vec2 fromTip{along + mark.size.y / 2, aside};
    return glm::length(fromTip) <= mark.size.y &&
           glm::degrees(std::atan2(fromTip.y, fromTip.x)) <= mark.angle / 2 + .01f;
}

enum class Covered { No, Partly, Wholly };

class AimIndicators : public HudTest, public testing::WithParamInterface<std::string> {
  protected:
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = GetParam(), .Players = 6});
        while (Frame().GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(5);
        BattleNewbieData::Switches.fill(true); // tutorials hide some controls
        self = CameraFollow::Self();
        const int flag = sim::SquadUtils::Flag(Frame(), self);
        for (auto [entity, agent] : Frame().All<sim::AIAgent>()) {
            if (entity == self) continue;
            agent->AIType = sim::AvatarAIType::Training; // doesn't move
            if (sim::SquadUtils::Flag(Frame(), entity) != flag) foe = entity;
        }
        ASSERT_TRUE(foe);
        for (int i = 0; i < 3; ++i, Play(1)) KillOthers();
        lockstep::SimEventDispatcher::Subscribe<sim::EventBulletEvent>(
            this, [this](sim::EventBulletEvent& e) { isShot |= !e.IsAdd && e.Initiator == self && e.Other == foe; });
    }
    void TearDown() override {
        lockstep::SimEventDispatcher::UnsubscribeAll(this);
        battle.reset();
        HudTest::TearDown();
    }
    static sim::Frame& Frame() { return *VorlanTools::GetFrame(); }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) app.Frame(1 / 30.);
    }

    void KillOthers() {
        sim::HarmInfo harm;
        harm.Val = 100000;
        for (auto [entity, avatar] : Frame().All<sim::Avatar>())
            if (entity != self && entity != foe) sim::CombatUtils::DealDamage(Frame(), entity, harm);
    }

    float Random(float from, float to) { return std::uniform_real_distribution<float>(from, to)(m_random); }
    static bool IsFree(vec2 at) {
        lockstep::HitList3D hits;
        Frame().Context().Physics().Overlap(Frame(), lockstep::Shape3D::Sphere(lockstep::FromFloat(.7f)),
                                            ToSim(vec3(at.x, 1, at.y)), {}, hits);
        for (const auto& hit : hits)
            if (hit.StaticIndex >= 0) return false;
        return !sim::ConditionConfig::InConstraint(ToSim(at));
    }
    vec2 FreePlace() {
        const float half = ToFloat(sim::BirthConfig::Length1) * .4f;
        for (;;)
            if (const vec2 at{Random(-half, half), Random(-half, half)}; IsFree(at)) return at;
    }
    static vec2 PlaceOf(EntityHandle who) { return ToScene(Frame().Get<Pose3D>(who).Position.XZ()); }
    static void Heal(EntityHandle who) {
        auto& health = Frame().Get<sim::Damageable>(who);
        health.Health = health.MaxHealth;
        health.ReplyHealth = health.MaxReplyHealth;
    }
    static int HealthOf(EntityHandle who) {
        const auto& health = Frame().Get<sim::Damageable>(who);
        return health.Health + health.ReplyHealth + health.Armor;
    }
    // Puts the player's character at a random place, and the enemy in front of it, not in the fog of war. Both stand
    // still and have full health.
    void Stand(float nearest, float farthest, float maxAside) {
        const RoomData* seen = nullptr;
        do {
            seen = nullptr;
            const float turn = Random(0, 6.283f), aside = Random(-maxAside, maxAside);
            direction = {std::cos(turn), std::sin(turn)};
            from = FreePlace();
            there = from + direction * Random(nearest, farthest) + vec2(-direction.y, direction.x) * aside;
            if (!IsFree(there)) continue;
            for (auto [who, place] : {std::pair(self, from), {foe, there}}) {
                auto& pose = Frame().Get<Pose3D>(who);
                pose.Position = ToSim(vec3(place.x, ToFloat(pose.Position.Y), place.y));
                Heal(who);
            }
            Play(20); // until the views have caught up
            seen = RoomData::GetData(foe);
        } while (!seen || (seen->InBlindSpot && !seen->ViewBlockBeFound) || glm::distance(PlaceOf(self), from) > .01f ||
                 glm::distance(PlaceOf(foe), there) > .01f);
        sim::NpcSpawnSystem::RemoveAllNpc(Frame()); // they would also damage the enemy
        KillOthers();                               // who have respawned in the yard, and would be shot instead
        Heal(foe);
    }
    void Push(Joystick& stick) {
        stick.Press(7, vec2(0));
        stick.DragTo(7, direction * stick.movableRadius * .5f);
        stick.DragTo(7, direction * stick.movableRadius);
        Play(1);
    }
    // How much of the enemy's body the indicator covers. `body`: its radius.
    Covered Picture(float body) {
        const IIndicator* shape = BattleIndicator::Find()->Effect();
        if (!shape) return Covered::No;
        const std::vector<GroundMark*> marks = shape->Owner().AllBelow<GroundMark>();
        int in = 0;
        constexpr int Points = 25;
        for (int i = 0; i < Points; ++i) {
            const float turn = float(i) * .7854f, away = body * std::ceil(float(i) / 8) / 3;
            const vec2 point = there + vec2(std::cos(turn), std::sin(turn)) * away;
            in += std::ranges::any_of(marks, [&](const GroundMark* mark) { return Covers(*mark, point); });
        }
        return in == 0 ? Covered::No : in == Points ? Covered::Wholly : Covered::Partly;
    }
    void Hold(const std::string& what, Covered shown, bool wasHit) {
        if (shown == Covered::Partly) return;
        ++(wasHit ? hits : misses);
        if (wasHit == (shown == Covered::Wholly)) return;
        wrong += common::Format("{0}: {1}; from {2}, {3} to {4}, {5}\n", what,
                                wasHit ? "hit outside the indicator" : "covered, but missed", from.x, from.y, there.x,
                                there.y);
    }

    std::unique_ptr<OfflineBattleScene> battle;
    EntityHandle self, foe;
    vec2 direction{0}, from{0}, there{0};
    int hits = 0, misses = 0;
    std::string wrong;
    bool isShot = false;

  private:
    std::mt19937 m_random{5};
};

TEST_P(AimIndicators, MatchHitsOfWeapons) {
    auto& hands = Frame().Get<sim::WeaponContainer>(self);
    for (int id :
         {12001, 12002, 12003, 13001, 13002, 13003, 14001, 14002, 14003, 15001, 15002, 15003, 16001, 16002, 11001}) {
        if (id == 11001) {
            sim::WeaponUtils::RemoveWeapon(Frame(), self, 1, false);
            hands.Default = {}; // bare hands
        }
        sim::WeaponUtils::AddWeapon(Frame(), self, id, 0, -1, false, 1);
        const sim::WeaponData& data = sim::WeaponConfig::GetData(id);
        const bool isLine = data.IndicatorID == 1;
        for (int shot = 0; shot < 3; ++shot) {
            const float reach = ToFloat(data.BulletRange);
            Stand(std::min(1.2f, reach / 2), reach + .5f, isLine ? .9f : reach * .3f);
            sim::WeaponInst& gun = id == 11001 ? hands.Default : hands.First;
            gun.BulletNum = gun.ClipSize;
            gun.OffsetAngle = gun.AttackOffsetAngle = gun.MaxAttackOffsetAngle = gun.MoveOffsetAngle = 0;
            hands.AttackOffsetAngle = hands.MoveOffsetAngle = 0;
            hands.LastAttackTick = 0;
            Joystick& stick = *UIAttackControl::Instance->joystick;
            Push(stick);
            const bool isNamed = IIndicator::IsAimTarget(foe);
            const Covered shown = isLine ? (isNamed ? Covered::Wholly : Covered::No) : Picture(.7f);
            const int health = HealthOf(foe);
            isShot = false;
            Play(4);
            EXPECT_TRUE(!isLine || !isNamed || std::ranges::count(WeaponLines::AimTargets(), foe)) << data.Name;
            stick.Release(7);
            Play(16);
            Hold(common::Format("{0} {1}", data.Name, id), shown, id == 11001 ? HealthOf(foe) < health : isShot);
        }
    }
    EXPECT_LE(std::ranges::count(wrong, '\n'), 1) << "a bullet may graze a corner:\n" << wrong;
    EXPECT_GT(hits, 5);
    EXPECT_GT(misses, 5);
}

// From directly at a wall, neither the indicator nor shots may pass it.
TEST_P(AimIndicators, EndAtTheNearestWall) {
    sim::WeaponUtils::AddWeapon(Frame(), self, 12001, 0, -1, false, 1);
    ASSERT_EQ(sim::WeaponConfig::GetData(12001).IndicatorID, 1);
    for (int walls = 0; walls < 6;) {
        const vec2 free = FreePlace();
        const float turn = Random(0, 6.283f);
        direction = {std::cos(turn), std::sin(turn)};
        lockstep::HitRecord3D hit;
        const vec2 far = free + direction * 8.f;
        if (!Frame().Context().Physics().LineCastFirst(Frame(), ToSim(vec3(free.x, 1, free.y)),
                                                       ToSim(vec3(far.x, 1, far.y)), hit, -1,
                                                       lockstep::QueryHitOptions::Statics) ||
            !sim::StaticColliderConfig::IsResist(hit.StaticIndex) ||
            !IsFree(ToScene(hit.Point.XZ()) + direction * 1.5f))
            continue;
        from = ToScene(hit.Point.XZ()) - direction * .45f;
        there = ToScene(hit.Point.XZ()) + direction * 1.5f;
        for (auto [who, place] : {std::pair(self, from), {foe, there}}) {
            auto& pose = Frame().Get<Pose3D>(who);
            pose.Position = ToSim(vec3(place.x, ToFloat(pose.Position.Y), place.y));
            Heal(who);
        }
        Joystick& stick = *UIAttackControl::Instance->joystick;
        Play(20); // until the views have caught up
        Push(stick);
        isShot = false;
        if (glm::distance(PlaceOf(self), from) < .1f) { // else a corner has pushed the character away
            ++walls;
            EXPECT_LT(BattleIndicator::Find()->rect->Length, .3f) << from.x << ", " << from.y;
            EXPECT_FALSE(IIndicator::IsAimTarget(foe)) << from.x << ", " << from.y;
        }
        stick.Release(7);
        Play(16);
        EXPECT_FALSE(isShot) << from.x << ", " << from.y << " to " << there.x << ", " << there.y << "; now "
                             << PlaceOf(self).x << ", " << PlaceOf(self).y << " and " << PlaceOf(foe).x << ", "
                             << PlaceOf(foe).y;
    }
}

TEST_P(AimIndicators, MatchLandingPointsOfThrows) {
    auto& bag = Frame().Get<sim::Knapsack>(self);
    auto& use = Frame().Get<sim::AvatarTacticalProp>(self);
    for (int id : {21001, 21001, 21001, 22001, 23001, 21001, 21001, 22001}) {
        sim::KnapsackUtils::AddTac(Frame(), self, id, 0, false);
        bag.TacVal = 3;
        use.InCoolDown = true;
        use.LastUseTick = 0;
        Stand(2, 11, 2);
        Joystick& stick = *UIPropControl::Instance->joystick;
        const float strength = Random(.3f, 1);
        direction *= strength;
        Push(stick);
        const BattleIndicator& aim = *BattleIndicator::Find();
        ASSERT_TRUE(aim.anchor->Owner().IsActive()) << id;
        const vec3 mark = aim.anchor->Pos();
        const bool isValid = aim.Valid;
        const Covered shown = Picture(.5f);
        const int health = HealthOf(foe);
        stick.Release(7);
        vec2 end{0};
        bool isOver = false, hasFlown = false;
        for (int i = 0; i < 90 && !isOver; ++i) {
            Play(1);
            isOver = hasFlown;
            for (auto [entity, prop] : Frame().All<sim::TacticalProp>()) {
                if (prop->Initiator != self || prop->Id != id || prop->CreateTime < use.LastUseTick2) continue;
                end = PlaceOf(entity);
                hasFlown = true;
                isOver = id != 21001 && Frame().Number() > prop->LandingTime;
            }
        }
        EXPECT_EQ(hasFlown, isValid) << id;
        if (!isValid) continue;
        EXPECT_LT(glm::distance(end, vec2(mark.x, mark.z)), .5f) << id << " thrown with strength " << strength;
        Play(2);
        if (id == 21001) Hold("Keg bomb", shown, HealthOf(foe) < health);
    }
    EXPECT_EQ(wrong, "");
}

TEST_P(AimIndicators, MatchHitsOfAbilities) {
    for (int id : {101, 104, 105, 107, 108, 109}) {
        for (int cast = 0; cast < 3; ++cast) {
            sim::AbilityUtils::ChangeAbility(Frame(), self, id, false, false);
            auto& ability = Frame().Get<sim::AbilityContainer>(self);
            ability.StartCoolDownTick = -10000;
            ability.InCoolDown = true;
            Stand(1.5f, 9, 2);
            ASSERT_EQ(Frame().Get<sim::AbilityContainer>(self).Id, id);
            Joystick& stick = *UIAbilityControl::Instance->joystick;
            Push(stick);
            const Covered shown = Picture(id == 101 ? .9f : .7f);
            if (id == 108)
                Frame().Get<Pose3D>(foe).Position = ToSim(vec3(from.x - direction.x * 4, 0, from.y - direction.y * 4));
            const RectIndicator& strip = *BattleIndicator::Find()->rect;
            const vec2 to = from + direction * strip.Length;
            const int health = HealthOf(foe);
            stick.Release(7);
            Play(id == 109 ? 60 : 50);
            const std::string name = common::Format("ability {0}", id);
            if (id == 108) {
                // At a corner, the character slides along the wall.
                const bool isFree = strip.Length > strip.Scale.y - .01f;
                EXPECT_TRUE(!isFree || glm::distance(PlaceOf(self), to) < 1)
                    << "rolled from " << from.x << ", " << from.y << " to " << PlaceOf(self).x << ", "
                    << PlaceOf(self).y << ", the indicator ends at " << to.x << ", " << to.y;
            } else if (id != 104 || shown == Covered::Wholly) // a rocket may turn to an enemy beside its path
                Hold(name, shown, HealthOf(foe) < health);
            for (auto [entity, turret] : Frame().All<sim::Turret>()) Frame().Destroy(entity);
        }
    }
    EXPECT_EQ(wrong, "");
}

INSTANTIATE_TEST_SUITE_P(Maps, AimIndicators, testing::ValuesIn(MapNames()),
                         [](const auto& info) { return info.param; });

} // namespace client
