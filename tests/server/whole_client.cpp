// The whole client, headless: all screens, the battle's views and the controls, driven by touch events. It signs in by
// name, plays battles one after the other and prints what happens, one line per event, as online_player does.
//     whole_client http://127.0.0.1:8100 NAME [QUEUE [BATTLES [SECONDS]]]
// After SECONDS of fight it gives up through the settings; 0: never. With 0 BATTLES it follows orders from its input,
// one per line: see Orders.
#include <poll.h>
#include <signal.h>

#include <chrono>
#include <filesystem>
#include <random>
#include <sstream>

#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/framework/ui_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/screens/ui_chat_item_view.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/screen_hooks.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "common/errors.h"
#include "engine/scene/time.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "tests/client/client_pages.h"
#include "tests/client/headless_client.h"
#include "tests/server/print_line.h"
#include "tools/pictures/fingers.h"

namespace client {

using namespace wire;

namespace {

using tests::PrintLine;

volatile sig_atomic_t s_hasHung = 0;
// Signal handler: blocks the main thread for some ms. Other threads continue.
void Hang(int, siginfo_t* order, void*) {
    timespec left{order->si_value.sival_int / 1000, order->si_value.sival_int % 1000 * 1'000'000};
    while (nanosleep(&left, &left) != 0) {
    }
    s_hasHung = 1;
}

class TestClient : HeadlessClient {
  public:
    TestClient(const std::string& server, const std::string& settings) : HeadlessClient(server, settings) {
        ConnectScreens();
        UIManager::Instance().LoadCommon(); // dialogs
        DuvSceneManager::BattleLeft.Add([this] { m_awaitsResult = true; }, this);
    }
    ~TestClient() {
        DuvSceneManager::BattleLeft.RemoveOwner(this);
        lockstep::SessionRunner::ShutdownAll(true); // while the connection still exists
    }

    void PrintProblems() {
        std::istringstream lines(Problems);
        for (std::string line; std::getline(lines, line);)
            if (line.find("_Warn=") == line.npos) PrintLine("PROBLEM %s", line.c_str());
    }

    void SignIn(const std::string& name) {
        Expect(60, "login screen", [&] { return IsWaiting(); });
        Write("Name", name.c_str());
        Write("Password", "my secret");
        Press("SignIn");
        Expect(30, "answer to the sign-in", [&] { return IsInLobby() || IsWaiting(); });
        if (!IsInLobby()) PressSignUp(); // there is no account yet
        Expect(30, "lobby", [&] { return IsInBattle() || IsFree("Play"); });
        if (IsFree("SkipGuide")) SkipGuide();
        PrintLine("SIGNED IN %d", GameData::UserId());
    }

    void Play(const std::string& queue, int seconds) {
        Wait(1000); // a running battle is joined automatically
        if (!IsInBattle() && !MatchUtils::InGaming) {
            MatchUtils::SetModeByQueueName(queue);
            Press("Play");
        } else {
            PrintLine("BACK");
        }
        Battle(seconds);
    }

    // Follows orders from the input: what friends do in the lobby, by its buttons. Each order waits until it is
    // possible.
    void FollowOrders(const std::string& queue) {
        MatchUtils::SetModeByQueueName(queue);
        for (std::string line; line != "end";) {
            Expect(300, "order", [&] {
                PrintTeam();
                return ReadOrder(line);
            });
            const size_t end = std::min(line.find(' '), line.size());
            const auto order = std::ranges::find(Orders, std::string_view(line).substr(0, end), &Order::Name);
            if (order != std::end(Orders)) (this->*order->Do)(line.substr(std::min(end + 1, line.size())));
        }
    }

  private:
    struct Order {
        std::string_view Name;
        void (TestClient::*Do)(const std::string& rest); // rest: the line after the order's name
    };
    static const Order Orders[10];

    void CreateTeam(const std::string&) {
        Expect(30, "team connection", [] { return LobbyTeamUtils::Instance().isConnect; });
        Click("Slot1");
    }
    void JoinTeam(const std::string& code) {
        Click("JoinTeam");
        Expect(10, "field for the code", [&] {
            if (Node("TogetherView")) tests::Press("Join by a friend's code");
            return Find("Code", true);
        });
        Find("Code", true)->Get<engine::InputField>()->SetText(code);
        Find("Join", false)->Get<engine::Button>()->Click();
    }
    void LeaveTeam(const std::string&) { Click("Leave"); }
    void GetReady(const std::string&) { Click("Play"); }
    void Kick(const std::string& name) {
        engine::Button* mate = nullptr;
        Expect(20, "member", [&] {
            for (const char* slot : {"Slot1", "Slot2"})
                if (Node(slot)->FindBelow("Name")->Get<engine::Text>()->text == name)
                    mate = Node(slot)->Get<engine::Button>();
            return mate && mate->IsLive();
        });
        mate->Click();
        PressText("Remove from the team");
        PressText("Remove");
    }
    void PressText(const std::string& text) { // the button with this text
        Expect(20, text.c_str(), [&] { return tests::Press(text); });
    }
    // The host starts the search, the others get ready.
    void FightTogether(const std::string& seconds) {
        double pressed = 0; // a player who was disconnected has to press again
        Expect(600, "battle with friends", [&] {
            PrintTeam();
            const double now = engine::Time::Now();
            if (IsInBattle() || now - pressed < 1 || !Node("Play") || !IsFree("Play") || !LobbyTeamUtils::InRoom())
                return IsInBattle();
            const LobbyTeamUtils& team = LobbyTeamUtils::Instance();
            auto isReady = [](const LobbyPlayerPacket& player) {
                return player.Id == GameData::UserId() || LobbyTeamUtils::IsReady(player.State);
            };
            const bool presses = team.IsHostByUserId(0) ? std::ranges::all_of(team.RoomData().Players, isReady)
                                                        : !LobbyTeamUtils::IsReady(team.GetPlayerById(0).State);
            if (presses) {
                Press("Play");
                pressed = now;
            }
            return false;
        });
        Battle(std::atoi(seconds.c_str()));
    }

    void OpenChat(const char* shows) {
        Click("Chat");
        Expect(10, "chat", [&] { return Node(shows) != nullptr; });
    }
    void SendChat(const std::string& words) {
        OpenChat("Words");
        Write("Words", words.c_str());
        Press("Send");
        Press("Back");
    }
    void PressMessage(const std::string& words) { // presses another player's chat message
        OpenChat("World");
        Press("World"); // the chat to all
        engine::Button* message = nullptr;
        Expect(20, "words of a friend", [&] {
            if (!Node("List")) return false;
            for (auto* item : Node("List")->AllBelow<UIChatItemView>())
                if (item->msgText->text == words) message = item->Owner().Get<engine::Button>();
            return message != nullptr;
        });
        message->Click();
    }
    void Befriend(const std::string& words) {
        PressMessage(words);
        Expect(20, "question", [] { return tests::Press("Ask to be friends"); });
        Expect(20, "friend", [] { return tests::FindText("Cleo is your friend now") != nullptr; });
        Press("Back");
    }
    void Invite(const std::string& words) {
        PressMessage(words);
        Expect(20, "question", [] { return tests::Press("Ask into my team"); });
        Expect(20, "team", [] { return LobbyTeamUtils::InRoom(); });
        Press("Back");
    }

    void Battle(int seconds) {
        Expect(120, "battle", [&] { return IsInBattle() && Verified(); });
        for (const MatchPlayerPacket& player : BattleMatchData::Room.Players)
            if (player.Id == GameData::UserId()) PrintLine("SIDE %d", player.TeamId);
        PrintLine("JOINED %s", BattleMatchData::Room.RoomId.c_str());
        Expect(90, "fight", [&] { return Verified() && Verified()->GameStatus() == sim::GameStatus::Gaming; });
        Fight(seconds);
        // Until the result comes, the lobby seems free for a moment.
        const bool hasResult = std::exchange(m_awaitsResult, false);
        Expect(60, "result", [&] { return hasResult ? Node("ResultView") != nullptr : IsFree("Play"); });
        const SettlePlayerPacket& packet = BattleResultData::SettlementPacket;
        if (packet.UserId == GameData::UserId())
            PrintLine("SETTLED %s stars %d score %d gold %d", BattleMatchData::Room.RoomId.c_str(), packet.Stars,
                      packet.Score, packet.Gold);
        if (Node("ResultView")) {
            Wait(6000); // until all animations of the result have ended
            Press(Node("ToChest")->IsActive() ? "ToChest" : "ToLobby");
            Until([&] { return Node("ResultView") == nullptr; });
            if (Node("ChestView")) Press("Back");
        }
        Expect(60, "lobby after the battle", [&] { return IsFree("Play"); });
        PrintLine("LOBBY");
    }
    static bool ReadOrder(std::string& line) {
        line.clear();
        pollfd input{STDIN_FILENO, POLLIN, 0};
        if (poll(&input, 1, 0) <= 0) return false;
        char letter = 0;
        while (read(STDIN_FILENO, &letter, 1) == 1 && letter != '\n') line += letter;
        return !line.empty();
    }
    void PrintTeam() { // only when it has changed
        const LobbyRoomPacket& room = LobbyTeamUtils::Instance().RoomData();
        std::string now = "nobody";
        if (LobbyTeamUtils::InRoom()) {
            now = common::Format("{0} host {1}", room.Id, room.HostId);
            for (const LobbyPlayerPacket& player : room.Players)
                now += (LobbyTeamUtils::IsReady(player.State) ? " +" : " -") + player.Nickname;
        }
        if (now != std::exchange(m_team, now)) PrintLine("TEAM %s", now.c_str());
        const int stars = GameData::TotalStars;
        if (stars != std::exchange(m_stars, stars)) PrintLine("STARS %d", stars);
    }
    void Click(const char* button) {
        Expect(30, button,
               [&] { return Node(button) && Node(button)->Get<engine::Button>()->IsLive() && IsFree(button); });
        Press(button);
    }
    static engine::Object* Find(const char* name, bool isField) { // also in windows above the pages
        for (engine::Object* object : UIManager::Instance().MainUINode()->AllObjects())
            if (object->Name == name &&
                (isField ? object->Get<engine::InputField>() != nullptr
                         : object->Get<engine::Button>() && object->Get<engine::Button>()->IsLive()))
                return object;
        return nullptr;
    }
    static sim::Frame* Verified() { return VorlanTools::GetFrameVerified(); }
    static bool IsInBattle() { return DuvSceneManager::Instance().CurrentSceneName().ends_with("Game"); }
    bool IsFree(const char* button) { return Node(button) && Node(button)->Get<engine::Button>()->interactable; }
    void Expect(int seconds, const char* what, const std::function<bool()>& test) {
        if (Until(
                [&] {
                    PrintChecksum();
                    ConfirmDialog();
                    return test();
                },
                seconds * 1000))
            return;
        throw common::InvalidOperationError(std::string("no ") + what + "\n" +
                                            Log.substr(Log.size() - std::min<size_t>(Log.size(), 2000)));
    }
    static void ConfirmDialog() { // confirms dialogs, except those of a lost connection, which close on their own
        UIDialog& box = *UINetWorkLoading::Instance().dialogPage;
        if (!box.Owner().IsActive() || MatchFlow::Step() == MatchStep::Reconnecting) return;
        if (box.Asks("Match_ComesBack") || box.Asks("Match_NoNetwork")) return;
        PrintLine("BOX %s", box.contentText->textKey.c_str());
        box.OnClickOkBtn();
    }
    void PrintChecksum() {
        sim::Frame* frame = Verified();
        // The frame keeps the latest checksum: a busy machine may skip the tick itself.
        const int tick = frame ? frame->Number() / 30 * 30 : 0;
        if (tick == 0 || tick == m_printedTick) return;
        m_printedTick = tick;
        PrintLine("SUM %s %d %llu", BattleMatchData::Room.RoomId.c_str(), tick,
                  (unsigned long long)frame->Global()->HashCode);
    }

    glm::vec2 RandomOffset() { return glm::vec2(int(m_random() % 161) - 80, int(m_random() % 161) - 80); }
    static bool IsOver() {
        return UIWatchControl::IsShow || UIRewardWatchControl::IsShow || UIVersusWatchControl::IsShow;
    }

    static constexpr glm::vec2 Move{187, 562}, Attack{1136, 580}; // the sticks' positions on the screen

    // Returns the seconds from pushing the stick until the verified frame shows the hero running; 0: the fight is over.
    // Pushes the stick again while nothing happens.
    double InputDelay(int direction) {
        const auto begun = std::chrono::steady_clock::now();
        auto fights = [] {
            return !IsOver() && IsInBattle() && Verified() && !VorlanTools::GetVorlanGame()->LocalPlayers().empty();
        };
        auto runs = [&] {
            const int self = VorlanTools::GetVorlanGame()->LocalPlayers()[0].Index();
            return Verified()->GetPlayerInput(self)->MDirection.X * direction > lockstep::FixedNum(99) / 100;
        };
        tools::Touch(SDL_FINGERUP, 1, Move); // the touch may have started on something above the stick
        for (bool isDone = false; !isDone; tools::Touch(SDL_FINGERUP, 1, Move)) {
            tools::Touch(SDL_FINGERDOWN, 1, Move);
            tools::Touch(SDL_FINGERMOTION, 1, Move + glm::vec2(direction * 80, 0));
            isDone = Until([&] { return !fights() || runs(); }, 1000);
        }
        return fights() ? std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count() : 0;
    }
    void PrintDelays() { // measured just after a hang, and again later
        const double after = InputDelay(-1);
        Wait(2000);
        const double usual = InputDelay(1);
        if (after != 0 && usual != 0) PrintLine("ANSWERS %.2f %.2f", after, usual);
    }

    void Fight(int seconds) {
        const auto isOver = [this] {
            PrintChecksum();
            return IsOver();
        };
        double fought = 0;
        bool hasBegun = false;
        for (int step = 0; !IsOver() && IsInBattle(); ++step) {
            // When the fight begins, the map still covers the sticks for a moment.
            if (std::exchange(s_hasHung, 0) && hasBegun) PrintDelays();
            // A lost battle has no frame, though its scene stays until the message is confirmed.
            hasBegun = Verified() && Verified()->GameStatus() == sim::GameStatus::Gaming;
            tools::Touch(step % 4 == 0 ? SDL_FINGERDOWN : SDL_FINGERMOTION, 1, Move + RandomOffset());
            tools::Touch(SDL_FINGERDOWN, 2, Attack);
            if (step % 3 == 0) tools::Touch(SDL_FINGERMOTION, 2, Attack + RandomOffset());
            Until(isOver, 400);
            tools::Touch(SDL_FINGERUP, 2, Attack);
            if (step % 4 == 3) tools::Touch(SDL_FINGERUP, 1, Move);
            Until(isOver, 100);
            fought += 0.5;
            ConfirmDialog();
            if (seconds == 0 || fought < seconds || MatchFlow::Step() == MatchStep::Reconnecting) continue;
            fought -= 5; // tries again after 5 s, as the request may get lost
            PrintLine("GIVES UP");
            UISet::Show();
            Wait(500);
            auto* root = engine::Scene::Find("MainUINode");
            if (auto* settings = root->GetBelow<UISet>()) settings->OnLeaveRoom(); // none: the battle has just ended
            Wait(500);
            if (auto* dialog = UIDialogController::Instance().dialogPage.Get(); dialog && dialog->IsLive())
                dialog->OnClickOkBtn();
            Until([] { return IsOver() || !IsInBattle(); }, 4000);
        }
        PrintLine("OVER rank %d", BattleResultData::TeamRank);
        if (seconds != 0) Wait(4000); // the player's place is shown
        if (IsInBattle()) GameEvent::DispatchEvent("UIWatchControl_ToLobby");
        Expect(60, "lobby", [] { return !IsInBattle(); });
    }

    std::mt19937 m_random{std::random_device{}()};
    int m_printedTick = -1, m_stars = -1;
    std::string m_team = "nobody";
    bool m_awaitsResult = false; // the lobby opens with the result
};

const TestClient::Order TestClient::Orders[] = {
    {"create", &TestClient::CreateTeam}, {"join", &TestClient::JoinTeam}, // by the team's number
    {"leave", &TestClient::LeaveTeam},   {"kick", &TestClient::Kick},
    {"say", &TestClient::SendChat},      {"befriend", &TestClient::Befriend}, // the sender of this chat message
    {"invite", &TestClient::Invite},     {"press", &TestClient::PressText},
    {"ready", &TestClient::GetReady},    {"fight", &TestClient::FightTogether}, // for this number of seconds
};

int Run(int count, char** texts) {
    if (count < 3) throw common::ArgumentError("whole_client SERVER NAME [QUEUE [BATTLES [SECONDS]]]");
    const std::string settings = std::filesystem::temp_directory_path() / ("whole_client_" + std::to_string(getpid()));
    {
        TestClient player(texts[1], settings);
        player.SignIn(texts[2]);
        if (count > 4 && std::atoi(texts[4]) == 0) player.FollowOrders(texts[3]);
        for (int battles = count > 4 ? std::atoi(texts[4]) : 1; battles > 0; --battles)
            player.Play(count > 3 ? texts[3] : "battle_royale_single", count > 5 ? std::atoi(texts[5]) : 0);
        if (common::SimLog::ErrorCount() > 0) player.PrintProblems();
        PrintLine("END errors %lld", (long long)common::SimLog::ErrorCount());
    }
    std::filesystem::remove(settings);
    return 0;
}

} // namespace
} // namespace client

int main(int count, char** texts) {
    struct sigaction hang{};
    hang.sa_sigaction = &client::Hang;
    hang.sa_flags = SA_SIGINFO | SA_RESTART;
    sigaction(SIGUSR1, &hang, nullptr);
    try {
        return client::Run(count, texts);
    } catch (const std::exception& error) {
        tests::PrintLine("FAILED %s", error.what());
        return 1;
    }
}
