#include "client/net/voice_chat.h"

#include <gtest/gtest.h>

#include "client/framework/game_data.h"
#include "client/net/net_host.h"
#include "common/errors.h"
#include "engine/app/settings.h"
#include "tests/client/net/fake_voice.h"

using namespace client;

namespace {

TEST(VoiceChat, SwitchesMutesAndBlocks) {
    bool refused = false;
    VoiceChatUtil::SwitchTeam("team", [&](bool ok) { refused = !ok; });
    EXPECT_TRUE(refused) << "voice is off";

    GameData::SetUserId(500);
    tests::VoiceOn voice(7);
    auto* service = voice.Service.get();
    engine::Settings::SetFloat("MicVolume", 0.5f);
    engine::Settings::SetFloat("EarVolume", 2);
    VoiceChatUtil::SwitchTeam("team", {});
    EXPECT_EQ(service->Calls, "leave in join ");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "team");
    EXPECT_TRUE(service->Mic.IsMuted);
    EXPECT_FALSE(service->Ear.IsMuted);
    EXPECT_EQ(service->Mic.Volume, -20);
    EXPECT_EQ(service->Ear.Volume, 10);
    VoiceChatUtil::SetMicValue(-0.1f);
    EXPECT_EQ(service->Mic.Volume, -50);
    EXPECT_TRUE(VoiceChatUtil::OtherInRoom(7));
    VoiceChatUtil::ShieldOther(7);
    EXPECT_TRUE(service->Other->IsMuted && VoiceChatUtil::CheckShield(7));

    VoiceChatUtil::AllowMic(true);
    VoiceChatUtil::SetOnJoinOpenMic(false);
    service->Calls.clear();
    VoiceChatUtil::SwitchTeam("team", {}); // already joined
    EXPECT_EQ(service->Calls, "");
    service->ActiveChannels.clear(); // the connection was lost
    VoiceChatUtil::SwitchTeam("team", {});
    EXPECT_EQ(service->Calls, "leave join with an open microphone ") << "as the player had it";
    EXPECT_TRUE(service->Other->IsMuted) << "still blocked";
    service->Other->Speak(true);
    EXPECT_FALSE(VoiceChatUtil::IsSpeaking(7));
    VoiceChatUtil::ShieldOther(7);
    EXPECT_FALSE(service->Other->IsMuted || VoiceChatUtil::CheckShield(7));
    EXPECT_TRUE(VoiceChatUtil::IsSpeaking(7));

    service->Calls.clear();
    VoiceChatUtil::SwitchTeam("battle", {});
    EXPECT_EQ(service->Calls, "leave join ") << "closed before anybody there can listen";
    VoiceChatUtil::SetOpenMic(true);
    VoiceChatUtil::LeaveTeam("", {});
    VoiceChatUtil::SwitchTeam("battle", {});
    EXPECT_FALSE(VoiceChatUtil::IsMicOpen()) << "also when the player returns";
    VoiceChatUtil::SetOnJoinOpenMic(true);
    VoiceChatUtil::SetOpenMic(true);
    VoiceChatUtil::SwitchTeam("next battle", {});
    EXPECT_TRUE(VoiceChatUtil::IsMicOpen());
    VoiceChatUtil::SetOpenMic(false);
    VoiceChatUtil::SwitchTeam("team", {});
    EXPECT_FALSE(VoiceChatUtil::IsMicOpen()) << "the player has closed it";

    service->Calls.clear();
    service->JoinError = std::make_exception_ptr(common::InvalidOperationError("busy"));
    VoiceChatUtil::SwitchTeam("next", {});
    EXPECT_EQ(service->Calls, "leave refused out ");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "");
    service->JoinError = std::make_exception_ptr(common::Error("error 5031"));
    VoiceChatControl::Instance().JoinRoom("next");
    EXPECT_EQ(VoiceChatControl::CurrTeamName(), "next") << "a harmless error";
    VoiceChatUtil::SetOpenMic(true);
    EXPECT_FALSE(service->Mic.IsMuted);
    VoiceChatControl::UnInit();
    EXPECT_TRUE(service->Mic.IsMuted);
    GameData::SetUserId(0);
    engine::Settings::Clear();
}

TEST(VoiceChat, NobodyIsHeardWithoutHavingAgreed) {
    tests::VoiceOn voice(7);
    auto isHeard = [&, team = 0](int32_t user) mutable {
        voice.Service->In = false; // logged out
        GameData::SetUserId(user);
        VoiceChatUtil::SwitchTeam("team " + std::to_string(++team), {});
        return VoiceChatUtil::IsMicOpen();
    };
    std::string granted; // by the phone
    Host().AndroidLevel = [] { return 31; };
    Host().IsPermissionGranted = [&](const std::string& name) { return granted.find(name) != granted.npos; };
    Host().AskForPermission = [&](const std::string& name) -> common::Task<> {
        granted += name;
        co_return;
    };
    EXPECT_FALSE(isHeard(501));
    VoiceChatUtil::SetOpenMic(true);
    EXPECT_FALSE(VoiceChatUtil::IsMicOpen());
    EXPECT_EQ(granted, "") << "the phone asks only players who have agreed";
    VoiceChatUtil::AllowMic(true);
    EXPECT_TRUE(VoiceChatUtil::IsMicOpen());
    EXPECT_EQ(granted, "android.permission.BLUETOOTH_CONNECTandroid.permission.RECORD_AUDIO");

    EXPECT_FALSE(isHeard(502)) << "another player of the phone";
    VoiceChatUtil::AllowMic(false);
    VoiceChatUtil::SetOpenMic(true);
    EXPECT_FALSE(VoiceChatUtil::IsMicOpen());
    EXPECT_TRUE(isHeard(501));
    VoiceChatUtil::SetOpenMic(false);
    EXPECT_FALSE(isHeard(502));
    VoiceChatUtil::AllowMic(true);
    EXPECT_FALSE(isHeard(501)) << "the player has closed it";
    EXPECT_TRUE(isHeard(502));
    GameSetting::SetServerUrl("https://another.server");
    EXPECT_FALSE(isHeard(502)) << "another player with the same id";
    GameSetting::SetServerUrl("");
    Host() = {};
    GameData::SetUserId(0);
    engine::Settings::Clear();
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
