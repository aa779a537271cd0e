#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include "server/game_server.h"
#include "tests/client/headless_client.h"

namespace client {

struct StartedServer {
    explicit StartedServer(server::ServerOptions options) : Server(std::move(options)) {
        common::SetContentFolder(SourceContentFolder);
        Server.Start();
    }
    server::GameServer Server;
};

// A client that is connected to a local server of its own.
class RunningClient : public testing::Test, protected StartedServer, protected HeadlessClient {
  protected:
    explicit RunningClient(server::ServerOptions options = {.AdminKey = "k"})
        : StartedServer(std::move(options)),
          HeadlessClient(Server.BaseUrl(), testing::TempDir() + std::to_string(getpid()) + "sign_in_settings.json") {}
};

} // namespace client
