#include "client/net/voice_chat.h"

#include <gtest/gtest.h>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/game_setting.h"
#include "client/net/net_host.h"
#include "common/errors.h"
#include "engine/app/settings.h"

using namespace client;

namespace {

struct Speaker final : VoiceParticipant {
    bool IsMuted = false;
    void MuteLocally() override { IsMuted = true; }
    void UnmuteLocally() override { IsMuted = false; }
};

// Every channel has two participants: the player and user 7.
struct FakeVoice final : VoiceService {
    bool In = false;
    std::exception_ptr JoinError;
    std::string Calls;
    AudioDevice Mic, Ear;
    std::shared_ptr<Speaker> Other = std::make_shared<Speaker>();

    common::Task<> End(const char* call, std::exception_ptr error = nullptr) {
        Calls += call;
        common::TaskSource<> source;
        error ? source.SetError(error) : source.SetResult();
        return source.GetTask();
    }
    bool IsLoggedIn() const override { return In; }
    common::Task<> Login(const std::string&) override {
        In = true;
        return End("in ");
    }
    common::Task<> Logout() override {
        In = false;
        return End("out ");
    }
    common::Task<> JoinGroupChannel(const std::string& name) override {
        if (JoinError) return End("refused ", std::exchange(JoinError, nullptr));
        auto self = std::make_shared<Speaker>();
        self->DisplayName = "500";
        Other->DisplayName = "7";
        ActiveChannels[name] = {self, Other};
        return End("join ");
    }
    common::Task<> LeaveAllChannels() override {
        ActiveChannels.clear();
        return End("leave ");
    }
    AudioDevice Input() const override { return Mic; }
    AudioDevice Output() const override { return Ear; }
    void SetInput(AudioDevice device) override { Mic = device; }
    void SetOutput(AudioDevice device) override { Ear = device; }
};

TEST(VoiceChat, SwitchesMutesAndBlocks) {
    auto service = std::make_shared<FakeVoice>();
    auto former = std::exchange(VoiceService::Instance(), service);
    GameData::SetUserId(500);
    bool refused = false;
    VoiceChatUtil::SwitchTeam("team", [&](bool ok) { refused = !ok; });
    EXPECT_TRUE(refused) << "voice is off";

    GameSetting::UsingVoice = true;
    VoiceChatUtil::Settings = {.OnJoinOpenMic = false, .OnJoinOpenEar = true, .MicVolume = 0.5f, .EarVolume = 2};
    VoiceChatUtil::SwitchTeam("team", {});
    EXPECT_EQ(service->Calls, "leave in join ");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "team");
    EXPECT_TRUE(service->Mic.IsMuted);
    EXPECT_FALSE(service->Ear.IsMuted);
    EXPECT_EQ(engine::Settings::GetInt("OpenMic", 1), 0) << "the microphone button reads this setting";
    EXPECT_EQ(service->Mic.Volume, -20);
    EXPECT_EQ(service->Ear.Volume, 10);
    VoiceChatUtil::SetMicValue(-0.1f);
    EXPECT_EQ(service->Mic.Volume, -50);
    EXPECT_TRUE(VoiceChatUtil::OtherInRoom(7));
    VoiceChatUtil::ShieldOther(7);
    EXPECT_TRUE(service->Other->IsMuted && VoiceChatUtil::CheckShield(7));
    VoiceChatUtil::ShieldOther(7);
    EXPECT_FALSE(service->Other->IsMuted || VoiceChatUtil::CheckShield(7));

    service->Calls.clear();
    VoiceChatUtil::SwitchTeam("team", {}); // already joined
    EXPECT_EQ(service->Calls, "");
    service->JoinError = std::make_exception_ptr(common::InvalidOperationError("busy"));
    VoiceChatUtil::SwitchTeam("next", {});
    EXPECT_EQ(service->Calls, "leave refused out ");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "");
    service->JoinError = std::make_exception_ptr(common::Error("error 5031"));
    VoiceChatControl::Instance().JoinRoom("next");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "next") << "a harmless error";

    VoiceChatControl::UnInit();
    VoiceService::Instance() = former;
    GameSetting::UsingVoice = false;
    GameData::SetUserId(0);
}

TEST(VoiceTokens, AreRequestedFromTheBackend) {
    std::string path, body;
    Host().PostToBackend = [&](const std::string& p, const std::string& json) {
        path = p;
        body = json;
        common::TaskSource<std::string> source;
        source.SetResult(R"({"success":true,"data":{"res":"secret"}})");
        return source.GetTask();
    };
    VoiceTokenProvider provider;
    EXPECT_EQ(provider.GetTokenAsync("i", 90.9, "", "join", "c", "f", "r").Result(), "secret");
    EXPECT_EQ(path, "vesko/auth/token");
    EXPECT_NE(body.find(R"("f":"f","iss":"i","pna":"join","t":"c","exp":90})"), std::string::npos) << body;
    EXPECT_THROW(provider.GetTokenAsync("i", {}, "", "", "", "", "").Result(), common::InvalidOperationError);
    Host() = {};
}

} // namespace
