#include "engine/audio/speech_decoder.h"

#include <opus.h>
#include <speex/speex_jitter.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace engine {

constexpr int Span = 16; // of a packet in m_packets; a power of two, since its time wraps around

SpeechDecoder::SpeechDecoder()
    : m_decoder(opus_decoder_create(SoundRate, 1, nullptr), opus_decoder_destroy),
      m_packets(jitter_buffer_init(Span), jitter_buffer_destroy) {
    // m_bytes keeps the packets, so that the sound card's thread frees no memory.
    void (*ignore)(void*) = [](void*) {};
    jitter_buffer_ctl(m_packets.get(), JITTER_BUFFER_SET_DESTROY_CALLBACK, reinterpret_cast<void*>(ignore));
}

void SpeechDecoder::Add(uint32_t number, std::span<const uint8_t> opus) {
    if (opus.empty() || opus.size() > Speech::MaxPacket) return;
    int waiting = 0;
    jitter_buffer_ctl(m_packets.get(), JITTER_BUFFER_GET_AVAILABLE_COUNT, &waiting);
    if (waiting > 30) jitter_buffer_reset(m_packets.get()); // nothing was played for 0.6 s, as in the background
    Bytes& bytes = m_bytes[m_added++ % m_bytes.size()];
    std::ranges::copy(opus, bytes.begin());
    JitterBufferPacket packet{bytes.data(), spx_uint32_t(opus.size()), number * Span, Span, 0, 0};
    jitter_buffer_put(m_packets.get(), &packet);
}

SpeechDecoder::Packet SpeechDecoder::TakePacket() {
    JitterBufferPacket packet{};
    spx_int32_t offset;
    const bool isThere = jitter_buffer_get(m_packets.get(), &packet, Span, &offset) == JITTER_BUFFER_OK;
    jitter_buffer_tick(m_packets.get());
    return isThere ? Packet{packet.data, int(packet.len), packet.timestamp} : Packet{};
}

void SpeechDecoder::Decode() {
    const Packet now = std::exchange(m_next, TakePacket());
    // A lost packet is restored from the next one, other gaps are bridged.
    const bool isRestored = !now.Data && m_next.Data && int32_t(m_next.Time - m_played) > Span;
    if (now.Data) m_played = now.Time;
    if (isRestored) m_played = m_next.Time - Span;
    m_missing = now.Data ? 0 : m_missing + 1;
    const Packet& from = isRestored ? m_next : now;
    const auto* data = reinterpret_cast<const uint8_t*>(from.Data);
    if (IsSilent() || opus_decode_float(m_decoder.get(), data, from.Size, m_samples.data(), Block, isRestored) != Block)
        m_samples.fill(0);
}

bool SpeechDecoder::Mix(float* stereo, int frames, float volume) {
    constexpr float MaxPower = 0.004f; // twice that of the loudest speech; altered games could hurt the player's ears
    for (int i = 0; i < frames; ++i) {
        if (m_at == Block) {
            m_at = 0;
            Decode();
        }
        const float wanted = m_missing < 4 ? volume : 0;
        m_volume += std::clamp(wanted - m_volume, -1 / 240.f, 1 / 240.f); // a jump would click
        const float x = std::clamp(m_samples[size_t(m_at++)], -1.f, 1.f);
        m_power += (x * x - m_power) / (0.4f * SoundRate);
        const float heard = x * m_volume * std::sqrt(std::min(1.f, MaxPower / m_power));
        stereo[2 * i] += heard;
        stereo[2 * i + 1] += heard;
    }
    return !IsSilent();
}

} // namespace engine
