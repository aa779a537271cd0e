#include <gtest/gtest.h>
#include <httplib.h>

#include <atomic>
#include <filesystem>
#include <mutex>
#include <random>
#include <thread>

#include "common/errors.h"
#include "tests/long_runs.h"
#include "tests/server/crowd.h"
#include "tests/server/raw_client.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

// A server is killed again and again while it is busy, and restarted with the same accounts. Everything that it has
// confirmed to clients by then must still be there at the end.
namespace tests {
namespace {

using namespace wire;

class Killed : public testing::Test {
  protected:
    Killed() { std::filesystem::create_directories(m_folder); }
    ~Killed() override { std::filesystem::remove_all(m_folder); }

    bool Start() {
        // On any free port, as another server may have taken the port used before the kill.
        m_server = std::make_unique<Program>(
            SERVER_PROGRAM, std::vector<std::string>{"--port", "0", "--accounts", m_folder + "/players.db",
                                                     "--admin-key", "key", "--tests", "--until-input-ends"});
        for (int i = 0; i < 12'000 && m_server->Lines.empty() && !m_server->HasEnded(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            m_server->Read();
        }
        if (!m_server->Lines.empty()) m_port = std::stoi(m_server->Printed("http://127.0.0.1:"));
        return !m_server->Lines.empty();
    }
    void Admin(const std::string& order) const {
        httplib::Client("127.0.0.1", m_port).Post("/admin", {{"admin-key", "key"}}, order, "application/json");
    }

    // What two friends do. When the server stops answering, the next two start anew.
    void PlayTwoFriends(int number, int patience) {
        RawClient ann(m_port, "0.0.0.0", "Ann " + std::to_string(number)), ben(m_port);
        ann.Patience = ben.Patience = patience;
        Confirmed("account", ann, "Ann " + std::to_string(number));
        Confirmed("account", ben, std::to_string(ben.Id));

        const std::string hero = R"("itemId":100500)";
        Admin(R"({"Act": "give", "Items": [1, 1500], "User": )" + std::to_string(ann.Id) + "}");
        if (ann.Post("/v1/client/store/buy", R"({"kind":"Hero","id":5})").find(hero) == std::string::npos) return;
        Confirmed("purchase", ann, hero);

        if (!ann.Connect(RawClient::Teams) || !ben.Connect(RawClient::Teams)) return;
        const std::string asks = common::ToJson(ChatContent::Create(ChatContentType::FriendApply, ""));
        ann.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, ben.Id, asks});
        if (!ben.Until([&] { return !ben.LobbyPackets.empty(); })) return;
        const std::string friends = R"("friends":[)" + std::to_string(ann.Id) + "]";
        if (ben.Post("/v1/client/friend/accept", R"({"userId":)" + std::to_string(ann.Id) + "}").find(friends) ==
            std::string::npos)
            return;
        Confirmed("friend", ben, friends);

        for (RawClient* each : {&ann, &ben}) each->Search(number);
        Admin(R"({"Act": "fill"})");
        for (RawClient* each : {&ann, &ben})
            if (!each->JoinMatch()) return;
        if (ann.Leave()) Confirmed("reward", ann, R"("met":[)" + std::to_string(ben.Id) + "]");
    }
    void Confirmed(const char* what, const RawClient& client, const std::string& text) {
        const std::lock_guard lock(m_lock);
        m_confirmed.push_back({what, client.Token, text});
    }

    struct Change {
        const char* What;
        std::string Token, Text; // Text: must be part of the player's profile
    };
    const std::string m_folder = testing::TempDir() + "killed_server" + std::to_string(getpid());
    std::atomic<int> m_port = 0;
    std::unique_ptr<Program> m_server;
    std::mutex m_lock;
    std::vector<Change> m_confirmed;
};

// KILLS=50: how often the server is killed.
TEST_F(Killed, ServerKeepsConfirmedChanges) {
    ASSERT_TRUE(Start());
    std::atomic<bool> ends = false;
    std::atomic<int> last = 0;
    // On a slow machine no pair may get its reward between two kills, so one gets it before the first.
    while (m_confirmed.empty() || std::string_view(m_confirmed.back().What) != "reward") PlayTwoFriends(++last, 30'000);
    std::vector<std::thread> players;
    for (int i = 0; i < 8; ++i)
        players.emplace_back([&] {
            while (!ends) try {
                    PlayTwoFriends(++last, 3000);
                } catch (const common::DataError&) { // no answer: the server isn't running just now
                    std::this_thread::sleep_for(std::chrono::milliseconds(50));
                }
        });
    std::minstd_rand random(std::random_device{}());
    bool isThere = true;
    const int kills = Setting("KILLS", 3);
    for (int i = 0; i < kills && isThere; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(500 + random() % 2500));
        m_server->Kill();
        isThere = Start();
    }
    ends = true;
    for (std::thread& each : players) each.join();
    ASSERT_TRUE(isThere) << "the server doesn't restart";
    std::map<std::string, int> kept, lost;
    for (const Change& each : m_confirmed) {
        httplib::Client http("127.0.0.1", m_port);
        const auto answer = http.Post("/v1/client/lobby/profile", {{"Authorization", "Bearer " + each.Token}}, "{}",
                                      "application/json");
        const bool isKept = answer && answer->body.find(each.Text) != std::string::npos;
        ++(isKept ? kept : lost)[each.What];
    }
    for (const char* what : {"account", "purchase", "friend", "reward"}) {
        std::printf("%d kills: of %d changes of type %s %d are lost\n", kills, kept[what] + lost[what], what,
                    lost[what]);
        EXPECT_EQ(lost[what], 0);
        EXPECT_GT(kept[what], 0) << what;
    }
}

} // namespace
} // namespace tests
