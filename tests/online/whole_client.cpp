// The whole client without a window: all screens, the battle's views and the controls, used by fingers on the glass. It
// signs in by name, plays battles one after the other and tells on its output what happens, a line each, as
// online_player does.
//     whole_client http://127.0.0.1:8100 NAME [QUEUE [BATTLES [SECONDS]]]
// After so many seconds of fight it gives up by the settings' button; 0: it plays to the end.
#include <filesystem>
#include <random>

#include "client/framework/game_event.h"
#include "client/framework/vorlan_tools.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "client/screens/mode_end_panels.h"
#include "client/screens/screen_hooks.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_dialog_controller.h"
#include "common/errors.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "tests/client/framework/headless_client.h"
#include "tests/online/tell.h"
#include "tools/pictures/fingers.h"

namespace client {
namespace {

using tests::Tell;

class Visitor : HeadlessClient {
  public:
    Visitor(const std::string& server, const std::string& settings) : HeadlessClient(server, settings) {
        ConnectScreens();
    }
    ~Visitor() { lockstep::SessionRunner::ShutdownAll(true); } // while its connection is still there

    void SignIn(const std::string& name) {
        Expect(60, "login screen", [&] { return IsWaiting(); });
        Write("Name", name.c_str());
        Write("Password", "secret1");
        for (const char* way : {"SignIn", "SignUp"}) { // who comes back finds his account
            Press(way);
            Expect(30, "answer to the sign-in", [&] { return IsInLobby() || IsWaiting(); });
            if (IsInLobby()) break;
        }
        Expect(30, "lobby", [&] { return IsInBattle() || IsFree("Play"); });
        Tell("SIGNED IN %d", GameData::UserId());
    }

    void Play(const std::string& queue, int seconds) {
        Until([] { return false; }, 1000); // a battle that still runs is entered by itself
        if (!IsInBattle() && !MatchUtils::InGaming) {
            MatchUtils::SetModeByQueueName(queue);
            Press("Play");
        } else {
            Tell("BACK");
        }
        Expect(120, "battle", [&] { return IsInBattle() && Verified(); });
        Tell("JOINED %s", BattleMatchData::Room.RoomId.c_str());
        Expect(90, "fight", [&] { return Verified() && Verified()->GameStatus() == sim::GameStatus::Gaming; });
        Fight(seconds);
        Expect(60, "result", [&] { return Node("ResultView") || IsFree("Play"); });
        const SettlePlayerPacket& packet = BattleResultData::SettlementPacket;
        if (packet.UserId == GameData::UserId())
            Tell("SETTLED %s stars %d score %d gold %d", BattleMatchData::Room.RoomId.c_str(), packet.Stars,
                 packet.Score, packet.Gold);
        if (Node("ResultView")) {
            Until([] { return false; }, 6000); // all its displays have come
            Press(Node("ToChest")->IsActive() ? "ToChest" : "ToLobby");
            Until([&] { return Node("ResultView") == nullptr; });
            if (Node("ChestView")) Press("Back");
        }
        Expect(30, "lobby after the battle", [&] { return IsFree("Play"); });
        Tell("LOBBY");
    }

  private:
    static sim::Frame* Verified() { return VorlanTools::GetFrameVerified(); }
    static bool IsInBattle() { return DuvSceneManager::Instance().CurrentSceneName().ends_with("Game"); }
    bool IsFree(const char* button) { return Node(button) && Node(button)->Get<engine::Button>()->interactable; }
    void Expect(int seconds, const char* what, const std::function<bool()>& test) {
        if (Until(
                [&] {
                    TellSum();
                    return test();
                },
                seconds * 1000))
            return;
        throw common::InvalidOperationError(std::string("no ") + what + "\n" +
                                            Log.substr(Log.size() - std::min<size_t>(Log.size(), 2000)));
    }
    void TellSum() {
        sim::Frame* frame = Verified();
        if (!frame || frame->Number() % 30 != 0 || frame->Number() == m_told) return;
        m_told = frame->Number();
        Tell("SUM %s %d %llu", BattleMatchData::Room.RoomId.c_str(), m_told, (unsigned long long)frame->Checksum());
    }

    glm::vec2 Anywhere() { return glm::vec2(int(m_random() % 161) - 80, int(m_random() % 161) - 80); }
    static bool IsOver() {
        return UIWatchControl::IsShow || UIRewardWatchControl::IsShow || UIVersusWatchControl::IsShow;
    }

    void Fight(int seconds) {
        constexpr glm::vec2 Move{187, 562}, Attack{1136, 580};
        double fought = 0;
        for (int step = 0; !IsOver() && IsInBattle(); ++step) {
            tools::Touch(step % 4 == 0 ? SDL_FINGERDOWN : SDL_FINGERMOTION, 1, Move + Anywhere());
            tools::Touch(SDL_FINGERDOWN, 2, Attack);
            if (step % 3 == 0) tools::Touch(SDL_FINGERMOTION, 2, Attack + Anywhere());
            Until([&] { return TellSum(), IsOver(); }, 400);
            tools::Touch(SDL_FINGERUP, 2, Attack);
            if (step % 4 == 3) tools::Touch(SDL_FINGERUP, 1, Move);
            Until([&] { return TellSum(), IsOver(); }, 100);
            fought += 0.5;
            if (seconds == 0 || fought < seconds) continue;
            Tell("GIVES UP");
            UISet::Show();
            Until([] { return false; }, 500);
            auto* root = engine::Scene::Find("MainUINode");
            root->GetBelow<UISet>()->OnLeaveRoom();
            Until([] { return false; }, 500);
            if (auto* dialog = root->GetBelow<UIDialog>(); dialog && dialog->IsLive()) dialog->OnClickOkBtn();
            Expect(30, "way out", [] { return IsOver() || !IsInBattle(); });
        }
        Tell("OVER rank %d", BattleResultData::TeamRank);
        if (seconds != 0) Until([] { return false; }, 4000); // one's place is told
        if (IsInBattle()) GameEvent::DispatchEvent("UIWatchControl_ToLobby");
        Expect(60, "lobby", [] { return !IsInBattle(); });
    }

    std::mt19937 m_random{std::random_device{}()};
    int m_told = -1;
};

int Run(int count, char** texts) {
    if (count < 3) throw common::ArgumentError("whole_client SERVER NAME [QUEUE [BATTLES [SECONDS]]]");
    const std::string settings = std::filesystem::temp_directory_path() / ("whole_client_" + std::to_string(getpid()));
    {
        Visitor visitor(texts[1], settings);
        visitor.SignIn(texts[2]);
        for (int battles = count > 4 ? std::atoi(texts[4]) : 1; battles > 0; --battles)
            visitor.Play(count > 3 ? texts[3] : "battle_royale_single", count > 5 ? std::atoi(texts[5]) : 0);
        Tell("END errors %lld", (long long)common::SimLog::ErrorCount());
    }
    std::filesystem::remove(settings);
    return 0;
}

} // namespace
} // namespace client

int main(int count, char** texts) {
    try {
        return client::Run(count, texts);
    } catch (const std::exception& error) {
        tests::Tell("FAILED %s", error.what());
        return 1;
    }
}
