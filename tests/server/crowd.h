#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "server/game_server.h"

// Players in processes of their own, and what they say.
namespace tests {

class Program {
  public:
    Program(const char* file, const std::vector<std::string>& arguments);
    ~Program(); // kills it where it still runs
    Program(const Program&) = delete;

    void Read();
    void Kill(); // as a phone goes off
    void Stop(); // as one falls asleep
    void GoOn();
    void Hang(int milliseconds);         // a whole client: its network goes on
    void Order(const std::string& line); // to a whole client without battles of its own
    bool HasEnded() const { return m_process == 0; }
    // What followed this word in a line, the newest one; "" where no line begins so.
    std::string Said(const std::string& word) const;
    int Count(const std::string& word) const;

    std::vector<std::string> Lines;

  private:
    int m_process = 0;
    int m_line = 0; // its input and output
    std::string m_rest;
};

struct OnlinePlayer : Program {
    OnlinePlayer(const char* program, const std::string& server, const std::string& name, const std::string& queue,
                 int battles, int last) // a version, or seconds of fight
        : Program(program, {server, name, queue, std::to_string(battles), std::to_string(last)}), Name(name) {}
    const std::string Name;
};

class Crowd {
  public:
    explicit Crowd(server::ServerOptions options);

    OnlinePlayer& Add(const std::string& name, const std::string& queue, int battles = 1, int version = 1);
    // With all screens, from sign-in to the result; it gives up after so many seconds of fight. 0: never.
    OnlinePlayer& AddWholeClient(const std::string& name, const std::string& queue, int battles, int seconds);
    // Reads what they say until the test holds.
    bool Until(const std::function<bool()>& test, int seconds);
    bool All(const std::string& word, int seconds); // have said so
    bool Search(size_t count);                      // so many have a ticket

    // The checksums of all, by room and tick.
    struct Sums {
        int Equal = 0, Different = 0;
    };
    Sums Compare() const;
    std::string LastWords() const; // of each player, for a test that fails

    server::GameServer Server;
    std::vector<std::unique_ptr<OnlinePlayer>> Players;
};

} // namespace tests
