#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <functional>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/net/match_flow.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/tables/base_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "common/task.h"
#include "engine/app/credentials.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "server/game_server.h"
#include "tests/client/net/friend.h"
#include "tests/client/use_content.h"
#include "tests/content_folder.h"

// A test with a game server of its own, and a client that runs frame by frame.
namespace tests {

class ServerFixture : public testing::Test {
  protected:
    explicit ServerFixture(server::ServerOptions options = {}) {
        engine::Scene::Quit(); // objects of earlier tests would look for texts that this content lacks
        client::BaseConfig::Instance().version = 5;
        UseContent(TestContentFolder);
        Server = std::make_unique<server::GameServer>(options);
        Server->Start();
        engine::Settings::Open(testing::TempDir() + std::to_string(getpid()) + "server_fixture_settings.json");
        auto queues = engine::ReadData<client::MatchQueueConfig>("Packages/Configs/MatchQueueConfig");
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
        host.NotifyScripts = [this](const std::string& event, const auto&) { Received += event + " "; };
        client::GameEvent::ToScripts = [this](std::string_view event, const auto&) {
            Received += std::string(event) + " ";
        };
    }
    ~ServerFixture() override {
        engine::Scene::Quit(); // objects made with this content would fail in later tests
        client::Host() = {};
        client::GameData::ClearTokens();
        client::GameData::SetUserId(0);
        client::GameData::IsSignedInElsewhere = false;
        client::GameEvent::ToScripts = nullptr;
        client::MatchFlow::SetStep(client::MatchStep::Idle); // otherwise the client would enter a match that was found
        client::MatchUtils::ModeId = 0;                      // ids differ between the test content and the game's
        client::MatchUtils::QueueName = "battle_royale_single";
        UseContent(SourceContentFolder);
        client::BaseConfig::Reload();
    }

    SignedIn SignIn() { return SignInAsGuest(Server->BaseUrl()); }
    // Runs frames until the condition holds; false: timeout.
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
    // Waits for an event, and removes it and all earlier ones.
    bool Receives(const std::string& event, int milliseconds = 5000) {
        return Until(
            [&] {
                size_t at = Received.find(event + " ");
                if (at == std::string::npos) return false;
                Received.erase(0, at + event.size() + 1);
                return true;
            },
            milliseconds);
    }

    std::unique_ptr<server::GameServer> Server;
    SignedIn Me;
    std::string Received; // names of the events for scripts, each followed by a space
};

} // namespace tests
