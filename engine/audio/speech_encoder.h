#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/audio/speech.h"

struct OpusEncoder;
struct SpeexEchoState_;
struct SpeexPreprocessState_;
struct SpeexResamplerState_;

namespace engine {

// Removes echo and noise from the microphone's signal, levels its volume, and encodes the speech in it.
class SpeechEncoder {
  public:
    static constexpr int Rate = 16000, Block = Rate / 50; // 20 ms, a packet
    SpeechEncoder();
    void Restart();                                  // before the microphone opens
    void AddPlayed(const float* stereo, int frames); // what the loudspeaker plays; by the sound card's thread
    void Encode(const int16_t* recorded);            // a block; by the microphone's thread
    std::vector<Speech::Packet> TakePackets();

    std::atomic<float> Volume = 1;
    std::atomic<bool> IsSpeaking = false;

  private:
    void TakePlayed(int16_t* block);
    bool HasSpeech(const int16_t* recorded, const int16_t* clean);

    template <class T>
    using Owned = std::unique_ptr<T, void (*)(T*)>;
    Owned<SpeexResamplerState_> m_resampler;
    Owned<SpeexEchoState_> m_echo;
    Owned<SpeexPreprocessState_> m_cleaner;
    Owned<OpusEncoder> m_encoder;
    uint32_t m_number = 0;
    float m_recorded = 0, m_cleaned = 0; // power before and after cleaning
    int m_pause = 15;                    // blocks since the last speech
    int m_unsettled = 0;                 // blocks until the echo is removed well enough to send speech

    std::mutex m_lock; // of the members below
    std::array<int16_t, Rate> m_played;
    size_t m_playedEnd = 0, m_playedAt = 0; // samples added to m_played, and taken from it
    bool m_isSynchronous = false;           // whether m_playedAt follows the microphone
    std::vector<Speech::Packet> m_packets;
};

} // namespace engine
