#include "client/screens/screen_hooks.h"
#include "client/screens/ui_lobby_control.h"
#include "client/screens/ui_match_join_lobby.h"
#include "client/screens/ui_set.h"
#include "tests/client/framework/running_client.h"

namespace client {

// Signed in as a guest, in front of the lobby's own screens.
class LobbyTest : public RunningClient {
  protected:
    void SetUp() override {
        ConnectScreens();
        ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
        Press("Guest");
        ASSERT_TRUE(Until([&] { return Node("Play") != nullptr; })) << Log;
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    }
    bool IsFree(const char* button) { return Node(button) && Node(button)->Get<engine::Button>()->interactable; }
    std::string TextOf(const char* name) {
        Object* node = Node(name);
        auto* text = node ? node->Get<engine::Text>() : nullptr;
        if (!text && node) text = node->GetBelow<engine::Text>();
        return text ? text->text : "";
    }
};

TEST_F(LobbyTest, ShowsThePlayerAndLeadsToEveryPage) {
    EXPECT_EQ(TextOf("HeroName"), "Hedda");
    EXPECT_FALSE(TextOf("ModeName").empty());
    EXPECT_EQ(Log, "");
    Draw("03-lobby");

    Press("Hero");
    ASSERT_TRUE(Until([&] { return Node("Choose") != nullptr; })) << Log;
    Press("Next");
    ASSERT_TRUE(Until([&] { return IsFree("Choose"); })) << Log;
    Draw("03b-hero");
    Press("Choose");
    ASSERT_TRUE(Until([&] { return !IsFree("Choose"); })) << Log;
    EXPECT_NE(GameData::AvatarId(), 1001);
    Press("Back");
    ASSERT_TRUE(Until([&] { return Node("HeroView") == nullptr; })) << Log;
    Draw("03c-lobby-other-hero");

    Press("Mode");
    ASSERT_TRUE(Until([&] { return Node("PickView") != nullptr; })) << Log;
    Draw("03d-modes");
    Press("Back");
    ASSERT_TRUE(Until([&] { return Node("PickView") == nullptr; })) << Log;

    Press("Chat");
    ASSERT_TRUE(Until([&] { return Node("Words") != nullptr; })) << Log;
    Draw("03e-chat");
    Press("Back");

    Press("Settings");
    Draw("32-settings");
    UISet::Hide();
    Press("JoinTeam");
    Draw("30-join-team");
    UIMatchJoinLobby::Hide();
    EXPECT_EQ(Log, "");
}

} // namespace client
