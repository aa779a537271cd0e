// The client's network code and simulation without a window. It signs in by name, plays battles one after the other
// with random input, and prints what happens, one line per event.
//     online_player http://127.0.0.1:8100 NAME [QUEUE [BATTLES [VERSION]]]
// Only players with the same VERSION are matched. Without one it is the content's.
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <thread>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/tables/base_config.h"
#include "common/log.h"
#include "engine/app/credentials.h"
#include "engine/app/settings.h"
#include "engine/net/web.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/session.h"
#include "lockstep/session/sim_game.h"
#include "sim/commands/attack.h"
#include "sim/commands/match_end.h"
#include "sim/commands/sync_players.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"
#include "sim/setup/map_path.h"
#include "tests/server/print_line.h"
#include "tools/battle/local_battle.h"

namespace {

using namespace sim;
using client::BattleMatchData::Room;
using tests::PrintLine;
using Clock = std::chrono::steady_clock;

class PlayerFrame : public Frame {
  public:
    using Frame::Frame;

  protected:
    void OnTickStart() override {
        if (IsVerified() && Number() % 30 == 0)
            PrintLine("SUM %s %d %llu", Room.RoomId.c_str(), Number(), (unsigned long long)Checksum());
    }
};

// The client's simulation of the battle that it has joined.
class Battle {
  public:
    Battle() {
        tools::BattleOptions options;
        options.Map = sim::MapAssetPath(client::BattleMatchData::MapName).substr(5);
        options.Players = std::max(2, client::BattleMatchData::PlayerCount);
        options.Seed = Room.Seed;
        m_setup = std::make_unique<tools::LocalBattle>(options);
        std::unique_ptr<FrameContextUser> context = m_setup->MakeContext(1);
        context->IsLocal = false;
        LockstepSessionConfig config = m_setup->Context().Config().Session;
        config.PlayerCount = Frame::MaxPlayers;
        m_game = std::make_unique<SimGame>(std::move(context), [](FrameSharedContext& c) {
            return std::make_unique<PlayerFrame>(static_cast<FrameContextUser&>(c));
        });
        RuntimeConfig runtime;
        runtime.Seed = Room.Seed;
        runtime.Map = AssetRef<SimMap>(client::BattleMatchData::MapGuid);
        auto communicator = std::make_unique<client::MatchCommunicator>(client::MatchManager::Network());
        m_game->SetSession(
            CreateOnlineSession(*m_game, config, 1, RuntimeConfig::ToByteArray(runtime), 0, std::move(communicator)));
        SimEventDispatcher::Subscribe<InputPollCallback>(this, [this](InputPollCallback& poll) { Poll(poll); });
    }
    ~Battle() { SimEventDispatcher::UnsubscribeAll(this); }

    Frame& Verified() { return static_cast<Frame&>(*m_game->VerifiedFrame()); }
    void Advance(int64_t microseconds) {
        m_game->Update(microseconds);
        if (!m_game->Session()->IsPaused() && !m_game->LocalPlayers().empty()) Act(m_game->LocalPlayers()[0]);
    }

  private:
    FixedVector2 Direction() {
        return {FixedNum(int(m_random() % 201) - 100) / 100, FixedNum(int(m_random() % 201) - 100) / 100};
    }
    void Poll(InputPollCallback& poll) {
        if (m_random() % 20 == 0) m_held.MDirection = Direction();
        if (m_random() % 30 == 0) m_held.ADirection = m_random() % 3 ? Direction() : FixedVector2();
        m_held.Type = m_held.ADirection == FixedVector2() ? InputType::Invalid : InputType::Attack;
        poll.SetInput(m_held.ToByteArray(), TickInputFlags::Repeatable);
    }
    // Attacks at random during the fight. Before it, sends once a second what the session needs next: join data, the
    // player list, the end of matching.
    void Act(PlayerSlot self) {
        Frame& frame = Verified();
        if (frame.GameStatus() == GameStatus::Gaming && m_random() % 10 == 0) {
            CommandAttack attack;
            attack.Direction = Direction();
            m_game->SendCommand(attack);
        }
        if (frame.Number() < m_sentAt + 30) return;
        m_sentAt = frame.Number();
        if (!frame.PlayerData().contains(self.Index())) {
            RuntimePlayer data;
            data.UserId = client::GameData::UserId();
            data.TeamNum = client::BattleMatchData::TeamSize;
            data.MaxCount = client::BattleMatchData::PlayerCount;
            m_game->SendPlayerData(self, RuntimePlayer::ToByteArray(data));
        } else if (frame.GameStatus() == GameStatus::Matching && Room.State == wire::MatchRoomState::Playing) {
            CommandSyncPlayers list;
            list.TimeStamp = client::BattleMatchData::Time;
            PlayerData::Encode(client::BattleMatchData::Players, list.Data);
            CommandMatchEnd end;
            end.TimeStamp = list.TimeStamp;
            m_game->SendCommand(frame.Global()->TimeStamp < list.TimeStamp ? static_cast<CommandBase&>(list) : end);
        }
    }

    std::unique_ptr<tools::LocalBattle> m_setup;
    std::unique_ptr<SimGame> m_game;
    std::mt19937 m_random{std::random_device{}()};
    Input m_held;
    int m_sentAt = -30;
};

struct SignedIn {
    int32_t PlayerId = 0;
    std::string AccessToken, Message;
    RECORD(SignedIn, 0, PlayerId, AccessToken, Message)
};

class Player {
  public:
    Player(std::string server, const std::string& name, std::string queue, int version) : m_queue(std::move(queue)) {
        for (int tries = 1; !SignIn(server, name); ++tries) { // many players may sign up at the same time
            if (tries == 20) throw common::InvalidOperationError("sign-in: " + m_account.Message);
            std::this_thread::sleep_for(std::chrono::seconds(1));
        }
        client::MatchQueueConfig queues = client::MatchQueueConfig::Instance();
        client::MatchServerData node;
        node.name = "Home";
        node.lobbyUrl = server;
        queues.serverNodes = {node};
        client::MatchQueueConfig::SetInstance(queues);
        client::ServerUtils::SetUnlockNodes("");
        engine::Credentials::SetStore(nullptr);
        client::GameData::UpdateToken("", m_account.AccessToken, false);
        client::GameData::SetUserId(m_account.PlayerId);
        client::BaseConfig::Instance().version = version;
        client::NetHost& host = client::Host();
        host.Token = [this] { return m_account.AccessToken; };
        host.EnterRoom = [this] { m_enters = true; };
        host.OnNetWorkError = [this] {
            PrintLine("LOST");
            m_battle = nullptr;
            client::BattleMatchData::InitRoomData(); // as the lobby does
            m_isFree = true;
        };
        client::BattleResultData::GetFrameVerified = [this] { return m_battle ? &m_battle->Verified() : nullptr; };
        client::MatchUtils::JoinTimeout = INT32_MAX; // the client would time out without a session of its own making
        client::MatchUtils::InitMatchUtils();
        on("OnMatchFound", [] {
            PrintLine("FOUND");
            client::MatchUtils::Connect(client::BattleMatchData::Ip, client::BattleMatchData::Port);
        });
        on("OnMatchTimeout", [this] {
            PrintLine("TIMEOUT");
            m_isFree = true;
        });
        client::ServerUtils::UpdateServerInfoAsync({}, {});
    }
    ~Player() { client::GameEvent::UnRegAllEvent(this); }

    // Runs one frame; false: all battles are played.
    bool Step(int64_t microseconds, int battles) {
        common::MainThread::Pump();
        engine::Scene::Step(float(microseconds) / 1e6f);
        if (m_enters) {
            m_enters = false;
            m_battle = std::make_unique<Battle>();
            PrintLine("JOINED %s", Room.RoomId.c_str());
        }
        if (std::exchange(m_ends, false)) m_battle = nullptr;
        if (m_battle) {
            m_battle->Advance(microseconds);
            if ((m_sinceResult += microseconds) > 1'000'000) Report();
        }
        if (m_isFree && client::ServerUtils::Info && (m_sinceFree += microseconds) > 300'000) {
            if (m_played == battles) return false;
            m_isFree = false;
            m_sinceFree = 0;
            Search();
        }
        return true;
    }

  private:
    void on(const char* event, std::function<void()> call) {
        client::GameEvent::RegEvent(event, this, [call = std::move(call)](const auto&) { call(); });
    }
    bool SignIn(const std::string& server, const std::string& name) try {
        for (const char* isLogin : {"true", "false"}) { // log in first; without an account, sign up
            engine::WebCall call =
                engine::SendWeb({.Url = server + "/auth/password",
                                 .Method = "POST",
                                 .Body = common::Format(R"({{"isLogin":{0},"username":"{1}","password":"my secret"}})",
                                                        isLogin, name)});
            m_account = common::FromJson<SignedIn>(call.Wait().Body);
            if (m_account.PlayerId == 0) continue;
            PrintLine("SIGNED IN %d", m_account.PlayerId);
            return true;
        }
        return false;
    } catch (const common::DataError&) { // no answer
        return false;
    }
    common::Task<> Search() {
        auto check = client::MatchUtils::CheckRoomAsync();
        auto room = co_await check;
        if (room) {
            PrintLine("BACK");
            client::MatchUtils::Connect(room->ServerIp, room->ServerPort);
            co_return;
        }
        client::MatchUtils::SetQueueName(m_queue);
        std::vector<wire::MatchPlayer> players{{m_account.PlayerId, {}}};
        client::MatchUtils::SetPlayers(players);
        client::MatchUtils::Match([this](bool ok, const std::string& text) {
            if (ok) return;
            PrintLine("REFUSED %s", text.c_str());
            m_isFree = true;
        });
    }
    void Report() {
        m_sinceResult = 0;
        client::BattleResultData::UpdateResult(0);
        if (!client::MatchUtils::InGaming || !client::MatchManager::Network().IsConnected() || m_leaves) return;
        client::MatchUtils::SendResult(client::BattleResultData::GameResult);
        bool isOver = client::BattleMatchData::RoomState == wire::MatchRoomState::Finished;
        if (!client::BattleResultData::IsEnd && !isOver) return;
        m_leaves = true;
        client::MatchUtils::LeaveMatch([this](bool ok) {
            m_leaves = false;
            if (!ok) return PrintLine("STAYS");
            const wire::SettlePlayerPacket& packet = client::BattleResultData::SettlementPacket;
            PrintLine("SETTLED %s stars %d score %d gold %d", Room.RoomId.c_str(), packet.Stars, packet.Score,
                      packet.Gold);
            PrintLine("RESULT %s %s", Room.RoomId.c_str(),
                      common::ToJson(client::BattleResultData::GameResult.Players).c_str());
            ++m_played;
            m_isFree = true;
            m_ends = true;
        });
    }

    std::string m_queue;
    SignedIn m_account;
    std::unique_ptr<Battle> m_battle;
    bool m_enters = false, m_leaves = false, m_isFree = true, m_ends = false;
    int m_played = 0;
    int64_t m_sinceResult = 0, m_sinceFree = 0; // microseconds
};

int Run(int count, char** texts) {
    if (count < 3) throw common::ArgumentError("online_player SERVER NAME [QUEUE [BATTLES [VERSION]]]");
    // Each player has settings of its own, only for this run.
    const std::string settings = std::filesystem::temp_directory_path() / ("online_player_" + std::to_string(getpid()));
    struct Remover {
        std::string File;
        ~Remover() {
            engine::Settings::Save();
            std::filesystem::remove(File);
        }
    } remover{settings};
    engine::Settings::Open(settings);
    Player player(texts[1], texts[2], count > 3 ? texts[3] : "battle_royale_single",
                  count > 5 ? std::atoi(texts[5]) : client::BaseConfig::Version());
    int battles = count > 4 ? std::atoi(texts[4]) : 1;
    Clock::time_point last = Clock::now();
    while (true) {
        std::this_thread::sleep_for(std::chrono::milliseconds(8));
        Clock::time_point now = Clock::now();
        if (!player.Step(std::chrono::duration_cast<std::chrono::microseconds>(now - last).count(), battles)) break;
        last = now;
    }
    PrintLine("END errors %lld", (long long)common::SimLog::ErrorCount());
    return 0;
}

} // namespace

int main(int count, char** texts) {
    try {
        return Run(count, texts);
    } catch (const std::exception& error) {
        PrintLine("FAILED %s", error.what());
        return 1;
    }
}
