#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// The sound of voice chat: encodes the player's speech, and plays that of others. Packets bypass the main thread, so
// that players hear each other while it is busy, as with loading a map.
//     Speech::Start(send);                                   // in a channel
//     Speech::Add(speaker);                                  // for each other participant
//     Speech::Receive(speaker, packet.Number, packet.Opus);  // as packets arrive
//     Speech::Stop();                                        // out of the channel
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

using Sender = std::function<void(std::vector<Packet>)>; // called by the microphone's thread, with up to MaxTogether
constexpr size_t MaxTogether = 2;

// The microphone is open only between Start and Stop, while there are other speakers, it isn't muted, and the game
// isn't in the background.
void Start(Sender send); // ignored if already started
void Stop();             // also removes all speakers
void Add(int speaker);
void Remove(int speaker);
// Thread-safe. Packets may arrive in any order, late, twice or never, and may come from altered games. Those of unknown
// speakers are dropped.
void Receive(int speaker, uint32_t number, std::span<const uint8_t> opus);
void Mute(int speaker, bool isMuted); // until Remove
bool IsSpeaking(int speaker);         // also while they are muted
bool IsSpeaking();                    // the player
bool IsRecording();                   // others can hear the player

Device Microphone(); // muted at first
void SetMicrophone(Device device);
Device Loudspeaker();
void SetLoudspeaker(Device device);
void Pause(bool isPaused); // while the game is in the background

} // namespace engine::Speech
