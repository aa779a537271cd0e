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
    virtual void MuteLocally() = 0; // for this client alone
    virtual void UnmuteLocally() = 0;
};

class VoiceTokenProvider;

// A service that carries speech. The game works without one: whoever brings one sets it.
class VoiceService {
  public:
    virtual ~VoiceService() = default;
    virtual common::Task<> Initialize(std::shared_ptr<VoiceTokenProvider> tokens); // before anything else
    virtual bool IsLoggedIn() const = 0;
    // Their errors carry a message; a call at the wrong moment ends in an InvalidOperationError.
    virtual common::Task<> Login(const std::string& displayName) = 0;
    virtual common::Task<> Logout() = 0;
    virtual common::Task<> JoinGroupChannel(const std::string& name) = 0; // for speech alone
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

    common::Event<std::shared_ptr<VoiceParticipant>> ParticipantAdded, ParticipantRemoved;
    common::Event<> ConnectionFailedToRecover;

    static std::shared_ptr<VoiceService>& Instance(); // never null: silent until somebody sets another
};

// Asks the backend for the tokens that a service wants.
class VoiceTokenProvider {
  public:
    common::Task<std::string> GetTokenAsync(std::string issuer, std::optional<double> expiration, // s
                                            std::string targetUserUri, std::string action, std::string channelUri,
                                            std::string fromUserUri, std::string realm);
};

} // namespace client
