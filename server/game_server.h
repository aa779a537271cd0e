#pragma once
#include <memory>
#include <string>

#include "server/base/options.h"

namespace server {

// One program in the place of all servers that the game talks to, for play on one's own network and for tests, which
// run it in their own process. Its state lives in memory; only the accounts can outlast it.
class GameServer {
  public:
    explicit GameServer(ServerOptions options = {}); // DataError: the content has no tables for it
    ~GameServer();

    void Start(); // InvalidOperationError: the ports are taken
    void Stop();
    int Port() const;
    std::string BaseUrl() const;          // "http://127.0.0.1:8100"
    void Admin(const std::string& order); // see Admin::Apply
    std::string State() const;            // of everything, as JSON

  private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
};

} // namespace server
