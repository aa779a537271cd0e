#include <gtest/gtest.h>

#include "sim/model/runtime_player.h"
#include "tests/online/stranger.h"

// What one altered game, or somebody without any, tries against the whole server: nobody else notices.
namespace tests {
namespace {

using namespace lockstep;

class Strangers : public testing::Test {
  protected:
    Strangers() : Server({.BotsFrom = 0, .FillAfter = 300, .StartAfter = 2500}) { Server.Start(); }
    tools::GameServer Server;
};

TEST_F(Strangers, JoinDataWithATailEndNoBattle) {
    Stranger honest(Server), evil(Server), elsewhere(Server);
    ASSERT_TRUE(Stranger::Enter({&honest, &evil}) && Stranger::Enter({&elsewhere}));
    auto join = [&](size_t tail) {
        auto data = sim::RuntimePlayer::ToByteArray({evil.Id, 0, 1, 21});
        data.resize(data.size() + tail);
        return PlayerTickInput{TickInputFlags::None, {}, std::move(data)};
    };
    for (size_t tail : {1, 300, int(MaxTickData) - 16, int(MaxTickData) - 12})
        for (int i = 0; i < 10; ++i) {
            evil.SayTick(join(tail));
            evil.Until([] { return false; }, 20);
        }
    for (Stranger* each : {&honest, &elsewhere}) {
        const int tick = each->Tick;
        EXPECT_TRUE(each->Until([&] { return each->Tick > tick + 30; })) << "the battle goes on";
        EXPECT_EQ(each->Connections, 0);
    }
}

} // namespace
} // namespace tests
