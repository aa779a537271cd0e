#pragma once
#include <string>
#include <utility>

#include "client/framework/game_data.h"
#include "client/framework/game_setting.h"
#include "client/net/voice_chat.h"

namespace tests {

struct Speaker final : client::VoiceParticipant {
    bool IsMuted = false;
    void MuteLocally() override { IsMuted = true; }
    void UnmuteLocally() override { IsMuted = false; }
    void Speak(bool speaks) {
        SpeechDetected = speaks;
        SpeechDetectedChanged.Raise();
    }
};

// Every channel has two participants: the player and `Other`.
struct FakeVoice final : client::VoiceService {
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
        self->DisplayName = std::to_string(client::GameData::UserId());
        Other->IsMuted = false;
        ActiveChannels[name] = {self, Other};
        ParticipantAdded.Raise(Other);
        return End(Mic.IsMuted ? "join " : "join with an open microphone ");
    }
    common::Task<> LeaveAllChannels() override {
        ActiveChannels.clear();
        return End("leave ");
    }
    AudioDevice Input() const override { return Mic; }
    AudioDevice Output() const override { return Ear; }
    void SetInput(AudioDevice device) override { Mic = device; }
    void SetOutput(AudioDevice device) override { Ear = device; }
    bool IsRecording() const override { return !Mic.IsMuted && !ActiveChannels.empty(); }
};

// Voice chat for the duration of a test.
struct VoiceOn {
    explicit VoiceOn(int32_t other) {
        Service->Other->DisplayName = std::to_string(other);
        client::GameSetting::UsingVoice = true;
    }
    ~VoiceOn() {
        client::VoiceChatControl::UnInit();
        client::VoiceService::Instance() = m_former;
        client::GameSetting::UsingVoice = false;
    }
    VoiceOn(const VoiceOn&) = delete;
    std::shared_ptr<FakeVoice> Service = std::make_shared<FakeVoice>();

  private:
    std::shared_ptr<client::VoiceService> m_former = std::exchange(client::VoiceService::Instance(), Service);
};

} // namespace tests
