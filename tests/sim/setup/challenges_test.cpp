#include <gtest/gtest.h>

#include <random>

#include "common/content.h"
#include "common/json.h"
#include "common/log.h"
#include "lockstep/nav/navigation.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/ability.h"
#include "sim/model/avatar_state.h"
#include "sim/model/damageable.h"
#include "sim/model/events.h"
#include "sim/model/npc.h"
#include "sim/model/prop_picker.h"
#include "tests/sim/setup/content_match.h"

// The heroes' own challenges, played by bots.
namespace sim::tests {
namespace {

struct Contest : ContentMatch {
    // bot: strength of the bot that plays the player's hero; 0: the hero does nothing by itself
    Contest(const std::string& name, int bot, int seed) : ContentMatch(name, seed) {
        const std::string file = common::ContentFile("Packages/Configs/Challenges/" + name);
        const common::JsonDocument challenge = common::JsonDocument::Load(file);
        std::vector<PlayerData> players;
        for (const common::JsonValue& each : challenge.Root().At("players")) {
            PlayerData player;
            player.UserId = int32_t(players.size()) + 1;
            player.AvatarId = int32_t(each.At("roleId").AsInt());
            player.Flag = int32_t(each.At("flag").AsInt());
            player.Level = 1;
            player.BotStrength = players.empty() ? bot : int32_t(each.At("botStrength").AsInt());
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

// Controls the hero like a player of average skill. Actions are called every 3 ticks.
struct Person {
    Contest& C;
    std::mt19937 Random;
    int Pause = 0;
    bool Held = false, Forgets = false, Flees = false;

    FixedVector3 At() { return C.Of<Pose3D>(0).Position; }
    int Health() { // percent
        const Damageable& body = C.Of<Damageable>(0);
        return 100 * (body.Health + body.ReplyHealth) / (body.MaxHealth + body.MaxReplyHealth);
    }
    void Cast() {
        if (C.Of<AbilityContainer>(0).CanSpell) C.Of<AbilityContainer>(0).HasCommand = true;
    }
    void Walk(FixedVector3 to) {
        std::vector<FixedVector3> path;
        C.Map->FindNavMesh("NavMesh")->FindPath(At(), to, NavRegionMask::Default(), path, 64);
        for (const FixedVector3& corner : path) {
            if ((corner - At()).SqrLength() < FixedNum(1) / 4) continue;
            C.Of<InputLink>(0).TargetMoveTick = 4;
            C.Of<InputLink>(0).TargetMoveDirection = (corner - At()).XZ().Normalized();
            return;
        }
    }
    // Hesitates at each turn, forgets the ability in a quarter of the raids, and flees when it is hurt.
    void StealPears() {
        static const FixedVector3 Pears[] = {{33, 0, 5}, {33, 0, -5}, {39, 0, 5}, {39, 0, -5}}, Basket{-25, 0, -4};
        const bool holds = StateDevSystem::GetKeepVar(C.F, C.Heroes[0], SdGraphConfig::GetVarKey("Loot")) == 1;
        if (holds != std::exchange(Held, holds)) {
            Pause = 3 + int(Random() % 10);
            Forgets = Random() % 4 == 0;
        }
        if (Pause > 0 && --Pause > 0) return;
        if (!Forgets && At().X > 22) Cast();
        if (holds) return Walk(Basket);
        Flees = Health() < (Flees ? 60 : 35) && !C.Of<AvatarInvisible>(0).IsInvisible;
        Walk(Flees ? FixedVector3{12, 0, 0} : Pears[std::min(C.Progress, 3)]);
    }
    // Stands still and shoots at the nearest monster, as with a thumb that rests on the fire button.
    void Shoot() {
        EntityHandle nearest;
        FixedNum best = 100; // square of the pistol's range
        for (auto [entity, npc] : C.F.All<Npc>()) {
            const FixedNum distance = (C.F.Get<Pose3D>(entity).Position - At()).SqrLength();
            if (C.F.Get<Damageable>(entity).Health <= 0 || distance > best) continue;
            best = distance;
            nearest = entity;
        }
        C.Of<PropNodePicker>(0).IsAutoPickUp = false; // keeps the pistol
        C.Of<InputLink>(0).AttackTarget = nearest;
        C.Of<InputLink>(0).TargetAttackTick = nearest ? 4 : 0;
    }
    // Also steps back from monsters and heals, sometimes late.
    void Defend() {
        Shoot();
        if (Health() < 50 && Random() % 4 == 0) Cast();
        const EntityHandle nearest = C.Of<InputLink>(0).AttackTarget;
        if (!nearest) return;
        const FixedVector3 offset = At() - C.F.Get<Pose3D>(nearest).Position;
        if (offset.SqrLength() < 16) Walk(At() + offset.Normalized() * 4 - At() / 8);
    }
};

using Action = void (Person::*)();

// Players of average skill win some of their attempts; idle ones and those who only shoot lose.
TEST(Challenges, CanBeWonAndLost) {
    constexpr int Attempts = 20, Longest = 30 * 240;
    const struct {
        const char* Name;
        Action Play;  // null: a bot plays
        int Min, Max; // won attempts
    } cases[] = {{"Drill-Brawl", nullptr, 10, 18},
                 {"Yard-Tide", &Person::Defend, 4, 14},
                 {"Orchard-Thief", &Person::StealPears, 10, 19}};
    const int64_t errors = common::SimLog::ErrorCount();
    const auto run = [](Contest& contest, int seed, Action play) {
        Person person{contest, std::mt19937(uint32_t(seed))};
        for (int tick = 0; tick < Longest && contest.Results.empty(); tick += 3) {
            if (play) (person.*play)();
            contest.Run(3);
        }
        contest.Run(60);
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        int won = 0;
        for (int seed = 1; seed <= Attempts; ++seed) {
            Contest contest(c.Name, c.Play ? 0 : 3, seed);
            run(contest, seed, c.Play);
            ASSERT_EQ(contest.Results.size(), 1u) << seed;
            won += contest.Results[0];
        }
        EXPECT_GE(won, c.Min);
        EXPECT_LE(won, c.Max);

        for (int seed = 1; seed <= Attempts; ++seed) {
            Contest careless(c.Name, 0, seed);
            run(careless, seed, seed == 1 ? nullptr : &Person::Shoot);
            EXPECT_EQ(careless.Results, std::vector<bool>{false}) << seed;
        }
    }
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

} // namespace
} // namespace sim::tests
