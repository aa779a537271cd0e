#include "engine/audio/speech_encoder.h"

#include <opus.h>
#include <speex/speex_echo.h>
#include <speex/speex_preprocess.h>
#include <speex/speex_resampler.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/audio/sound_clip.h"

namespace engine {

// Length of the echo, with the delay of the devices. It is learned within 2 to 3 s, if it is longer more slowly.
constexpr int MaxEcho = SpeechEncoder::Rate / 4;
// Samples that wait in m_played, since the sound card's blocks and the microphone's come at different times.
constexpr size_t Slack = SpeechEncoder::Rate * 3 / 100;

SpeechEncoder::SpeechEncoder()
    : m_resampler(speex_resampler_init(1, SoundRate, Rate, 3, nullptr), speex_resampler_destroy),
      m_echo(speex_echo_state_init(Block, MaxEcho), speex_echo_state_destroy),
      m_cleaner(speex_preprocess_state_init(Block, Rate), speex_preprocess_state_destroy),
      m_encoder(opus_encoder_create(Rate, 1, OPUS_APPLICATION_VOIP, nullptr), opus_encoder_destroy) {
    int rate = Rate, on = 1;
    speex_echo_ctl(m_echo.get(), SPEEX_ECHO_SET_SAMPLING_RATE, &rate);
    speex_preprocess_ctl(m_cleaner.get(), SPEEX_PREPROCESS_SET_ECHO_STATE, m_echo.get());
    speex_preprocess_ctl(m_cleaner.get(), SPEEX_PREPROCESS_SET_AGC, &on);
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_BITRATE(24000));
    // A lost packet can't be restored from the next one if the bandwidth changes between them.
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_BANDWIDTH(OPUS_BANDWIDTH_WIDEBAND));
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_INBAND_FEC(1));
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_PACKET_LOSS_PERC(10));
}

// The delay between loudspeaker and microphone differs by milliseconds each time. The learned echo then fits no more,
// and others would hear the game as loud as the player.
void SpeechEncoder::Restart() {
    std::lock_guard lock(m_lock);
    m_packets.clear();
    m_playedAt = m_playedEnd;
    m_isSynchronous = false;
    m_unsettled = m_number == 0 ? 75 : 25;
}

void SpeechEncoder::AddPlayed(const float* stereo, int frames) {
    std::lock_guard lock(m_lock);
    while (frames > 0) {
        float mono[Block], resampled[Block];
        spx_uint32_t in = spx_uint32_t(std::min(frames, Block)), out = Block;
        for (size_t i = 0; i < in; ++i) mono[i] = (stereo[2 * i] + stereo[2 * i + 1]) / 2;
        speex_resampler_process_float(m_resampler.get(), 0, mono, &in, resampled, &out);
        for (size_t i = 0; i < out; ++i)
            m_played[m_playedEnd++ % m_played.size()] = int16_t(std::clamp(resampled[i], -1.f, 1.f) * 32767);
        stereo += 2 * in;
        frames -= int(in);
    }
}

void SpeechEncoder::TakePlayed(int16_t* block) {
    std::lock_guard lock(m_lock);
    const size_t ready = m_playedEnd - m_playedAt;
    m_isSynchronous = ready >= (m_isSynchronous ? Block : Block + Slack);
    if (!m_isSynchronous) return void(std::fill_n(block, Block, int16_t(0)));
    if (ready > Rate / 5) m_playedAt = m_playedEnd - Block - Slack; // the microphone was closed
    for (int i = 0; i < Block; ++i) block[i] = m_played[m_playedAt++ % m_played.size()];
}

// Without speech, little is left of the recorded sound once its echo and noise are removed.
bool SpeechEncoder::HasSpeech(const int16_t* recorded, const int16_t* clean) {
    int raised = 0; // dB, by m_cleaner
    speex_preprocess_ctl(m_cleaner.get(), SPEEX_PREPROCESS_GET_AGC_GAIN, &raised);
    const float scale = std::pow(10.f, -float(raised) / 20);
    for (int i = 0; i < Block; ++i) { // the powers of the last 0.1 s
        m_recorded += (float(recorded[i]) * float(recorded[i]) - m_recorded) / (0.1f * Rate);
        m_cleaned += (scale * float(clean[i]) * scale * float(clean[i]) - m_cleaned) / (0.1f * Rate);
    }
    constexpr float MaxLeft = 0.04f, MaxHiss = 400;
    ++m_pause;
    if (m_cleaned > MaxLeft * m_recorded + MaxHiss) m_pause = 0;
    const bool isSpeech = m_pause < 15; // bridges pauses between words
    int increase = isSpeech ? 12 : 0;   // dB per second; mustn't raise what is left of an echo
    speex_preprocess_ctl(m_cleaner.get(), SPEEX_PREPROCESS_SET_AGC_INCREMENT, &increase);
    return isSpeech;
}

void SpeechEncoder::Encode(const int16_t* recorded) {
    int16_t played[Block], clean[Block];
    TakePlayed(played);
    speex_echo_cancellation(m_echo.get(), recorded, played, clean);
    speex_preprocess_run(m_cleaner.get(), clean);
    Speech::Packet packet{m_number++, std::vector<uint8_t>(Speech::MaxPacket)};
    IsSpeaking = HasSpeech(recorded, clean) && m_unsettled == 0;
    if (m_unsettled > 0) --m_unsettled;
    if (!IsSpeaking) return;
    for (int16_t& x : clean) x = int16_t(float(x) * Volume);
    const int size = opus_encode(m_encoder.get(), clean, Block, packet.Opus.data(), int(packet.Opus.size()));
    packet.Opus.resize(size_t(std::max(size, 0)));
    std::lock_guard lock(m_lock);
    m_packets.push_back(std::move(packet));
}

std::vector<Speech::Packet> SpeechEncoder::TakePackets() {
    std::lock_guard lock(m_lock);
    return std::exchange(m_packets, {});
}

} // namespace engine
