#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "engine/audio/sound_clip.h"
#include "engine/audio/speech.h"

struct JitterBuffer_;
struct OpusDecoder;

namespace engine {

// Plays the packets of one speaker, which may arrive late, in any order, or never.
class SpeechDecoder {
  public:
    SpeechDecoder();
    void Add(uint32_t number, std::span<const uint8_t> opus);
    bool Mix(float* stereo, int frames, float volume); // adds to the buffer; false: the speaker is silent

  private:
    static constexpr int Block = SoundRate / 50; // 20 ms, a packet
    using Bytes = std::array<char, Speech::MaxPacket>;
    struct Packet {
        const char* Data = nullptr; // null: missing
        int Size = 0;
        uint32_t Time = 0;
    };
    bool IsSilent() const { return m_missing > 5; }
    Packet TakePacket();
    void Decode();

    std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> m_decoder;
    std::unique_ptr<JitterBuffer_, void (*)(JitterBuffer_*)> m_packets;
    std::array<Bytes, 256> m_bytes; // of m_packets, which has up to 200
    size_t m_added = 0;
    Packet m_next;
    uint32_t m_played = 0; // time of the last packet
    int m_missing = 100;   // blocks since the last packet that was played
    std::array<float, Block> m_samples{};
    int m_at = Block; // in m_samples
    float m_volume = 0;
    float m_power = 0; // of the last 0.4 s
};

} // namespace engine
