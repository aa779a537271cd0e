#pragma once
#include <cstdint>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "common/token_bucket.h"
#include "wire/udp.h"

namespace server {

// Relays the speech of voice chat on the thread of the team rooms' port. The main thread has no time for so many
// packets: it decides only who hears whom (VoiceChannels). Thread-safe.
class SpeechRelay {
  public:
    void SetListeners(int peer, int32_t user, std::vector<int> listeners); // peers: numbers of connections
    void Remove(int peer);
    bool TryRelay(wire::UdpEndpoint& port, int peer, const wire::Bytes& message); // false: not speech

  private:
    struct Speaker {
        int32_t User = 0;
        std::vector<int> Listeners;
        common::TokenBucket Frames{25, 55}; // of 20 ms; clients send several after a slow picture
    };
    std::mutex m_lock;
    std::unordered_map<int, Speaker> m_speakers; // by connection
};

} // namespace server
