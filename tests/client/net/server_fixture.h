#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <functional>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/net/match_utils.h"
#include "client/net/match_way.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/tables/base_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/table_file.h"
#include "common/task.h"
#include "engine/app/credentials.h"
#include "engine/app/settings.h"
#include "engine/scene/scene.h"
#include "server/game_server.h"
#include "tests/client/net/friend.h"
#include "tests/client/use_content.h"
#include "tests/content_folder.h"

// A server of our own, and the client's frames in front of it.
namespace tests {

class ServerFixture : public testing::Test {
  protected:
    explicit ServerFixture(server::ServerOptions options = {}) {
        engine::Scene::Quit(); // what others have left would look for its texts
        client::BaseConfig::Instance().version = 5;
        UseContent(TestContentFolder);
        Server = std::make_unique<server::GameServer>(options);
        Server->Start();
        engine::Settings::Open(testing::TempDir() + std::to_string(getpid()) + "server_fixture_settings.json");
        auto queues = client::ReadTable<client::MatchQueueConfig>("MatchQueueConfig");
        client::MatchServerData node;
        node.name = "Home";
        node.lobbyUrl = Server->BaseUrl();
        node.queryIp = "127.0.0.1";
        node.queryPort = Server->Port() + 1;
        queues.serverNodes = {node};
        client::MatchQueueConfig::SetInstance(queues);
        client::ServerUtils::SetUnlockNodes("");
        Me = SignIn();
        engine::Credentials::SetStore(nullptr);
        client::GameData::UpdateToken("", Me.AccessToken, false);
        client::GameData::SetUserId(Me.PlayerId);
        client::NetHost& host = client::Host() = {};
        host.Token = [this] { return Me.AccessToken; };
        host.TellScripts = [this](const std::string& event, const auto&) { Heard += event + " "; };
        client::GameEvent::ToScripts = [this](std::string_view event, const auto&) {
            Heard += std::string(event) + " ";
        };
    }
    ~ServerFixture() override {
        client::Host() = {};
        client::GameData::ClearTokens();
        client::GameData::SetUserId(0);
        client::GameData::IsElsewhere = false;
        client::GameEvent::ToScripts = nullptr;
        client::MatchWay::Go(client::MatchStep::Idle); // nobody leads him into a battle that was found
        client::MatchUtils::ModeId = 0;                // this content's modes
        client::MatchUtils::QueueName = "battle_royale_single";
        UseContent(SourceContentFolder);
        client::BaseConfig::Reload();
    }

    SignedIn SignIn() { return SignInAsGuest(Server->BaseUrl()); }
    // Frames pass until the test holds.
    bool Until(const std::function<bool()>& test, int milliseconds = 5000) {
        for (int i = 0; i < milliseconds / 4; ++i) {
            common::MainThread::Pump();
            engine::Scene::Step(0.004f);
            if (test()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(4));
        }
        return false;
    }
    template <class T>
    T Wait(const common::Task<T>& task) {
        EXPECT_TRUE(Until([&] { return task.IsDone(); }));
        return task.Result();
    }
    bool Hears(const std::string& event, int milliseconds = 5000) { // once; what came before it is forgotten
        return Until(
            [&] {
                size_t at = Heard.find(event + " ");
                if (at == std::string::npos) return false;
                Heard.erase(0, at + event.size() + 1);
                return true;
            },
            milliseconds);
    }

    std::unique_ptr<server::GameServer> Server;
    SignedIn Me;
    std::string Heard;
};

} // namespace tests
