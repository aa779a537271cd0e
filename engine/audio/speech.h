#pragma once
#include <cstdint>
#include <span>
#include <vector>

// The sound of voice chat: encodes the player's speech, and plays that of others. Main thread only.
//     Speech::Start();                                                       // in a channel
//     for (const Speech::Packet& packet : Speech::TakePackets()) Send(...);  // each frame
//     Speech::Receive(speaker, packet.Number, packet.Opus);                  // as packets arrive
//     Speech::Stop();                                                        // out of the channel
namespace engine::Speech {

constexpr size_t MaxPacket = 400; // bytes; longer packets are dropped

struct Packet {          // 20 ms of speech
    uint32_t Number = 0; // silence has no packets, but is counted: the next number then is higher by more than one
    std::vector<uint8_t> Opus;
};

struct Device {
    int Volume = 10; // -50 (silent) to 10 (full)
    bool IsMuted = false;
};

// The microphone is open only between Start and Stop, while it isn't muted and the game isn't in the background.
void Start();
void Stop(); // also removes all speakers
std::vector<Packet> TakePackets();

// Packets may arrive in any order, late, twice or never, and may come from altered games. The first packet adds a
// speaker, who is removed when they leave the channel.
void Receive(int speaker, uint32_t number, std::span<const uint8_t> opus);
void Remove(int speaker);
void Mute(int speaker, bool isMuted); // also before their first packet; until Remove
bool IsSpeaking(int speaker);         // also while they are muted
bool IsSpeaking();                    // the player

Device Microphone();
void SetMicrophone(Device device);
Device Loudspeaker();
void SetLoudspeaker(Device device);
void Pause(bool isPaused); // called by Audio::Pause

} // namespace engine::Speech
