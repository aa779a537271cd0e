#include <gtest/gtest.h>

#include <random>

#include "common/content.h"
#include "common/json.h"
#include "common/log.h"
#include "lockstep/math/fixed_math.h"
#include "lockstep/nav/navigation.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/ability.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/events.h"
#include "sim/model/npc.h"
#include "tests/sim/setup/content_match.h"

// The heroes' own challenges, played by simulated people.
namespace sim::tests {
namespace {

struct Contest : ContentMatch {
    Contest(const std::string& name, int seed) : ContentMatch(name, seed) {
        const std::string file = common::ContentFile("Packages/Configs/Challenges/" + name);
        const common::JsonDocument challenge = common::JsonDocument::Load(file);
        std::vector<PlayerData> players;
        for (const common::JsonValue& each : challenge.Root().At("players")) {
            PlayerData player;
            player.UserId = int32_t(players.size()) + 1;
            player.AvatarId = int32_t(each.At("roleId").AsInt());
            player.Flag = int32_t(each.At("flag").AsInt());
            player.Level = 1;
            player.BotStrength = players.empty() ? 0 : int32_t(each.At("botStrength").AsInt());
            player.Bot = player.BotStrength ? BotType::GOAP : BotType::None;
            if (const common::JsonValue* at = each.Find("v3"))
                player.V3 = {int32_t((*at)[0].AsInt()), 0, int32_t((*at)[2].AsInt())};
            players.push_back(player);
        }
        Begin(players);
        SdGameEvent::ExecuteEvent(F, Heroes[0], "Begin", true); // as when the player closes the introduction
    }
    void OnEvent(SimEventBase& event) override {
        if (event.Id == EventOnChallengeFinish::ID)
            Results.push_back(bool(static_cast<EventOnChallengeFinish&>(event).Result));
        if (event.Id == EventUpdateChallengeProgressText::ID)
            Progress = static_cast<EventUpdateChallengeProgressText&>(event).param1;
    }

    std::vector<bool> Results;
    int Progress = 0; // as displayed
};

// Controls the player's hero like a person with thumbs, who sees late and steers roughly, while the game aims. Actions
// are called every 3 ticks.
struct Person {
    Contest& C;
    std::mt19937 Random;
    int Pause = 0;
    bool Held = false, Forgets = false, Flees = false;
    FixedVector2 Direction{1, 0};

    FixedVector3 At() { return C.Of<Pose3D>(0).Position; }
    int Health() { // percent
        const Damageable& body = C.Of<Damageable>(0);
        return 100 * (body.Health + body.ReplyHealth) / (body.MaxHealth + body.MaxReplyHealth);
    }
    void Push(FixedVector2 direction) { // of the movement stick
        C.Of<InputLink>(0).TargetMoveTick = 4;
        C.Of<InputLink>(0).TargetMoveDirection = direction;
    }
    void Walk(FixedVector3 to) {
        std::vector<FixedVector3> path;
        C.Map->FindNavMesh("NavMesh")->FindPath(At(), to, NavRegionMask::Default(), path, 64);
        for (const FixedVector3& corner : path)
            if ((corner - At()).SqrLength() >= FixedNum(1) / 4) return Push((corner - At()).XZ().Normalized());
    }
    EntityHandle NearestFoe(FixedNum range) {
        EntityHandle nearest;
        FixedNum best = range * range;
        const auto offer = [&](EntityHandle entity) {
            const FixedNum distance = (C.F.Get<Pose3D>(entity).Position - At()).SqrLength();
            if (distance > best) return;
            best = distance;
            nearest = entity;
        };
        for (auto [entity, npc] : C.F.All<Npc>())
            if (C.F.Get<Damageable>(entity).Health > 0) offer(entity);
        for (auto [entity, fsm] : C.F.All<CombatFsm>())
            if (entity != C.Heroes[0] && fsm->State != CombatState::Fall && fsm->State != CombatState::Death)
                offer(entity);
        return nearest;
    }
    void Cast() { // as with a tap, which aims at the nearest enemy
        AbilityContainer& ability = C.Of<AbilityContainer>(0);
        if (!ability.CanSpell) return;
        ability.HasCommand = true;
        if (const EntityHandle foe = NearestFoe(9))
            ability.CommandDirection = (C.F.Get<Pose3D>(foe).Position - At()).XZ().Normalized();
    }

    // A thumb rests on the fire button, which aims at the nearest enemy on the screen.
    void HoldFire() {
        C.Of<InputLink>(0).AttackTarget = NearestFoe(9);
        C.Of<InputLink>(0).TargetAttackTick = C.Of<InputLink>(0).AttackTarget ? 4 : 0;
    }
    // Stands still, shoots, and heals without a pause.
    void HoldPlace() {
        HoldFire();
        Cast();
    }
    // Runs in a wide circle and shoots.
    void RunAbout() {
        HoldFire();
        Direction = FixedMath::Rotate(Direction, FixedNum(1) / 16);
        Push(Direction);
    }
    // Runs in a wide circle, shoots, and heals more than a second late.
    void Defend() {
        RunAbout();
        if (Health() < 45 && Random() % 16 == 0) Cast();
    }
    // Fights in a corner of the drill hall.
    void HoldCorner() {
        HoldFire();
        Walk({18, 0, 18});
        if (NearestFoe(4) && Random() % 4 == 0) Cast();
    }
    // Keeps away until two opponents are down, then charges at the others.
    void Brawl() {
        const EntityHandle foe = NearestFoe(60);
        if (!foe) return;
        const FixedVector3 place = C.F.Get<Pose3D>(foe).Position, offset = At() - place;
        const bool isNear = offset.SqrLength() < 20;
        if (isNear) HoldFire();
        if (isNear && Random() % 30 == 0) Cast();
        if (C.Progress >= 2)
            Walk(place);
        else if (isNear)
            Walk(At() + offset.Normalized() * 4 - At() / 8);
    }
    // Steals pears, but never uses the ability.
    void RunForPears() {
        static const FixedVector3 Pears[] = {{33, 0, 5}, {33, 0, -5}, {39, 0, 5}, {39, 0, -5}}, Basket{-25, 0, -4};
        Walk(HoldsPear() ? Basket : Pears[std::min(C.Progress, 3)]);
    }
    bool HoldsPear() { return StateDevSystem::GetKeepVar(C.F, C.Heroes[0], SdGraphConfig::GetVarKey("Loot")) == 1; }
    // Hesitates at each turn, forgets the ability in a quarter of the raids, and flees when it is hurt.
    void StealPears() {
        if (HoldsPear() != Held) {
            Held = !Held;
            Pause = 3 + int(Random() % 10);
            Forgets = Random() % 4 == 0;
        }
        if (Pause > 0 && --Pause > 0) return;
        if (!Forgets && At().X > 22) Cast();
        Flees = !Held && Health() < (Flees ? 60 : 35) && !C.Of<AvatarInvisible>(0).IsInvisible;
        Flees ? Walk({12, 0, 0}) : RunForPears();
    }
};

using Action = void (Person::*)();

// Players who follow the hint win some of their attempts. Those who stand still or only run lose nearly all.
TEST(Challenges, CanBeWonAndLost) {
    constexpr int Attempts = 20, Longest = 30 * 240;
    const struct {
        const char* Name;
        Action Play; // null: does nothing
        int MinWon, MaxWon;
    } cases[] = {{"Drill-Brawl", &Person::Brawl, 6, 19},
                 {"Drill-Brawl", nullptr, 0, 0},
                 {"Drill-Brawl", &Person::HoldFire, 0, 2},
                 {"Drill-Brawl", &Person::HoldCorner, 0, 6},
                 {"Drill-Brawl", &Person::RunAbout, 0, 3},
                 {"Yard-Tide", &Person::Defend, 6, 19},
                 {"Yard-Tide", nullptr, 0, 0},
                 {"Yard-Tide", &Person::HoldFire, 0, 0},
                 {"Yard-Tide", &Person::HoldPlace, 0, 0},
                 {"Yard-Tide", &Person::RunAbout, 0, 3},
                 {"Orchard-Thief", &Person::StealPears, 6, 19},
                 {"Orchard-Thief", nullptr, 0, 0},
                 {"Orchard-Thief", &Person::HoldFire, 0, 0},
                 {"Orchard-Thief", &Person::RunForPears, 0, 2}};
    const int64_t errors = common::SimLog::ErrorCount();
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.Name) + ", case " + std::to_string(&c - cases));
        int won = 0;
        for (int seed = 1; seed <= Attempts; ++seed) {
            Contest contest(c.Name, seed);
            Person person{contest, std::mt19937(uint32_t(seed))};
            for (int tick = 0; tick < Longest && contest.Results.empty(); tick += 3) {
                if (c.Play) (person.*c.Play)();
                contest.Run(3);
            }
            contest.Run(60);
            ASSERT_EQ(contest.Results.size(), 1u) << seed;
            won += contest.Results[0];
        }
        EXPECT_GE(won, c.MinWon);
        EXPECT_LE(won, c.MaxWon);
    }
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

// The first wave comes with the hero's first step, so the hero can't have walked before.
TEST(Challenges, FirstWaveOfHighTideHurtsOnce) {
    Contest contest("Yard-Tide", 1);
    Person person{contest, std::mt19937(1)};
    person.Push({1, 0});
    contest.Run(3);
    EXPECT_LT(person.Health(), 100);
    EXPECT_GT(person.Health(), 80);
}

} // namespace
} // namespace sim::tests
