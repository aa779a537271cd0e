#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include "tests/client/headless_client.h"
#include "tools/server/game_server.h"

namespace client {

struct StartedServer {
    explicit StartedServer(tools::ServerOptions options) : Server(std::move(options)) {
        common::SetContentFolder(SourceContentFolder);
        Server.Start();
    }
    tools::GameServer Server;
};

// A client in front of a server of its own.
class RunningClient : public testing::Test, protected StartedServer, protected HeadlessClient {
  protected:
    explicit RunningClient(tools::ServerOptions options = {.AdminKey = "k"})
        : StartedServer(std::move(options)),
          HeadlessClient(Server.BaseUrl(), testing::TempDir() + std::to_string(getpid()) + "sign_in_settings.json") {}
};

} // namespace client
