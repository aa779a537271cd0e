#include <random>

#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_manager.h"
#include "client/screens/load_controller.h"
#include "engine/ui/group.h"
#include "lockstep/session/runner.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

using glm::vec2;

// Monkey test of the lobby: taps at random while responses are late, duplicated, damaged or lost. After each visit the
// lobby must still lead into a battle. LOBBY_VISITS=200 sets the number of visits, FIRST_VISIT=17 the first one.
class RandomLobbyTaps : public LobbyClient {
  protected:
    RandomLobbyTaps() : LobbyClient({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2500}) {}
    void TearDown() override { lockstep::SessionRunner::ShutdownAll(true); }

    static int FromEnvironment(const char* name, int usual) {
        const char* value = std::getenv(name);
        return value ? std::atoi(value) : usual;
    }
    int Pick(int count) { return int(m_random() % uint32_t(count)); }

    // --- Taps

    static bool IsWithin(const Object* object, const Object& owner) {
        while (object && object != &owner) object = object->Parent();
        return object != nullptr;
    }
    // The buttons that a tap on their centre would reach.
    static std::vector<engine::Button*> Buttons() {
        std::vector<engine::Button*> found;
        for (auto* button : Any("MainUINode")->AllBelow<engine::Button>()) {
            if (!button->IsLive() || !button->IsInteractable() || IsUnseen(button->Owner())) continue;
            const vec2 middle = MiddleOf(button->Owner()),
                       size = vec2(engine::Screen::Width(), engine::Screen::Height());
            if (middle.x < 0 || middle.y < 0 || middle.x > size.x || middle.y > size.y) continue;
            if (IsWithin(engine::Pointers::At(middle), button->Owner())) found.push_back(button);
        }
        return found;
    }
    static bool IsUnseen(const Object& object) {
        for (const Object* each = &object; each; each = each->Parent())
            if (const auto* group = each->Get<engine::Group>(); group && group->alpha < 0.1f) return true;
        return false;
    }
    void Tap(const engine::Button& button) {
        m_taps += button.Owner().Name + " ";
        LobbyClient::Tap(button.Owner());
    }
    void TapAnything() {
        const auto buttons = Buttons();
        if (!buttons.empty() && Pick(4) != 0) return Tap(*buttons[size_t(Pick(int(buttons.size())))]);
        m_taps += ". ";
        TapAt(vec2(Pick(1000), Pick(1000)) / 1000.f * vec2(engine::Screen::Width(), engine::Screen::Height()));
    }

    // --- The network

    void BreakSomething() { // damages the next one or two responses to a random request
        static const char* const paths[] = {
            "/v1/client/",       "/v1/client/lobby/profile", "/v1/client/store",  "/v1/client/chest",
            "/v1/client/friend", "/v1/client/account",       "/match/room/check", "/match/ticket"};
        static const char* const web[] = {"delay", "delay", "cut", "refuse", "rubbish", "empty"};
        static const char* const packets[] = {"delay", "silence", "double", "refuse", "rubbish", "cut"};
        const bool isWeb = Pick(4) != 0;
        const std::string what = isWeb ? paths[Pick(int(std::size(paths)))] : "team " + std::to_string(1 + Pick(12));
        const std::string how = isWeb ? web[Pick(int(std::size(web)))] : packets[Pick(int(std::size(packets)))];
        m_taps += "[" + what + " " + how + "] ";
        Server.Admin(R"({"On": ")" + what + R"(", "Do": ")" + how + R"(", "Ms": )" + std::to_string(50 + Pick(900)) +
                     R"(, "Times": )" + std::to_string(1 + Pick(2)) + "}");
    }

    // --- Back to the lobby

    static bool IsInBattle() { return DuvSceneManager::InGameScene(); }
    void LeaveBattle() {
        m_taps += "(battle) ";
        Wait(500); // the battle may still be loading
        if (BattleData::IsLocal) return GameEvent::DispatchEvent("UIWatchControl_ToLobby");
        Server.Admin(R"({"Act": "end"})"); // and the connection breaks
        if (MatchManager::Network().IsConnected())
            Server.Admin(R"({"Act": "cut", "Where": "match", "User": )" + std::to_string(GameData::UserId()) + "}");
        if (Until([this] { return !IsInBattle() || Reach({"Ok"}); }) && IsInBattle()) Tap(*Reach({"Ok"}));
        Until([] { return !IsInBattle(); }, 5000);
    }
    engine::Button* Reach(std::initializer_list<const char*> names) {
        const auto buttons = Buttons();
        for (const char* name : names)
            for (auto* button : buttons)
                if (button->Owner().Name == name) return button;
        return nullptr;
    }
    // Taps the buttons that any player would use to get back. False: none leads to the lobby.
    bool GoHome() {
        return Until(
            [&] {
                if (IsInBattle()) {
                    LeaveBattle();
                    return false;
                }
                if (IsInLobby() && IsFree("Play") && Reach({"Play"})) return true;
                const auto buttons = Buttons();
                if (auto* back = Reach({"CancelBtn", "Cancel", "Back", "Close", "Guest"}); back && Pick(4) != 0)
                    Tap(*back);
                else if (!buttons.empty())
                    Tap(*buttons[size_t(Pick(int(buttons.size())))]);
                Wait(250);
                return false;
            },
            60'000);
    }
    void Visit(int number) {
        m_random.seed(uint32_t(number));
        m_taps = "Visit " + std::to_string(number) + ": ";
        for (int tap = 0; tap < 60; ++tap) {
            if (IsInBattle()) LeaveBattle();
            if (Pick(5) == 0) BreakSomething();
            TapAnything();
            if (Pick(3) == 0) Wait(Pick(400));
        }
        Server.Admin(R"({"Act": "clear"})");
        m_taps += "\nhome: ";
        auto play = [&] {
            Wait(600); // otherwise Play could be ignored as a double tap, where Cancel was just pressed
            const auto* button = Reach({"Play"});
            if (!button) return false;
            Tap(*button);
            return Until(IsInBattle, 30'000);
        };
        ASSERT_TRUE(GoHome()) << m_taps << "\n" << Log;
        if (!play()) {
            // A page that was requested earlier may have opened only now, or the message that the account was deleted.
            ASSERT_FALSE(Reach({"Play"})) << m_taps << "\n" << Log;
            ASSERT_TRUE(GoHome()) << m_taps << "\n" << Log;
            ASSERT_TRUE(play()) << m_taps << "\n" << Log;
        }
        EXPECT_EQ(Log.find("stack traceback"), Log.npos) << m_taps << "\n" << Log;
    }

    std::mt19937 m_random;
    std::string m_taps; // all taps and faults, for the analysis of failures
};

TEST_F(RandomLobbyTaps, LeaveAWorkingLobby) {
    const int first = FromEnvironment("FIRST_VISIT", 1), visits = FromEnvironment("LOBBY_VISITS", 3);
    for (int visit = first; visit < first + visits && !HasFailure(); ++visit) {
        Log.clear();
        Visit(visit);
    }
}

} // namespace client
