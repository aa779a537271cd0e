#include "engine/audio/tune_player.h"

#include <algorithm>
#include <utility>

#include "engine/audio/sound_clip.h"

namespace engine {

TunePlayer::TunePlayer(const Tune& tune, bool isLoop)
    : m_tune(&tune), m_isLoop(isLoop), m_room(tune.RoomMs, tune.RoomDb) {
    m_voices.reserve(64); // Mix runs on the sound card's thread, which must not allocate memory
}

void TunePlayer::SetAt(int sample) {
    m_voices.clear();
    m_at = std::clamp(sample, 0, m_tune->Length());
    auto next = std::ranges::lower_bound(m_tune->Notes(), m_at, {}, &Tune::Note::Start);
    m_next = size_t(next - m_tune->Notes().begin());
}

void TunePlayer::Skip(int frames) {
    m_voices.clear();
    const int end = m_at + frames;
    if (m_isLoop)
        SetAt(end % std::max(m_tune->Length(), 1));
    else
        SetAt(end);
    if (!m_isLoop && end >= m_tune->Length()) m_next = m_tune->Notes().size();
}

void TunePlayer::Add(Voice& voice, int from, int count) {
    const std::vector<int16_t>& samples = m_tune->Samples(voice.Note->Sample);
    int played = std::min(count - from, int(samples.size() - voice.At));
    for (int i = 0; i < played; ++i) {
        const float x = samples[voice.At + size_t(i)], left = x * voice.Note->Left, right = x * voice.Note->Right;
        m_dry[2 * (from + i)] += left;
        m_dry[2 * (from + i) + 1] += right;
        if (voice.Note->IsWet) m_wet[from + i] += left + right;
    }
    voice.At += size_t(played);
}

void TunePlayer::Mix(float* stereo, int frames) {
    const std::vector<Tune::Note>& notes = m_tune->Notes();
    while (frames > 0) {
        int count = std::min({frames, Block, m_isLoop ? m_tune->Length() - m_at : Block});
        std::fill_n(m_dry, 2 * count, 0.f);
        std::fill_n(m_wet, count, 0.f);
        for (Voice& voice : m_voices) Add(voice, 0, count);
        for (; m_next < notes.size() && notes[m_next].Start < m_at + count; ++m_next) {
            Voice voice{&notes[m_next], 0};
            Add(voice, std::max(0, notes[m_next].Start - m_at), count);
            m_voices.push_back(voice);
        }
        std::erase_if(m_voices,
                      [&](const Voice& voice) { return voice.At >= m_tune->Samples(voice.Note->Sample).size(); });
        m_room.Add(m_wet, m_dry, count);
        for (int i = 0; i < 2 * count; ++i) stereo[i] += m_dry[i] * m_tune->Gain;
        stereo += 2 * count;
        frames -= count;
        m_at += count;
        if (m_isLoop && m_at >= m_tune->Length()) {
            m_at = 0;
            m_next = 0;
        }
    }
}

} // namespace engine
