#include <SDL.h>

#include <cmath>

#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/input/battle_indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/views/player_view.h"
#include "engine/scene/maths.h"
#include "lockstep/session/dispatcher.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/tables/weapon_config.h"
#include "tests/client/hud/hud_test.h"
#include "tools/pictures/fingers.h"

// Aim assist of the aim stick, for a thumb that doesn't point exactly at the enemy.
namespace client {
using glm::vec2, glm::vec3;
using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector3, lockstep::Pose3D;

struct TouchAimAssist : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = "Drill", .Players = 4});
        while (Frame().GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(20);
        BattleNewbieData::Switches.fill(true);
        self = CameraFollow::Self();
        for (auto [entity, agent] : Frame().All<sim::AIAgent>())
            if (entity != self) {
                agent->AIType = sim::AvatarAIType::Training; // doesn't move
                others.push_back(entity);
            }
        ASSERT_EQ(others.size(), 3u);
    }
    void TearDown() override {
        lockstep::SimEventDispatcher::UnsubscribeAll(this);
        battle.reset();
        HudTest::TearDown();
    }
    static sim::Frame& Frame() { return *VorlanTools::GetFrameVerified(); }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) {
            if (self) Place();
            app.Frame(1 / 30.);
        }
    }
    // Puts the player's character into an open lane, and the others at `places` relative to it. Those without a place
    // are far away.
    void Place() {
        const FixedVector3 from(14, 0, -14);
        Frame().Get<Pose3D>(self).Position = from;
        for (size_t i = 0; i < others.size(); ++i) {
            const vec2 at = i < places.size() ? places[i] : vec2(-30 - float(i), 30);
            Frame().Get<Pose3D>(others[i]).Position = from + FixedVector3(FromFloat(at.x), 0, FromFloat(at.y));
            auto& body = Frame().Get<sim::Damageable>(others[i]);
            body.Health = body.MaxHealth;
            auto& cover = Frame().Get<sim::AvatarInvisible>(others[i]);
            cover.InvisibleDuration = isHidden ? Frame().Number() + 10 : 0;
            cover.DetectDistance = 1;
        }
        auto& hands = Frame().Get<sim::WeaponContainer>(self);
        auto& gun = *sim::WeaponUtils::Slot(hands, hands.CurIndex);
        gun.BulletNum = gun.ClipSize;
    }
    void Arm(int weapon) {
        auto& hands = Frame().Get<sim::WeaponContainer>(self);
        auto& gun = *sim::WeaponUtils::Slot(hands, hands.CurIndex);
        const int index = gun.Index;
        gun = sim::WeaponUtils::CreateWeaponInst(Frame(), self, weapon, 0, -1);
        gun.Index = index;
        Play(3);
    }
    static vec2 Direction(float degrees) { // clockwise from north
        return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))};
    }
    void Push(float degrees) {
        constexpr vec2 Stick{1136, 580};
        const vec2 push = Direction(degrees) * vec2(60, -60);
        const Joystick& stick = *UIAttackControl::Instance->joystick;
        if (!std::exchange(isDown, true)) {
            tools::Touch(SDL_FINGERDOWN, 2, Stick);
            Play(1);
            pressed = stick.downPos;
            tools::Touch(SDL_FINGERMOTION, 2, Stick + push / 2.f);
        }
        // The stick's base may have moved with the thumb. The push is relative to it.
        tools::Touch(SDL_FINGERMOTION, 2, Stick + (stick.downPos - pressed) * vec2(1, -1) + push);
        Play(1);
    }
    void Lift() {
        tools::Touch(SDL_FINGERUP, 2, {1136, 500});
        isDown = false;
        Play(12);
    }
    static float Aim() {
        const vec2 aim = UIAttackControl::Instance->IndicatorDirection();
        return glm::degrees(std::atan2(aim.x, aim.y));
    }
    std::unique_ptr<OfflineBattleScene> battle;
    EntityHandle self;
    std::vector<EntityHandle> others;
    std::vector<vec2> places;
    vec2 pressed{0};
    bool isDown = false, isHidden = false;
};

// Compares the hit rates with and without aim assist, on standing and running enemies, when the thumb is some degrees
// off.
TEST_F(TouchAimAssist, RaisesTheHitRate) {
    int shots = 0, hits = 0;
    lockstep::SimEventDispatcher::Subscribe<sim::EventBulletEvent>(this, [&](sim::EventBulletEvent& e) {
        if (e.IsAdd || e.Initiator != self) return;
        ++shots;
        hits += e.Other == others[0];
    });
    const struct {
        int Weapon;
        float Distance;
    } cases[] = {{12001, 5}, {13001, 4}, {14001, 7}, {15001, 5}, {16001, 9}};
    float atRunners[2]{}; // sum of the hit rates of all weapons: the shots of one are too few for a comparison
    constexpr float Errors[] = {-12, 8, -5, 3, 0, -3, 5, -8, 12};
    for (const auto& each : cases) {
        Arm(each.Weapon);
        auto& data = const_cast<sim::WeaponData&>(sim::WeaponConfig::GetData(each.Weapon));
        const FixedNum width = data.autoAimWidth;
        float share[2][2];
        for (const bool runs : {false, true})
            for (const bool helps : {false, true}) {
                data.autoAimWidth = helps ? width : FixedNum(0);
                shots = hits = 0;
                int time = 0;
                for (float error : Errors) {
                    for (int i = 0; i < 30; ++i, ++time) {
                        const float phase = float(time % 60) / 30, side = phase < 1 ? phase * 4 - 2 : 6 - phase * 4;
                        places = {{runs ? side : 0, each.Distance}};
                        // The thumb follows a running enemy four times per second.
                        if (i == 0 || (runs && i % 8 == 0))
                            Push(glm::degrees(std::atan2(places[0].x, places[0].y)) + error);
                        else
                            Play(1);
                    }
                    Lift();
                }
                share[runs][helps] = float(hits) / float(std::max(shots, 1));
            }
        data.autoAimWidth = width;
        const float least = width > FixedNum(0) ? 1.2f : 1; // factor between the hit rates
        EXPECT_GE(share[false][true], share[false][false] * least) << each.Weapon;
        for (const bool helps : {false, true}) atRunners[helps] += share[true][helps];
        EXPECT_LT(share[true][true], 0.6f) << each.Weapon << " aims for the player";
    }
    EXPECT_GE(atRunners[true], atRunners[false]);
}

TEST_F(TouchAimAssist, FollowsThePlayersIntention) {
    Arm(15001);
    const auto rest = [this](float degrees) { // the aim after a second
        Push(degrees);
        Play(30);
        return Aim();
    };
    const auto angleTo = [this](size_t who) { return glm::degrees(std::atan2(places[who].x, places[who].y)); };

    // Of two enemies it selects the one closer to the thumb's direction. A moving thumb has an immediate effect.
    places = {{0.3f, 5}, {-0.8f, 5}};
    EXPECT_NEAR(rest(0), angleTo(0), 1);
    EXPECT_EQ(UIAttackControl::Instance->LastAutoAimTarget(), others[0]);
    Push(-8);
    EXPECT_NEAR(Aim(), -8, 1);
    EXPECT_NEAR(rest(-8), angleTo(1), 1);
    Push(60);
    EXPECT_NEAR(Aim(), 60, 1) << "no assist while the thumb moves";
    EXPECT_NEAR(rest(60), 60, 0.1f) << "there is no enemy";
    Lift();

    places = {{0.5f, 5}};
    RoomData& foe = *RoomData::GetData(others[0]);
    const int32_t flag = foe.Flag;
    Frame().Get<sim::SquadFlag>(others[0]).Flag = CameraFollow::SelfFlag();
    EXPECT_NEAR(rest(0), 0, 0.1f) << "a team-mate";
    Lift();
    Frame().Get<sim::SquadFlag>(others[0]).Flag = flag;
    isHidden = true;
    Play(6);
    const int ring = PlayerView::GetView(others[0])->ring->color.A;
    EXPECT_TRUE(ring > 0 && ring < 220) << "the ring fades with the character: " << ring;
    Play(20);
    EXPECT_NEAR(rest(0), 0, 0.1f) << "the enemy is hidden";
    Lift();
    isHidden = false;
    Play(10);
    EXPECT_NEAR(rest(0), angleTo(0), 1);
    Lift();
    Arm(16001);
    places = {{0.5f, 8}};
    EXPECT_NEAR(rest(0), 0, 0.1f) << "no assist for long-range weapons";
    Lift();
}

// A press without a direction aims thrown props and abilities at the nearest visible enemy.
TEST_F(TouchAimAssist, AimsAPressAtTheNearestEnemy) {
    constexpr vec2 Ability{990, 624}, Prop{1022, 512};
    const auto hold = [this](vec2 stick) {
        tools::Touch(SDL_FINGERDOWN, 2, stick);
        Play(4);
        const IIndicator* shape = BattleIndicator::Find()->Effect();
        EXPECT_TRUE(shape);
        return shape ? shape->Pos() : vec3(0);
    };
    for (const bool seesFoe : {true, false}) {
        places = {seesFoe ? vec2(-3, 4) : vec2(-30, 20)};
        Play(3);
        sim::KnapsackUtils::AddTac(Frame(), self, 21001, 0, false);
        auto& use = Frame().Get<sim::AvatarTacticalProp>(self);
        use.InCoolDown = true;
        use.LastUseTick = 0;
        Play(3);
        const vec3 indicated = hold(Prop);
        tools::Touch(SDL_FINGERUP, 2, Prop);
        vec2 end{0};
        for (int i = 0; i < 60; ++i) {
            Play(1);
            for (auto [entity, prop] : Frame().All<sim::TacticalProp>())
                if (prop->Initiator == self) end = ToScene(Frame().Get<Pose3D>(entity).Position.XZ());
        }
        EXPECT_LT(glm::distance(end, vec2(indicated.x, indicated.z)), 0.6f) << "must land at the aim indicator";
        const float distance = glm::distance(end, vec2(14, -14));
        if (seesFoe)
            EXPECT_LT(glm::distance(end, vec2(11, -10)), 1.5f);
        else
            EXPECT_GT(distance, 3) << "not at the character's own feet";
    }

    places = {{-3, 4}};
    for (int id : {104, 105, 107}) {
        sim::AbilityUtils::ChangeAbility(Frame(), self, id, false, false);
        auto& ability = Frame().Get<sim::AbilityContainer>(self);
        ability.StartCoolDownTick = -10000;
        ability.InCoolDown = true;
        Play(10);
        hold(Ability);
        EXPECT_EQ(Frame().Get<sim::Avatar>(self).Act, lockstep::FixedVector2()) << id << ": the held stick has no push";
        tools::Touch(SDL_FINGERUP, 2, Ability);
        Play(10);
        EXPECT_GT(glm::dot(engine::Normalized(ToScene(ability.Direction)), vec2(-0.6f, 0.8f)), 0.98f) << id;
        Play(30);
    }
}

} // namespace client
