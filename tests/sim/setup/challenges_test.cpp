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

// Steals pears like a person of middling skill: hesitates at each turn, forgets the ability in a quarter of the raids,
// and flees when it is hurt.
struct Thief {
    Contest& C;
    std::mt19937 Random;
    int Pause = 0;
    bool Held = false, Forgets = false, Flees = false;

    void Walk(FixedVector3 to) {
        const FixedVector3 at = C.Of<Pose3D>(0).Position;
        std::vector<FixedVector3> way;
        C.Map->FindNavMesh("NavMesh")->FindPath(at, to, NavRegionMask::Default(), way, 64);
        for (const FixedVector3& corner : way) {
            if ((corner - at).SqrLength() < FixedNum(1) / 4) continue;
            C.Of<InputLink>(0).TargetMoveTick = 4;
            C.Of<InputLink>(0).TargetMoveDirection = (corner - at).XZ().Normalized();
            return;
        }
    }
    void Play() { // every 3 ticks
        static const FixedVector3 Pears[] = {{33, 0, 5}, {33, 0, -5}, {39, 0, 5}, {39, 0, -5}}, Basket{-25, 0, -4};
        const bool holds = StateDevSystem::GetKeepVar(C.F, C.Heroes[0], SdGraphConfig::GetVarKey("Loot")) == 1;
        if (holds != std::exchange(Held, holds)) {
            Pause = 3 + int(Random() % 10);
            Forgets = Random() % 4 == 0;
        }
        if (Pause > 0 && --Pause > 0) return;
        if (C.Of<AbilityContainer>(0).CanSpell && !Forgets && C.Of<Pose3D>(0).Position.X > 22)
            C.Of<AbilityContainer>(0).HasCommand = true;
        if (holds) return Walk(Basket);
        const Damageable& body = C.Of<Damageable>(0);
        const int health = 100 * (body.Health + body.ReplyHealth) / (body.MaxHealth + body.MaxReplyHealth);
        Flees = health < (Flees ? 60 : 35) && !C.Of<AvatarInvisible>(0).IsInvisible;
        Walk(Flees ? FixedVector3{12, 0, 0} : Pears[std::min(C.Progress, 3)]);
    }
};

// Middling players win most of their attempts, but not all; one who does nothing loses.
TEST(Challenges, CanBeWonAndLost) {
    constexpr int Attempts = 20, Longest = 30 * 240;
    const struct {
        const char* Name;
        int Bot, Least, Most; // strength of the bot, won attempts
    } cases[] = {{"Drill-Brawl", 3, 10, 18}, {"Yard-Tide", 3, 8, 16}, {"Orchard-Thief", 0, 8, 15}};
    const int64_t errors = common::SimLog::ErrorCount();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        int won = 0;
        for (int seed = 1; seed <= Attempts; ++seed) {
            Contest contest(c.Name, c.Bot, seed);
            Thief thief{contest, std::mt19937(uint32_t(seed))};
            for (int tick = 0; tick < Longest && contest.Results.empty(); tick += 3) {
                if (c.Bot == 0) thief.Play();
                contest.Run(3);
            }
            contest.Run(60);
            ASSERT_EQ(contest.Results.size(), 1u) << seed;
            won += contest.Results[0];
        }
        EXPECT_GE(won, c.Least);
        EXPECT_LE(won, c.Most);

        Contest idle(c.Name, 0, 1);
        idle.Run(Longest);
        EXPECT_EQ(idle.Results, std::vector<bool>{false});
    }
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

} // namespace
} // namespace sim::tests
