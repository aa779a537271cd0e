#include "tests/client/covered_buttons.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

struct LobbyButtons : LobbyClient {
    void Look(const std::string& page) { // waits until animations have ended
        std::string covered;
        EXPECT_TRUE(Until([&] { return (covered = CoveredButtons()).empty(); }, 4000)) << page << ":\n" << covered;
    }
};

TEST_F(LobbyButtons, AreUncoveredOnEveryPage) {
    Look("Lobby");
    std::vector<std::string> pages;
    for (const auto* button : Node("LobbyView")->AllBelow<engine::Button>())
        if (button->IsLive() && button->IsInteractable()) pages.push_back(button->Owner().Name);
    for (const std::string& page : pages) {
        if (page == "Play" || page == "SkipGuide" || page.empty() || !Node(page.c_str())) continue;
        Press(page.c_str());
        Wait(600);
        Look(page);
        End();
        Begin(); // restarts in the lobby
        ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 20'000)) << Log;
    }
}

} // namespace client
