#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "server/game_server.h"

// Players in processes of their own, which report what happens as lines of text.
namespace tests {

class Program {
  public:
    Program(const char* file, const std::vector<std::string>& arguments);
    ~Program(); // kills it if it still runs
    Program(const Program&) = delete;

    void Read();
    void Kill(); // like a phone that is switched off
    void Stop(); // suspends it, like a phone that sleeps
    void GoOn();
    void Hang(int milliseconds);         // a whole client: only its main thread hangs, the network goes on
    void Order(const std::string& line); // to a whole client started with 0 battles
    bool HasEnded() const { return m_process == 0; }
    bool HasCrashed() const { return !Lines.empty() && Lines.back().starts_with("CRASHED"); } // not by Kill()
    // The rest of the latest line that begins with this word; "" if there is none.
    std::string Printed(const std::string& word) const;
    int Count(const std::string& word) const;

    std::vector<std::string> Lines;

  private:
    int m_process = 0;
    int m_line = 0; // socket to its input and output
    std::string m_rest;
};

struct OnlinePlayer : Program {
    OnlinePlayer(const char* program, const std::string& server, const std::string& name, const std::string& queue,
                 int battles, int last) // last: the version, or for a whole client the seconds of fight
        : Program(program, {server, name, queue, std::to_string(battles), std::to_string(last)}), Name(name) {}
    const std::string Name;
};

class Crowd {
  public:
    explicit Crowd(server::ServerOptions options);

    OnlinePlayer& Add(const std::string& name, const std::string& queue, int battles = 1, int version = 1);
    // The whole game with all screens. It gives up each battle after this many seconds of fight; 0: never.
    OnlinePlayer& AddWholeClient(const std::string& name, const std::string& queue, int battles, int seconds);
    // Reads the players' lines until the test holds. Fails at once if a client has crashed. Only a client that hangs
    // reaches the default timeout, as even a busy machine is faster.
    bool Until(const std::function<bool()>& test, int seconds = 600);
    bool All(const std::string& word); // waits until every player has a line that begins with this word
    bool Search(size_t count);         // waits until this many players have a ticket

    // Compares the checksums of all players, by room and tick.
    struct Sums {
        int Equal = 0, Different = 0;
    };
    Sums Compare() const;
    std::string LastWords() const; // the latest lines of each player, for failure messages

    server::GameServer Server;
    std::vector<std::unique_ptr<OnlinePlayer>> Players;
};

} // namespace tests
