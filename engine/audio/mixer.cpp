#include "engine/audio/mixer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace engine::sound {

int Mixer::Start(const Clip& clip, const Play& play) {
    GroupRule& group = Groups[clip.Group];
    float distance = std::clamp(play.Distance, play.Near, play.Far);
    float loud = play.Volume * play.Near / distance;
    Voice voice;
    voice.Id = ++m_ids, voice.Source = &clip, voice.Group = &group;
    voice.Step = play.Pitch;
    if (Rules) {
        if (!play.Own) loud *= group.Others;
        if (loud < 0.02f) return 0;
        int same = 0, nearer = 0;
        Voice* faintest = nullptr;
        for (Voice& other : m_voices) {
            if (other.Group != &group || other.FadeStep > 0) continue;
            if (other.Source == &clip && other.At < Rate * 0.02 && other.Loud >= loud) return 0; // twice at once: only hollow
            same++, nearer += other.Loud > loud;
            if (!faintest || other.Loud < faintest->Loud) faintest = &other;
        }
        if (same >= group.Voices) {
            if (faintest->Loud > loud) return 0;
            Stop(faintest->Id);
        }
        m_random = m_random * 1664525 + 1013904223;
        voice.Step *= 1 + (float(m_random >> 8) / (1 << 24) - 0.5f) * 0.06f; // no two alike
        float far = std::max(0.f, play.Distance - play.Near);
        voice.Dull = far > 0 ? 1 - std::exp(-2 * std::numbers::pi_v<float> * std::max(1500.f, 16000 / (1 + far / 12)) / Rate) : 0;
        if (group.Thin && nearer >= 2) voice.Thin = 1 - std::exp(-2 * std::numbers::pi_v<float> * 350 / Rate);
    }
    float angle = (play.Pan + 1) * std::numbers::pi_v<float> / 4;
    voice.Loud = loud, voice.Left = loud * std::cos(angle) / 32768, voice.Right = loud * std::sin(angle) / 32768;
    m_voices.push_back(voice);
    return voice.Id;
}

void Mixer::Stop(int id) {
    for (Voice& voice : m_voices)
        if (voice.Id == id) voice.FadeStep = 1 / (0.005f * Rate);
}

bool Mixer::IsPlaying(int id) const {
    return std::ranges::any_of(m_voices, [&](const Voice& v) { return v.Id == id && v.FadeStep == 0; });
}

void Mixer::Mix(float* stereo, int frames) {
    std::fill(stereo, stereo + 2 * frames, 0.f);
    bool important = std::ranges::any_of(m_voices, [](const Voice& v) { return v.Group->Important && v.Loud > 0.5f; });
    m_duck += (float(important) - m_duck) * std::min(1.f, float(frames) / Rate / (important ? 0.03f : 0.4f));
    auto volume = [&](const GroupRule& group) { return group.Volume * (Rules ? 1 + (group.DuckTo - 1) * m_duck : 1); };
    if (m_music) {
        m_music->Mix(stereo, frames);
        float gain = volume(Groups["Music"]);
        for (int i = 0; i < 2 * frames; i++) stereo[i] *= gain;
    }
    for (Voice& voice : m_voices) {
        float gain = volume(*voice.Group);
        const auto& samples = voice.Source->Samples;
        for (int i = 0; i < frames && voice.Fade > 0; i++) {
            size_t at = size_t(voice.At);
            if (at + 1 >= samples.size()) {
                if (!voice.Source->Loop) { voice.Fade = 0; break; }
                voice.At -= double(samples.size() - 1), at = size_t(voice.At);
            }
            float part = float(voice.At - double(at)), x = float(samples[at]) + part * float(samples[at + 1] - samples[at]);
            if (voice.Dull > 0) voice.Low += voice.Dull * (x - voice.Low), x = voice.Low;
            if (voice.Thin > 0) voice.Lows += voice.Thin * (x - voice.Lows), x -= voice.Lows;
            x *= gain * voice.Fade;
            voice.Fade -= voice.FadeStep, voice.At += voice.Step;
            stereo[2 * i] += x * voice.Left, stereo[2 * i + 1] += x * voice.Right;
        }
    }
    std::erase_if(m_voices, [](const Voice& v) { return v.Fade <= 0; });
    if (!Rules) return;
    for (int i = 0; i < frames; i++) { // down within the 2 ms that it looks ahead, up again in 150 ms
        float peak = std::max(std::abs(stereo[2 * i]), std::abs(stereo[2 * i + 1])), wanted = peak > 0.9f ? 0.9f / peak : 1;
        m_limit += (wanted - m_limit) * (wanted < m_limit ? 0.05f : 1 / (0.15f * Rate));
        for (int side = 0; side < 2; side++) {
            float& slot = m_ahead[2 * m_aheadAt + size_t(side)];
            float out = std::clamp(slot * m_limit, -0.98f, 0.98f);
            slot = stereo[2 * i + side], stereo[2 * i + side] = out;
        }
        m_aheadAt = (m_aheadAt + 1) % (m_ahead.size() / 2);
    }
}

} // namespace engine::sound
