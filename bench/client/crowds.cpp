// Benchmark: response times of the server while many clients search for a match. Each has its own address and
// connection, and polls half a second after each response, as the game does. Meanwhile a probe measures the latency of
// the battles' loop. The server runs in its own process.
#include <arpa/inet.h>
#include <sys/epoll.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <queue>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "common/content.h"
#include "server/game_server.h"
#include "tests/content_folder.h"
#include "wire/udp.h"

namespace {

double Now() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

class Times { // percentiles of times in ms
  public:
    void Add(double time) { m_all.push_back(time); }
    void Clear() { m_all.clear(); }
    size_t Count() const { return m_all.size(); }
    double At(double share) {
        if (m_all.empty()) return 0;
        std::ranges::sort(m_all);
        return m_all[std::min(m_all.size() - 1, size_t(share * double(m_all.size())))];
    }

  private:
    std::vector<double> m_all;
};

// The value of a JSON field, by text search.
std::string ValueOf(const std::string& json, const std::string& field) {
    size_t at = json.find("\"" + field + "\"");
    if (at == json.npos) return {};
    at = json.find_first_not_of(" :\"", at + field.size() + 2);
    return json.substr(at, json.find_first_of("\",}", at) - at);
}

class Crowd {
  public:
    Crowd(int port, size_t people) : m_port(port), m_people(people) {
        for (size_t i = 0; i < people; ++i) m_due.push({Now() + double(i) * Between, i});
    }
    ~Crowd() {
        for (const Person& person : m_people)
            if (person.Socket >= 0) close(person.Socket);
        close(m_watch);
    }
    void Live(double milliseconds) {
        epoll_event events[256];
        for (const double end = Now() + milliseconds; Now() < end;) {
            for (; !m_due.empty() && m_due.top().first <= Now(); m_due.pop()) Ask(m_due.top().second);
            const int count = epoll_wait(m_watch, events, std::size(events), 1);
            for (int i = 0; i < count; ++i) Take(size_t(events[i].data.u64));
        }
    }
    size_t Searching() const {
        return size_t(std::ranges::count_if(m_people, [](auto& p) { return p.Step == 2; }));
    }

    Times SignIns, Searches, Looks;
    int Lost = 0; // lost connections

    static constexpr double Between = 0.5; // ms between two new clients

  private:
    struct Person {
        int Socket = -1, Step = 0; // Step: 0 sign in, 1 create a ticket, 2 poll the ticket
        std::string Token, User, Ticket, In;
        double Asked = 0;
    };
    void Connect(size_t index) {
        Person& person = m_people[index];
        person.Socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in own{}, server{};
        own.sin_family = server.sin_family = AF_INET;
        own.sin_addr.s_addr = htonl(0x7F010001u + uint32_t(index));
        server.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        server.sin_port = htons(uint16_t(m_port));
        if (bind(person.Socket, reinterpret_cast<sockaddr*>(&own), sizeof own) != 0 ||
            connect(person.Socket, reinterpret_cast<sockaddr*>(&server), sizeof server) != 0) {
            std::perror("connect");
            std::exit(1);
        }
        epoll_event event{EPOLLIN, {}};
        event.data.u64 = index;
        epoll_ctl(m_watch, EPOLL_CTL_ADD, person.Socket, &event);
    }
    void Ask(size_t index) {
        Person& person = m_people[index];
        if (person.Socket < 0) Connect(index);
        static const char* const paths[] = {"/auth/anonymous", "/match/ticket/create"};
        const std::string path = person.Step < 2 ? paths[person.Step] : "/match/ticket/" + person.Ticket + "/get";
        std::string body = person.Step == 0 ? R"({"sessionToken": ""})" : "";
        if (person.Step == 1) // ten clients per version, too few for a match, so that they keep waiting
            body = R"({"QueueName": "battle_royale_single", "Players": [{"id": )" + person.User +
                   R"(}], "Param": {"bot": false, "version": )" + std::to_string(index / 10) + "}}";
        const std::string request = "POST " + path + " HTTP/1.1\r\nHost: localhost\r\nuser-token: " + person.Token +
                                    "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
        person.Asked = Now();
        (void)!send(person.Socket, request.data(), request.size(), MSG_NOSIGNAL);
    }
    void Take(size_t index) {
        Person& person = m_people[index];
        char part[8192];
        const ssize_t size = recv(person.Socket, part, sizeof part, MSG_DONTWAIT);
        if (size <= 0) { // reconnects later
            ++Lost;
            close(std::exchange(person.Socket, -1));
            person.In.clear();
            return m_due.push({Now() + 500, index});
        }
        person.In.append(part, size_t(size));
        const size_t head = person.In.find("\r\n\r\n"), length = person.In.find("Content-Length: ");
        if (head == person.In.npos || length > head ||
            person.In.size() < head + 4 + size_t(std::atoi(&person.In[length + 16])))
            return;
        (person.Step == 0 ? SignIns : person.Step == 1 ? Searches : Looks).Add(Now() - person.Asked);
        if (person.Step == 0) {
            person.User = ValueOf(person.In, "playerId");
            person.Token = ValueOf(person.In, "accessToken");
        }
        if (person.Step == 1) person.Ticket = ValueOf(person.In, "TicketId");
        if (person.Step == 1 && person.Ticket.empty()) {
            std::puts(person.In.c_str());
            std::exit(1);
        }
        person.In.clear();
        person.Step = std::min(2, person.Step + 1);
        m_due.push({Now() + 500, index});
    }
    const int m_port, m_watch = epoll_create1(EPOLL_CLOEXEC);
    std::vector<Person> m_people;
    std::priority_queue<std::pair<double, size_t>, std::vector<std::pair<double, size_t>>, std::greater<>> m_due;
};

// Sends packets to the battles' loop, one after the other, and measures the response times.
Times MeasureLoop(int port, double milliseconds) {
    wire::UdpSocket echo("127.0.0.1");
    wire::UdpSocket::Datagram answer;
    Times times;
    for (const double end = Now() + milliseconds; Now() < end;) {
        const double sent = Now();
        echo.Send("127.0.0.1", port + 1, wire::Bytes(8));
        while (!echo.Receive(answer) && Now() < end) std::this_thread::sleep_for(std::chrono::microseconds(200));
        times.Add(Now() - sent);
    }
    return times;
}

// Measures how late an idle thread wakes up: the machine's own share of the latency.
Times MeasureMachine(double milliseconds) {
    Times times;
    for (const double end = Now() + milliseconds; Now() < end;) {
        const double slept = Now();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        times.Add(Now() - slept);
    }
    return times;
}

// Starts the server in a child process. Returns its process id and port.
std::pair<pid_t, int> StartServer() {
    int pipes[2];
    if (pipe(pipes) != 0) std::exit(1);
    const pid_t process = fork();
    if (process == 0) {
        server::GameServer server({.NoBots = true, .TicketTimeout = 3'600'000});
        server.Start();
        const int port = server.Port();
        (void)!write(pipes[1], &port, sizeof port);
        pause();
    }
    int port = 0;
    if (read(pipes[0], &port, sizeof port) != sizeof port) std::exit(1);
    close(pipes[0]);
    close(pipes[1]);
    return {process, port};
}

using Medians = std::array<double, 3>; // ms: signing in, creating a ticket, polling it

// Runs a number of clients that search at the same time, and prints a line with the times of each step.
Medians Search(size_t people) {
    const auto [process, port] = StartServer();
    Crowd crowd(port, people);
    while (crowd.Searching() < people) crowd.Live(500);
    crowd.Looks.Clear();
    constexpr double Measured = 5000; // ms
    auto loop = std::async(std::launch::async, MeasureLoop, port, Measured);
    auto machine = std::async(std::launch::async, MeasureMachine, Measured);
    crowd.Live(Measured);
    Times served = loop.get(), slept = machine.get();
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);

    std::printf("%8zu", people);
    for (Times* times : {&crowd.SignIns, &crowd.Searches, &crowd.Looks})
        std::printf("   %8.2f %8.2f %7.1f", times->At(0.5), times->At(0.95), times->At(1));
    for (Times* times : {&served, &slept}) std::printf("   %8.2f %8.2f", times->At(0.95), times->At(1));
    std::printf("   %.0f answers a second", double(crowd.Looks.Count()) / (Measured / 1000));
    if (crowd.Lost > 0) std::printf(", %d lost connections", crowd.Lost);
    std::printf("\n");
    return {crowd.SignIns.At(0.5), crowd.Searches.At(0.5), crowd.Looks.At(0.5)};
}

} // namespace

int main() {
    common::SetContentFolder(SourceContentFolder);
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    std::printf("%8s %28s %28s %28s %20s %20s\n", "", "sign in", "create ticket", "poll ticket", "battles' loop",
                "10 ms sleep");
    std::printf("%8s %28s %28s %28s %20s\n", "people", "median, 95 %, longest (ms)", "", "", "95 %, longest");
    const Medians few = Search(10);
    for (const size_t people : {1000, 10'000}) {
        const Medians many = Search(people);
        std::printf("%8s each takes %.1f, %.1f and %.1f times as long as with ten people\n", "", many[0] / few[0],
                    many[1] / few[1], many[2] / few[2]);
        std::fflush(stdout);
    }
}
