#include "server/game_server.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <thread>

#include "common/errors.h"
#include "common/log.h"
#include "server/accounts/account_file.h"
#include "server/api/admin.h"
#include "server/api/http.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"
#include "server/network/echo.h"

namespace server {

Services::Services(ServerOptions options, ServerTables tables)
    : Options(std::move(options)), Tables(std::move(tables)) {
    std::vector<std::string> maps;
    for (const GameMode& mode : Tables.Modes) maps.push_back(mode.MapName);
    Referees = std::make_shared<RefereeProgram>(Options, std::move(maps));
}
void Services::Reset() {
    Faults.Rules.clear();
    Accounts.ClearReports();
    NextSettlement.clear();
    Matches->Clear();
    std::vector<int32_t> users;
    for (const auto& [user, account] : Accounts.All()) users.push_back(user);
    for (int32_t user : users) DeleteAccount(user);
}
int64_t Services::SaveChanges() {
    auto changes = Accounts.NextChanges();
    return Storage && !changes.empty() ? Storage->Add(std::move(changes)) : 0;
}
bool Services::IsCommitted(int64_t change) const { return !Storage || Storage->IsCommitted(change); }
void Services::DeleteAccount(int32_t user) {
    Tickets->Leave(user);
    Teams->OnAccountDeleted(user);
    Matches->Drop(user);
    Accounts.Remove(user);
    AccountDeleted.Raise(user);
}
bool Services::IsAway(int32_t user) const {
    return !Teams->IsConnected(user) && !Matches->IsConnected(user) && !Matches->RoomOf(user);
}
bool Services::MayReturn(int32_t user) const {
    const MatchRoom* battle = Matches->RoomOf(user);
    return battle && battle->MayReturn(user);
}
void Services::DeleteInactiveGuests() {
    for (int32_t user : Accounts.NextInactive(50))
        if (IsAway(user)) DeleteAccount(user);
}

static constexpr int64_t LastResultsTimeout = 5'000'000; // microseconds that the server's end waits for referees

struct GameServer::Parts {
    explicit Parts(ServerOptions options) : Shared(std::move(options), ServerTables::Load()), Switches(Shared) {}

    Services Shared;
    server::Admin Switches;
    std::unique_ptr<HttpService> Http;
    std::unique_ptr<server::Echo> Echo;
    std::unique_ptr<AccountFile> Storage;
    std::atomic<bool> Ends = false;
    std::thread Loop;

    // The UDP ports follow the HTTP port, so that clients need only one number.
    void Open(int port) {
        auto http = std::make_unique<HttpService>(Shared, Switches);
        if (!http->Bind(port))
            throw common::InvalidOperationError("The port " + std::to_string(port) + " of " + Shared.Options.Address +
                                                " can't be opened: " + std::strerror(errno));
        int first = http->Port();
        auto echo = std::make_unique<server::Echo>(Shared, first + 1);
        auto teams = std::make_shared<TeamRooms>(Shared, first + 2);
        auto matches = std::make_shared<MatchRooms>(Shared, first + 3);
        Http = std::move(http);
        Echo = std::move(echo);
        Shared.Teams = std::move(teams);
        Shared.Matches = std::move(matches);
        Shared.Tickets = std::make_shared<Matchmaking>(Shared);
    }
    void OnMainThread(const std::function<void()>& work) { Loop.joinable() ? Shared.Tasks.Run(work) : work(); }
    // An exception in one part must not keep the others from running.
    static void Try(const auto& part) {
        try {
            part();
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
        }
    }
    void Run() {
        while (!Ends) {
            Try([this] {
                Echo->Serve();
                Shared.Teams->Serve();
            });
            Try([this] { Shared.Matches->Serve(); });
            Try([this] {
                Shared.Teams->Advance();
                Shared.Tickets->Advance();
            });
            Try([this] { Shared.Matches->Advance(); });
            Try([this] {
                Shared.DeleteInactiveGuests();
                Shared.SaveChanges();
            });
            Shared.Tasks.RunUntil(ServerClock::Steady() + Shared.Matches->Pause());
        }
        const auto& rooms = Shared.Matches->All();
        for (const auto& room : rooms) Try([&room] { room->GrantRewards(); });
        // The referees mostly tell the final results within milliseconds; else the latest ones count.
        const int64_t end = ServerClock::Steady() + LastResultsTimeout;
        while (std::ranges::any_of(rooms, [](const auto& room) { return room->HasPendingRewards(); }) &&
               ServerClock::Steady() < end) {
            Try([this] { Shared.Matches->Advance(); });
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        Shared.Matches->Clear();
    }
};

GameServer::GameServer(ServerOptions options) : m_parts(std::make_unique<Parts>(std::move(options))) {}
GameServer::~GameServer() { Stop(); }

void GameServer::Start() {
    int port = m_parts->Shared.Options.Port;
    for (int tries = port == 0 ? 20 : 1; tries > 0; --tries) {
        try {
            m_parts->Open(port);
            break;
        } catch (const common::InvalidOperationError&) { // one of the four consecutive ports may be taken
            if (tries == 1) throw;
        }
    }
    const std::string& accounts = m_parts->Shared.Options.Accounts;
    if (!accounts.empty()) {
        auto tell = [&http = *m_parts->Http](int64_t change) { http.OnCommitted(change); };
        m_parts->Storage =
            std::make_unique<AccountFile>(accounts, m_parts->Shared.Accounts, tell, m_parts->Shared.Options.MustStore);
        m_parts->Shared.Storage = m_parts->Storage.get();
        m_parts->Shared.Rankings.Read(m_parts->Shared.Accounts, m_parts->Shared.Today());
    }
    m_parts->Http->Start();
    // Reports mistakes in the content now, not with the first battle. `./play` may still download other content.
    if (m_parts->Shared.Options.Version != 0) m_parts->Shared.Referees->Start();
    m_parts->Loop = std::thread([this] { m_parts->Run(); });
}

void GameServer::Stop() {
    if (!m_parts->Loop.joinable()) return;
    m_parts->Http->Stop();
    m_parts->Ends = true;
    m_parts->Loop.join();
    m_parts->Shared.SaveChanges();
    m_parts->Shared.Storage = nullptr;
    m_parts->Storage.reset();
    m_parts->Echo.reset(); // frees the ports for the next server
    m_parts->Shared.Teams.reset();
    m_parts->Shared.Matches.reset();
}

int GameServer::Port() const { return m_parts->Http->Port(); }
std::string GameServer::BaseUrl() const {
    const ServerOptions& options = m_parts->Shared.Options;
    const bool isLocal = options.IsBehindProxy || options.Address == "0.0.0.0";
    return "http://" + (isLocal ? "127.0.0.1" : options.Address) + ":" + std::to_string(Port());
}
void GameServer::Admin(const std::string& order) {
    m_parts->OnMainThread([&] { m_parts->Switches.Apply(order); });
}
std::string GameServer::State() const {
    std::string state;
    m_parts->OnMainThread([&] { state = m_parts->Switches.State(true); });
    return state;
}

} // namespace server
