#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/event.h"
#include "common/task.h"

namespace client {

class VoiceParticipant {
  public:
    virtual ~VoiceParticipant() = default;
    std::string DisplayName; // the user's id
    std::string ChannelName;
    bool SpeechDetected = false;
    common::Event<> SpeechDetectedChanged;
    virtual void MuteLocally() = 0; // only for this client
    virtual void UnmuteLocally() = 0;
};

class VoiceTokenProvider;

// A voice chat service. The game has its own one (TeamVoice); a platform with another one sets Instance().
class VoiceService {
  public:
    virtual ~VoiceService() = default;
    virtual common::Task<> Initialize(std::shared_ptr<VoiceTokenProvider> tokens); // called first
    virtual void OnFrame() {}                                                      // called each frame
    virtual bool IsLoggedIn() const = 0;
    // Errors carry a message; a call in the wrong state ends in an InvalidOperationError.
    virtual common::Task<> Login(const std::string& displayName) = 0;
    virtual common::Task<> Logout() = 0;
    virtual common::Task<> JoinGroupChannel(const std::string& name) = 0; // audio only
    virtual common::Task<> LeaveAllChannels() = 0;

    using Participants = std::vector<std::shared_ptr<VoiceParticipant>>;
    std::map<std::string, Participants> ActiveChannels;
    struct AudioDevice {
        int Volume = 0; // -50 to 10
        bool IsMuted = false;
    };
    virtual AudioDevice Input() const = 0;
    virtual AudioDevice Output() const = 0;
    virtual void SetInput(AudioDevice device) = 0;
    virtual void SetOutput(AudioDevice device) = 0;
    virtual bool IsRecording() const = 0; // others can hear the player now

    common::Event<std::shared_ptr<VoiceParticipant>> ParticipantAdded, ParticipantRemoved;
    common::Event<> ConnectionFailedToRecover;

    static std::shared_ptr<VoiceService>& Instance(); // never null
};

// Requests tokens for the voice service from the backend.
class VoiceTokenProvider {
  public:
    common::Task<std::string> GetTokenAsync(std::string issuer, std::optional<double> expiration, // s
                                            std::string targetUserUri, std::string action, std::string channelUri,
                                            std::string fromUserUri, std::string realm);
};

} // namespace client
