#include <gtest/gtest.h>
#include <httplib.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <span>
#include <thread>

#include "common/errors.h"
#include "tests/server/raw_client.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

// Forty-eight new players behind one address do the same things at the same moment: sign up, befriend and invite each
// other, form teams and play. No request may be refused, or wait long because of the others.
namespace tests {
namespace {

using namespace wire;

constexpr int TeamSize = 3, Version = 1;

void Expect(bool isTrue, const std::string& what) {
    if (!isTrue) throw common::InvalidOperationError("no " + what);
}

class NewPlayer {
  public:
    NewPlayer(server::GameServer& server, std::vector<NewPlayer>& all, int number)
        : m_server(server), m_all(all), m_number(number) {}

    void SignUp() { // after two tries to log in without an account
        httplib::Client http("127.0.0.1", m_server.Port());
        http.set_read_timeout(60); // hashing passwords takes a busy machine long
        const std::string body = R"({"isLogin":true,"username":")" + Name() + R"(","password":"my secret"})";
        for (int i = 0; i < 2; ++i) {
            const auto answer = http.Post("/auth/password", body, "application/json");
            Expect(answer && answer->body.find("Wrong name") != std::string::npos, "usual answer to a wrong name");
        }
        m_client = std::make_unique<RawClient>(m_server, "127.0.0.1", Name());
        Expect(m_client->Id != 0, "account");
    }
    void OpenLobby() {
        Expect(m_client->Post("/v1/client/lobby/profile", "{}").find(Name()) != std::string::npos, "profile");
        Expect(m_client->Connect(RawClient::Teams), "connection to the lobby");
    }
    // Becomes friends with the next players, found by name.
    void Befriend() {
        constexpr int Friends = 2;
        for (int i = 1; i <= Friends; ++i) {
            const std::string found =
                m_client->Post("/v1/client/friend/find", R"({"name":")" + Neighbour(i).Name() + "\"}");
            const size_t at = found.find("\"userId\":");
            Expect(at != std::string::npos, "friend of this name");
            Write(std::atoi(&found[at + 9]), ChatContentType::FriendApply);
        }
        for (int i = 0; i < Friends; ++i) {
            const int32_t sender = Next(ChatContentType::FriendApply).SenderId;
            const std::string answer =
                m_client->Post("/v1/client/friend/accept", R"({"userId":)" + std::to_string(sender) + "}");
            Expect(answer.find(Name()) != std::string::npos, "friendship");
            Write(sender, ChatContentType::FriendApplyResult);
        }
        for (int i = 0; i < Friends; ++i) Next(ChatContentType::FriendApplyResult);
    }
    void AskOnePlayer() { // all send a friend request to the same player
        if (m_number != 0) Write(m_all[0].m_client->Id, ChatContentType::FriendApply);
    }
    void Greet() { // in the chat to all
        const std::string words = common::ToJson(ChatContent::Create(ChatContentType::Text, "Hello"));
        const ChatReqPacket message{ChatMsgChannel::PublicWorld, 0, words};
        Expect(Ask(LobbyPacketType::OpChat, message, ChatRetPacket()).Code == ChatRetCode::Success, "greeting");
    }
    void FormTeam() {
        if (!IsHost()) {
            Join(std::atoi(common::FromJson<ChatContent>(Next(ChatContentType::Invite).Content).ContentValue.c_str()));
            const UpdatePlayerReqPacket ready{LobbyPlayerState::Ready, 0, 0, ""};
            return Expect(Ask(LobbyPacketType::OpUpdatePlayer, ready, UpdatePlayerRetPacket()).Code ==
                              UpdatePlayerRetCode::Success,
                          "ready state");
        }
        const CreateRoomReqPacket wanted{"Friends", Queue, TeamSize, false, 0, "", Version};
        const auto made = Ask(LobbyPacketType::OpCreateRoom, wanted, CreateRoomRetPacket());
        Expect(made.Code == RoomCreateRetCode::Success, "team");
        Join(made.RoomId);
        for (int i = 1; i < TeamSize; ++i)
            Write(Neighbour(i).m_client->Id, ChatContentType::Invite, std::to_string(made.RoomId));
        Expect(m_client->Until([&] { return Team().Players.size() == TeamSize; }), "friends in the team");
    }
    void FindBattle() {
        if (IsHost()) {
            const UpdateRoomReqPacket search{LobbyRoomState::Matching, false, 0, ""};
            Expect(Ask(LobbyPacketType::OpUpdateRoom, search, UpdateRoomRetPacket()).Code == UpdateRoomRetCode::Success,
                   "search");
            m_client->Search(Version, Queue, {Neighbour(1).m_client->Id, Neighbour(2).m_client->Id});
            while (!m_client->HasMatch()) Pause(500);
        }
        Expect(m_client->Until([&] { return Team().State == LobbyRoomState::Playing; }), "battle for the team");
        Expect(m_client->JoinMatch(), "place in the battle");
    }
    void Fight() {
        Expect(m_client->Until([&] { return m_client->Room.State == MatchRoomState::Playing; }), "begin of the battle");
        const int end = m_client->Tick + 60;
        const auto fight = [&] {
            m_client->SendTick({lockstep::TickInputFlags::Repeatable, {}, {}});
            return m_client->Tick >= end;
        };
        Expect(m_client->Until(fight), "two seconds of fight");
        Expect(m_client->Leave(), "reward");
    }
    void Shop() {
        const std::string answer = m_client->Post("/v1/client/store/buy", R"({"kind":"Chest","id":1})");
        Expect(answer.find("\"Chest 1\"") != std::string::npos, "free chest");
    }

  private:
    static constexpr const char* Queue = "battle_royale_team";

    std::string Name() const { return "Player " + std::to_string(m_all.size()) + "." + std::to_string(m_number); }
    NewPlayer& Neighbour(int distance) { return m_all[(size_t(m_number) + size_t(distance)) % m_all.size()]; }
    bool IsHost() const { return m_number % TeamSize == 0; }
    void Pause(int milliseconds) {
        m_client->Until([] { return false; }, milliseconds);
    }
    template <class Request, class Answer>
    Answer Ask(LobbyPacketType type, const Request& request, Answer answer) {
        std::erase_if(m_client->LobbyPackets, [&](const wire::Bytes& each) { return each[0] == std::byte(type); });
        m_client->Send(type, request);
        Expect(m_client->Until([&] { return Last(type, answer); }), "answer");
        return answer;
    }
    template <class Packet>
    bool Last(LobbyPacketType type, Packet& packet) {
        for (size_t i = m_client->LobbyPackets.size(); i > 0; --i) {
            PacketReader reader(m_client->LobbyPackets[i - 1]);
            LobbyPacketType packetType{};
            reader.Get(packetType);
            if (packetType != type) continue;
            reader.Get(packet);
            return true;
        }
        return false;
    }
    LobbyRoomPacket Team() {
        LobbyRoomPacket team;
        Last(LobbyPacketType::UpdateRoom, team);
        return team;
    }
    void Join(int32_t room) {
        const Lobby::JoinRoomReqPacket request{room, "", Version};
        Expect(Ask(LobbyPacketType::OpJoinRoom, request, Lobby::JoinRoomRetPacket()).Code ==
                   Lobby::JoinRoomRetCode::Success,
               "place in the team");
    }
    void Write(int32_t to, ChatContentType type, const std::string& value = "") { // no faster than a player can type
        const ChatReqPacket message{ChatMsgChannel::Private, to, common::ToJson(ChatContent::Create(type, value))};
        const auto code = Ask(LobbyPacketType::OpChat, message, ChatRetPacket()).Code;
        Expect(code == ChatRetCode::Success, "way for " + std::string(ToText(type)) + ": " + std::to_string(int(code)));
        Pause(600);
    }
    ChatMsgPacket Next(ChatContentType type) { // waits for the next private message of this type
        ChatMsgPacket message;
        auto isMatch = [&](const wire::Bytes& each) {
            if (each[0] != std::byte(LobbyPacketType::ChatMsg)) return false;
            PacketReader reader(std::span<const std::byte>(each).subspan(1));
            reader.Get(message);
            return common::FromJson<ChatContent>(message.Content).ContentType == type;
        };
        auto next = m_client->LobbyPackets.end();
        const bool hasCome = m_client->Until([&] {
            next = std::ranges::find_if(m_client->LobbyPackets, isMatch);
            return next != m_client->LobbyPackets.end();
        });
        Expect(hasCome, std::string(ToText(type)));
        m_client->LobbyPackets.erase(next);
        return message;
    }

    server::GameServer& m_server;
    std::vector<NewPlayer>& m_all;
    const int m_number;
    std::unique_ptr<RawClient> m_client;
};

struct Step {
    const char* Name;
    void (NewPlayer::*Do)();
};
constexpr Step Steps[] = {{"sign up", &NewPlayer::SignUp},
                          {"open the lobby", &NewPlayer::OpenLobby},
                          {"befriend two", &NewPlayer::Befriend},
                          {"ask one player", &NewPlayer::AskOnePlayer},
                          {"greet", &NewPlayer::Greet},
                          {"form teams", &NewPlayer::FormTeam},
                          {"find a battle", &NewPlayer::FindBattle},
                          {"fight", &NewPlayer::Fight},
                          {"shop", &NewPlayer::Shop}};

// Returns the seconds that the slowest player needs for each step.
std::vector<double> PlayAllSteps(server::GameServer& server, int count) {
    std::vector<NewPlayer> all;
    for (int i = 0; i < count; ++i) all.emplace_back(server, all, i);
    std::vector<double> longest;
    for (const Step& step : Steps) {
        std::vector<std::future<double>> times;
        for (NewPlayer& each : all)
            times.push_back(std::async(std::launch::async, [&] {
                const auto begun = std::chrono::steady_clock::now();
                (each.*step.Do)();
                return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
            }));
        longest.push_back(0);
        std::map<std::string, int> problems;
        for (auto& time : times) try {
                longest.back() = std::max(longest.back(), time.get());
            } catch (const std::exception& error) {
                ++problems[error.what()];
            }
        for (const auto& [problem, people] : problems)
            ADD_FAILURE() << people << " of " << count << " can't " << step.Name << ": " << problem;
        if (!problems.empty()) break; // the players would wait for those who failed
    }
    return longest;
}

TEST(SharedAddress, PlayersDontDelayEachOther) {
    server::GameServer server({.ExemptsLocalhost = false, .BotsFrom = 1'000, .FillAfter = 3'000});
    server.Start();
    const std::vector<double> few = PlayAllSteps(server, 2 * TeamSize), all = PlayAllSteps(server, 16 * TeamSize);
    ASSERT_EQ(few.size(), std::size(Steps));
    for (size_t i = 0; i < all.size(); ++i) {
        std::printf("%-15s %5.1f s in two teams, %5.1f s in sixteen\n", Steps[i].Name, few[i], all[i]);
        EXPECT_LT(all[i], few[i] + 60) << Steps[i].Name; // a busy machine takes a while for so many
    }
}

} // namespace
} // namespace tests
