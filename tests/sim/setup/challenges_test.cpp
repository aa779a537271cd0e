#include <gtest/gtest.h>

#include "common/content.h"
#include "common/json.h"
#include "common/log.h"
#include "lockstep/session/raised_events.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/player_data.h"
#include "sim/model/events.h"
#include "sim/model/input_link.h"
#include "sim/setup/system_setup.h"
#include "tests/sim/setup/content_frame.h"

// The heroes' own challenges, played by bots.
namespace sim::tests {
namespace {

struct Contest : ContentFrame {
    // bot: strength of the bot that plays the player's hero; 0: the hero does nothing by itself
    Contest(const std::string& name, int bot, int seed)
        : ContentFrame(name, SystemSetup::CreateSystems(), seed), F(*Frame) {
        F.Start();
        Run(1);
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
        AvatarUtils::UpdatePlayers(F, players);
        F.GameMatchEnd();
        F.BanInteract();
        F.GameStart();
        for (auto [entity, link] : F.All<InputLink>()) link->Player = PlayerSlot(link->UserId - 1);
    }
    void Run(int ticks) {
        for (; ticks > 0; --ticks) {
            TickInputs inputs;
            inputs.Tick = F.Number() + 1;
            inputs.Players.resize(sim::Frame::MaxPlayers);
            inputs.Commands.resize(sim::Frame::MaxPlayers);
            F.Simulate(inputs, false);
            DispatchEvents(Context->Events(), [this](SimEventBase& event) {
                if (event.Id == EventOnChallengeFinish::ID)
                    Results.push_back(bool(static_cast<EventOnChallengeFinish&>(event).Result));
            });
        }
    }

    sim::Frame& F;
    std::vector<bool> Results;
};

// Middling players win most of their attempts, but not all; one who does nothing loses.
TEST(Challenges, CanBeWonAndLost) {
    constexpr int Attempts = 20, Longest = 30 * 240;
    const struct {
        const char* Name;
        int Bot, Least, Most; // strength of the bot, won attempts
    } cases[] = {{"Drill-Brawl", 5, 13, 19}, {"Yard-Tide", 5, 10, 16}};
    const int64_t errors = common::SimLog::ErrorCount();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        int won = 0;
        for (int seed = 1; seed <= Attempts; ++seed) {
            Contest contest(c.Name, c.Bot, seed);
            for (int tick = 0; tick < Longest && contest.Results.empty(); ++tick) contest.Run(1);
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
