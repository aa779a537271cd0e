// Benchmark: what voice chat costs the server, and whether battles still get their ticks in time. Everyone has a place
// in a battle, in teams of three. One in four people speaks, and one in three battles is fought, which is what the
// server's main thread has time for. Silent and speaking periods alternate, so that both meet the same machine.
//     bench/run client_voices [BATTLES]
#include <malloc.h>
#include <sys/resource.h>
#include <time.h>

#include <array>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <mutex>
#include <numeric>
#include <optional>
#include <thread>
#include <valarray>

#include "bench/client/match_client.h"
#include "common/content.h"
#include "server/battles/matchmaking.h"
#include "server/battles/team_rooms.h"
#include "tests/content_folder.h"
#include "wire/lobby_packets.h"

namespace {

using namespace wire;
using namespace server;
using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr int Threads = 4; // of the clients
constexpr auto Step = std::chrono::microseconds(6667);
constexpr int StepsPerTick = 5, StepsPerPacket = 6; // two frames of speech, 40 ms
constexpr size_t FrameSize = 80;                    // bytes

double Since(Clock::time_point then) { return Milliseconds(Clock::now() - then).count(); }
double CpuTime(clockid_t clock = CLOCK_PROCESS_CPUTIME_ID) { // s
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}
double CpuTime(std::thread& thread) {
    clockid_t clock{};
    pthread_getcpuclockid(thread.native_handle(), &clock);
    return CpuTime(clock);
}

class Times { // percentiles of times in ms. Thread-safe
  public:
    void Add(double time) { ++m_counts[std::min(m_counts.size() - 1, size_t(std::max(0., time) * 10))]; }
    int64_t Count() const { return std::accumulate(m_counts.begin(), m_counts.end(), int64_t(0)); }
    double At(double share) const {
        int64_t left = int64_t(share * double(Count()));
        size_t at = 0;
        while (at + 1 < m_counts.size() && (left -= m_counts[at]) > 0) ++at;
        return double(at + 1) / 10;
    }

  private:
    std::array<std::atomic<int64_t>, 20'000> m_counts{}; // by tenths of a millisecond
};

struct Totals {
    std::atomic<int64_t> Ticks = 0, Spoken = 0; // by all clients; Spoken: packets
    Times Delays;                               // of received speech
    Times Lateness;                             // of the clients' own threads
} g_totals;

class VoiceClient { // a connection to the team rooms
  public:
    VoiceClient(const std::string& token, int port) : m_peer(m_endpoint.Connect("127.0.0.1", port, token)) {}
    void Serve() {
        m_endpoint.Serve();
        for (UdpEvent event; m_endpoint.Poll(event);) {
            if (event.What == UdpEvent::Kind::Connected) IsConnected = true;
            if (event.What != UdpEvent::Kind::Received || event.Data[0] != std::byte(LobbyPacketType::Speech)) continue;
            PacketReader reader(std::span<const std::byte>(event.Data).subspan(1));
            SpeechPacket packet;
            packet.Deserialize(reader);
            Clock::time_point sent;
            std::memcpy(&sent, packet.Frames.at(0).Opus.data(), sizeof sent);
            g_totals.Delays.Add(Since(sent));
        }
    }
    void Speak() {
        const Clock::time_point now = Clock::now();
        SpeechPacket packet{0, std::vector<SpeechFrame>(2, {0, std::vector<uint8_t>(FrameSize)})};
        std::memcpy(packet.Frames[0].Opus.data(), &now, sizeof now);
        PacketWriter writer;
        writer.Put(LobbyPacketType::Speech);
        packet.Serialize(writer);
        m_endpoint.Send(m_peer, writer.Data(), UdpDelivery::Unreliable);
        ++g_totals.Spoken;
    }
    UdpTraffic Traffic() const { return m_endpoint.Traffic(); }

    bool IsConnected = false;

  private:
    UdpEndpoint m_endpoint{{.HasThread = false}};
    const int m_peer;
};

struct Person {
    Person(int32_t user, const std::string& token, int port) : User(user), Voice(token, port) {}
    int32_t User;
    VoiceClient Voice;
    std::optional<MatchClient> Fight;
    bool IsReady() const { return Voice.IsConnected && (!Fight || Fight->IsPlaying()); }
};

// One step of every Threads-th person. People don't all send at the same time.
void Serve(std::deque<Person>& people, size_t thread, int step, bool isSpeaking) {
    for (size_t i = thread; i < people.size(); i += Threads) {
        Person& person = people[i];
        const int phase = step + int(i / Threads);
        person.Voice.Serve();
        if (isSpeaking && i % 4 == 0 && phase % StepsPerPacket == 0) person.Voice.Speak();
        if (!person.Fight || phase % StepsPerTick != 0) continue;
        const int before = person.Fight->Confirmed();
        person.Fight->Tick();
        g_totals.Ticks += person.Fight->Confirmed() - before;
    }
}

class Server {
  public:
    Server() {
        m_services.Teams = std::make_shared<TeamRooms>(m_services, 0);
        m_services.Matches = std::make_shared<MatchRooms>(m_services, 0);
        m_services.Tickets = std::make_shared<Matchmaking>(m_services);
        m_loop = std::thread([this] { Run(); });
    }
    ~Server() {
        m_ends = true;
        m_loop.join();
    }
    template <class T>
    auto Do(const T& work) { // between two turns of the main loop
        const std::lock_guard lock(m_turn);
        return work(m_services);
    }
    std::thread& MainThread() { return m_loop; }
    std::atomic<Times*> TickDelays = nullptr; // from the time when ticks are due until they are sent

  private:
    void Run() { // like GameServer
        while (!m_ends) {
            const auto due = Clock::now() + std::chrono::microseconds(m_services.Matches->Pause());
            std::this_thread::sleep_until(due);
            const std::lock_guard lock(m_turn);
            m_services.Teams->Serve();
            m_services.Matches->Serve();
            m_services.Teams->Advance();
            m_services.Matches->Advance();
            if (Times* delays = TickDelays) delays->Add(Since(due));
        }
        m_services.Matches->Clear();
    }
    Services m_services{{.Referee = "none",
                         .HasVoice = true,
                         .MaxPlayers = 10'000,
                         .StartTimeout = 1'000'000,
                         .EmptyRoomTimeout = 1'000'000},
                        ServerTables::Load()};
    std::mutex m_turn;
    std::atomic<bool> m_ends = false;
    std::thread m_loop;
};

constexpr std::array Rows = {"server's main thread (% of a core)", "thread of its team port (% of a core)",
                             "ticks to each client (1/s)", "team port receives (Mbit/s)", "team port sends (Mbit/s)"};
using Sums = std::valarray<double>; // since the start, one for each row

struct Periods { // all silent ones, or all speaking ones
    Sums Total = Sums(Rows.size());
    double Time = 0; // s
    Times TickDelays;
};

} // namespace

int main(int count, char** arguments) {
    common::SetContentFolder(SourceContentFolder);
    mallopt(M_TRIM_THRESHOLD, 64 << 20); // like the server's main program
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);

    const int battles = count > 1 ? std::atoi(arguments[1]) : 114;
    Server server;
    std::deque<Person> people;
    for (int i = 0; i < battles; ++i) {
        server.Do([&people, i](Services& all) {
            const GameMode& mode = *all.Tables.ModeOf("battle_royale_team");
            const OpenedBattle battle = OpenBattle(all, mode, mode.TotalPlayers());
            for (const auto& [user, token] : battle.People) {
                people.emplace_back(user, token, all.Teams->Port());
                if (i % 3 == 0) people.back().Fight.emplace(token, all.Matches->Port(), battle.Setup);
            }
        });
        for (int step = 0; step < StepsPerTick; ++step) { // too many handshakes at once would time out
            std::this_thread::sleep_for(std::chrono::milliseconds(4));
            for (size_t thread = 0; thread < Threads; ++thread) Serve(people, thread, step, false);
        }
    }
    const auto fighting = std::ranges::count_if(people, [](const Person& each) { return each.Fight.has_value(); });
    std::atomic<bool> ends = false, isSpeaking = false;
    std::vector<std::thread> threads;
    for (size_t i = 0; i < Threads; ++i)
        threads.emplace_back([&, i] {
            auto due = Clock::now();
            for (int step = 0; !ends; ++step, due += Step) {
                std::this_thread::sleep_until(due);
                g_totals.Lateness.Add(Since(due));
                Serve(people, i, step, isSpeaking);
            }
        });
    std::this_thread::sleep_for(std::chrono::seconds(5));
    server.Do([&people](Services& all) {
        VoiceChannels& voice = all.Teams->Voice();
        for (const Person& each : people) {
            const std::string channel = all.Matches->RoomOf(each.User)->VoiceChannel(each.User);
            voice.Join(each.User, {channel, voice.NewToken(each.User, channel)});
        }
    });

    auto sums = [&] {
        const double mainThread = CpuTime(server.MainThread());
        double others = mainThread;
        for (std::thread& each : threads) others += CpuTime(each);
        double in = 0, out = 0;
        for (const Person& each : people) {
            constexpr int Headers = 28; // bytes, of IP and UDP
            const UdpTraffic traffic = each.Voice.Traffic();
            in += double(traffic.BytesIn + Headers * traffic.PacketsIn);
            out += double(traffic.BytesOut + Headers * traffic.PacketsOut);
        }
        return Sums{100 * mainThread, 100 * (CpuTime() - others), double(g_totals.Ticks) / double(fighting),
                    out * 8 / 1e6, in * 8 / 1e6};
    };
    std::array<Periods, 2> periods; // silent, speaking
    for (int i = 0; i < 8; ++i) {
        Periods& now = periods[size_t(i % 2)];
        isSpeaking = i % 2 == 1;
        std::this_thread::sleep_for(std::chrono::seconds(1));
        server.TickDelays = &now.TickDelays;
        const auto begun = Clock::now();
        const Sums before = sums();
        std::this_thread::sleep_for(std::chrono::seconds(10));
        now.Total += sums() - before;
        now.Time += Since(begun) / 1000;
        server.TickDelays = nullptr;
    }
    isSpeaking = false;
    std::this_thread::sleep_for(std::chrono::milliseconds(500)); // until all speech has arrived
    ends = true;
    for (std::thread& each : threads) each.join();

    std::printf("%zu people, of whom %zu speak and %ld fight\n%-40s %8s %8s\n", people.size(), (people.size() + 3) / 4,
                long(fighting), "", "silent", "speaking");
    const auto& [silent, speaking] = periods;
    for (size_t i = 0; i < Rows.size(); ++i)
        std::printf("%-40s %8.2f %8.2f\n", Rows[i], silent.Total[i] / silent.Time, speaking.Total[i] / speaking.Time);
    for (const double share : {0.5, 0.99})
        std::printf("delay of ticks, %2.0f %% below (ms)           %8.2f %8.2f\n", 100 * share,
                    silent.TickDelays.At(share), speaking.TickDelays.At(share));
    const double heard = double(g_totals.Delays.Count()) / double(2 * g_totals.Spoken);
    std::printf("speech: %.2f %% lost, 50 %% delayed by less than %.1f ms, 99 %% by %.1f ms\n", 100 * (1 - heard),
                g_totals.Delays.At(0.5), g_totals.Delays.At(0.99));
    if (const auto ready = std::ranges::count_if(people, &Person::IsReady); ready < ptrdiff_t(people.size()))
        std::printf("only %ld people were connected\n", long(ready));
    if (const double late = g_totals.Lateness.At(0.99); late > 5)
        std::printf("The machine was too busy: the clients' threads were up to %.0f ms late. Don't count this.\n",
                    late);
}
