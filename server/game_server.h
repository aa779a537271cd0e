#pragma once
#include <memory>
#include <string>

#include "server/base/options.h"

namespace server {

// The server for everything the game needs: accounts, store, friends, matchmaking and battles. It runs as a program of
// its own, or inside a test's process. Only accounts can outlast it; all other state is in memory.
class GameServer {
  public:
    explicit GameServer(ServerOptions options = {}); // DataError: the content lacks tables
    ~GameServer();

    void Start(); // InvalidOperationError: the ports are taken
    void Stop();
    int Port() const;
    std::string BaseUrl() const;          // "http://127.0.0.1:8100"
    void Admin(const std::string& order); // see Admin::Apply
    std::string State() const;            // all of the server's state, as JSON

  private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
};

} // namespace server
