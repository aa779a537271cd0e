#include "engine/audio/mixer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/audio/tune_player.h"

namespace engine {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr float MinAudible = 0.02f; // volume below which a sound is inaudible during a battle
// Seconds to wait for a clip that is still being rendered; after that the sound is dropped.
constexpr float MaxWait = 0.25f;
// Seconds between two identical sounds, which would otherwise cancel each other out in part.
constexpr float MinRepeatInterval = 0.02f;
constexpr size_t MaxVoices = 64;

Mixer::Mixer() {
    m_voices.reserve(MaxVoices);
    SetGroups({});
}
Mixer::~Mixer() = default;

void Mixer::SetGroups(std::vector<SoundGroup> groups) {
    std::lock_guard lock(m_lock);
    groups.push_back({}); // the master volume
    m_rules = std::move(groups);
    m_levels.assign(m_rules.size(), {});
}

size_t Mixer::FindGroup(std::string_view name) const {
    for (size_t i = 0; i < m_rules.size(); ++i)
        if (m_rules[i].Name == name) return i;
    return m_rules.size() - 1;
}

Mixer::Voice* Mixer::Find(int id) {
    for (Voice& voice : m_voices)
        if (voice.Id == id && IsHeard(voice)) return &voice;
    return nullptr;
}

bool Mixer::MakeRoom(size_t group, const SoundClip& clip, float loud) {
    int same = 0;
    Voice* faintest = nullptr;
    for (Voice& other : m_voices) {
        if (other.Group != group || !IsHeard(other)) continue;
        bool isSame = other.Clip.get() == &clip && other.At - other.StartAt < SoundRate * MinRepeatInterval;
        if (isSame && other.Loud >= loud) return false;
        ++same;
        if (!faintest || other.Loud < faintest->Loud) faintest = &other;
    }
    if (m_rules[group].Voices == 0 || same < m_rules[group].Voices) return true;
    if (faintest->Loud > loud) return false;
    faintest->FadeStep = 1 / (0.005f * SoundRate);
    return true;
}

int Mixer::Start(SoundRef clip, std::string_view groupName, const VoiceSettings& how, float fromSeconds,
                 float fadeSeconds) {
    if (!clip) return 0;
    std::lock_guard lock(m_lock);
    size_t group = FindGroup(groupName.empty() ? clip->Group : groupName);
    float loud = how.Volume * (how.IsOwn ? 1 : m_rules[group].Others);
    // Loops and music start even if inaudible: they may come closer or be turned up later.
    const bool isMusic = bool(clip->Music), isShort = !how.IsLoop && !isMusic;
    if (isShort && (loud < MinAudible || !MakeRoom(group, *clip, loud))) return 0;
    if (m_voices.size() >= MaxVoices - (isShort ? 8 : 0)) return 0;
    Voice& voice = m_voices.emplace_back();
    voice.Id = ++m_lastId;
    voice.Clip = std::move(clip);
    voice.Group = group;
    voice.How = how;
    voice.Loud = loud;
    voice.At = voice.StartAt = double(fromSeconds) * SoundRate;
    // A loop starts in the middle of its sound, so it is faded in.
    if (how.IsLoop && !isMusic) fadeSeconds = std::max(fadeSeconds, 0.02f);
    if (fadeSeconds > 0) {
        voice.Fade = 0;
        voice.FadeStep = -1 / (fadeSeconds * SoundRate);
    }
    m_random = m_random * 1664525 + 1013904223;
    if (m_rules[group].Varies && isShort) voice.Variation = 0.97f + 0.06f * float(m_random >> 8) / (1 << 24);
    return voice.Id;
}

void Mixer::Change(int id, const VoiceSettings& how) {
    std::lock_guard lock(m_lock);
    if (Voice* voice = Find(id)) voice->How = how;
}

void Mixer::Stop(int id, float fadeSeconds) {
    std::lock_guard lock(m_lock);
    Voice* voice = Find(id);
    if (!voice) return;
    voice->FadeStep = 1 / (std::max(fadeSeconds, 0.005f) * SoundRate);
    if (voice->IsPaused) voice->IsDone = true;
}

void Mixer::Pause(int id, bool isPaused) {
    std::lock_guard lock(m_lock);
    if (Voice* voice = Find(id)) voice->IsPaused = isPaused;
}

bool Mixer::IsPlaying(int id) {
    std::lock_guard lock(m_lock);
    return Find(id) != nullptr;
}

float Mixer::Seconds(int id) {
    std::lock_guard lock(m_lock);
    const Voice* voice = Find(id);
    if (!voice) return 0;
    return float(voice->Music ? voice->Music->At() : voice->At) / SoundRate;
}

int Mixer::VoiceCount() {
    std::lock_guard lock(m_lock);
    return int(std::ranges::count_if(m_voices, IsHeard));
}

void Mixer::SetVolume(std::string_view group, float volume, float fadeSeconds) {
    std::lock_guard lock(m_lock);
    GroupLevel& level = m_levels[FindGroup(group)];
    level.Wanted = volume;
    level.Step = std::abs(volume - level.Now) / (std::max(fadeSeconds, 0.005f) * SoundRate);
}

float Mixer::Volume(std::string_view group) {
    std::lock_guard lock(m_lock);
    return m_levels[FindGroup(group)].Wanted;
}

void Mixer::PauseAll(bool isPaused) {
    std::lock_guard lock(m_lock);
    m_isPaused = isPaused;
}

void Mixer::SetInput(MixerInput* input) {
    std::lock_guard lock(m_lock);
    m_input = input;
}

void Mixer::Sweep() {
    std::lock_guard lock(m_lock);
    std::erase_if(m_voices, [](const Voice& voice) { return voice.IsDone; });
    for (Voice& voice : m_voices) {
        if (voice.Music || !voice.Clip->IsReady || !voice.Clip->Music) continue;
        voice.Music = std::make_unique<TunePlayer>(*voice.Clip->Music, voice.How.IsLoop);
        if (voice.At > 0) voice.Music->SetAt(int(voice.At));
    }
}

// --- Called by the sound card's thread

void Mixer::Mix(float* stereo, int frames) {
    std::lock_guard lock(m_lock);
    while (frames > 0) {
        int count = std::min(frames, Block);
        MixBlock(stereo, count);
        stereo += 2 * count;
        frames -= count;
    }
}

void Mixer::MixBlock(float* stereo, int frames) {
    std::fill_n(stereo, 2 * frames, 0.f);
    bool isImportant = std::ranges::any_of(m_voices, [&](const Voice& voice) {
        return m_rules[voice.Group].IsImportant && voice.Loud > 0.5f && !voice.IsDone;
    });
    float speed = float(frames) / SoundRate / (isImportant ? 0.03f : 0.4f);
    m_stepBack += (float(isImportant) - m_stepBack) * std::min(1.f, speed);
    for (GroupLevel& level : m_levels) {
        float maxChange = level.Step * float(frames);
        level.Now += std::clamp(level.Wanted - level.Now, -maxChange, maxChange);
    }
    for (Voice& voice : m_voices) {
        const bool isPaused = m_isPaused || voice.IsPaused; // faded out within this block, then paused
        if (voice.IsDone || (isPaused && (voice.IsNew || (voice.Left == 0 && voice.Right == 0)))) continue;
        const SoundGroup& rules = m_rules[voice.Group];
        float gain = m_levels[voice.Group].Now * (1 + (rules.StepsBackTo - 1) * m_stepBack);
        if (voice.Group + 1 != m_rules.size()) gain *= m_levels.back().Now;
        if (!voice.How.IsOwn) gain *= rules.Others;
        if (isPaused) gain = 0;
        if (!m_parts) {
            Add(voice, gain, stereo, frames);
            continue;
        }
        float alone[2 * Block] = {};
        Add(voice, gain, alone, frames);
        AddToParts(voice, alone, frames);
        for (int i = 0; i < 2 * frames; ++i) stereo[i] += alone[i];
    }
    m_recorded += size_t(2 * frames);
    if (m_input) m_input->AddTo(stereo, frames);
    Limit(stereo, frames);
    if (m_input) m_input->OnMixed(stereo, frames);
}

void Mixer::Record(SoundParts* parts) {
    std::lock_guard lock(m_lock);
    m_parts = parts;
    m_recorded = 0;
}

void Mixer::AddToParts(const Voice& voice, const float* stereo, int frames) {
    std::vector<float>& part = (*m_parts)[m_rules[voice.Group].Name + (voice.How.IsOwn ? ", own" : "")];
    part.resize(m_recorded + size_t(2 * frames));
    for (size_t i = 0; i < size_t(2 * frames); ++i) part[m_recorded + i] += stereo[i];
}

bool Mixer::CanPlay(Voice& voice, int frames) {
    if (voice.Clip->IsReady && (!voice.Clip->Music || voice.Music)) return true;
    voice.Waited += float(frames) / SoundRate;
    bool isTooLate = !voice.How.IsLoop && !voice.Clip->Music && voice.Waited > MaxWait;
    if (isTooLate || voice.FadeStep > 0) voice.IsDone = true;
    return false;
}

void Mixer::Skip(int frames) {
    std::lock_guard lock(m_lock);
    if (m_isPaused) return;
    for (GroupLevel& level : m_levels) level.Now = level.Wanted;
    for (Voice& voice : m_voices) {
        if (voice.IsDone || voice.IsPaused || !CanPlay(voice, frames)) continue;
        voice.Fade = std::clamp(voice.Fade - voice.FadeStep * float(frames), 0.f, 1.f);
        if (voice.Music) {
            voice.Music->Skip(frames);
            voice.IsDone = voice.Music->HasEnded();
        } else {
            const double length = double(voice.Clip->Samples.size() / size_t(voice.Clip->Channels));
            voice.At += double(voice.How.Pitch * voice.Variation) * frames;
            if (voice.At >= length && voice.How.IsLoop && length > 0) voice.At = std::fmod(voice.At, length);
            voice.IsDone = voice.At >= length;
        }
        if (voice.Fade <= 0 && voice.FadeStep > 0) voice.IsDone = true;
    }
}

void Mixer::Add(Voice& voice, float gain, float* stereo, int frames) {
    if (!CanPlay(voice, frames)) return;
    std::fill_n(m_one, 2 * frames, 0.f);
    if (voice.Music) {
        voice.Music->Mix(m_one, frames);
        if (voice.Music->HasEnded()) voice.IsDone = true;
    } else {
        AddClip(voice, m_one, frames);
    }
    float loud = gain * voice.How.Volume, pan = voice.How.Pan;
    bool isStereo = voice.Music || voice.Clip->Channels > 1;
    float left = loud * (isStereo ? std::min(1 - pan, 1.f) : std::cos((pan + 1) * Pi / 4));
    float right = loud * (isStereo ? std::min(1 + pan, 1.f) : std::sin((pan + 1) * Pi / 4));
    if (voice.IsNew) {
        voice.Left = left;
        voice.Right = right;
        voice.IsNew = false;
    }
    float leftStep = (left - voice.Left) / float(frames), rightStep = (right - voice.Right) / float(frames);
    for (int i = 0; i < frames; ++i) {
        voice.Left += leftStep;
        voice.Right += rightStep;
        stereo[2 * i] += m_one[2 * i] * voice.Left * voice.Fade;
        stereo[2 * i + 1] += m_one[2 * i + 1] * voice.Right * voice.Fade;
        voice.Fade = std::clamp(voice.Fade - voice.FadeStep, 0.f, 1.f);
    }
    voice.Left = left;
    voice.Right = right;
    if (voice.Fade <= 0 && voice.FadeStep > 0) voice.IsDone = true;
}

void Mixer::AddClip(Voice& voice, float* stereo, int frames) {
    const SoundClip& clip = *voice.Clip;
    const size_t channels = size_t(clip.Channels), length = clip.Samples.size() / channels;
    const double step = double(voice.How.Pitch * voice.Variation);
    // Distance attenuates high frequencies: a low-pass filter from 16 kHz nearby to 1.5 kHz far away.
    const float hz = std::max(1500.f, 16000 / (1 + voice.How.Distance / 12));
    const float open = voice.How.Distance > 0 ? 1 - std::exp(-2 * Pi * hz / SoundRate) : 1;
    for (int i = 0; i < frames; ++i) {
        if (voice.At >= double(length)) {
            if (!voice.How.IsLoop || length == 0) {
                voice.IsDone = true;
                return;
            }
            voice.At -= double(length);
        }
        size_t at = size_t(voice.At), next = at + 1 < length ? at + 1 : voice.How.IsLoop ? 0 : at;
        float part = float(voice.At - double(at));
        for (size_t side = 0; side < 2; ++side) {
            size_t channel = side % channels;
            float a = clip.Samples[at * channels + channel], b = clip.Samples[next * channels + channel];
            stereo[size_t(2 * i) + side] = (a + part * (b - a)) / 32768;
        }
        if (open < 1) { // distant sounds are mono
            voice.Low += open * (stereo[2 * i] - voice.Low);
            stereo[2 * i] = stereo[2 * i + 1] = voice.Low;
        }
        voice.At += step;
    }
}

void Mixer::Limit(float* stereo, int frames) { // look-ahead limiter: 2 ms attack, 150 ms release
    for (int i = 0; i < frames; ++i) {
        float peak = std::max(std::abs(stereo[2 * i]), std::abs(stereo[2 * i + 1]));
        float wanted = peak > 0.9f ? 0.9f / peak : 1;
        if (wanted <= m_wantedLimit || m_held == 0) {
            m_wantedLimit = wanted;
            m_held = m_ahead.size() / 2;
        } else
            --m_held;
        m_limit += (m_wantedLimit - m_limit) * (m_wantedLimit < m_limit ? 0.05f : 1 / (0.15f * SoundRate));
        for (int side = 0; side < 2; ++side) {
            float& ahead = m_ahead[2 * m_aheadAt + size_t(side)];
            float out = std::clamp(ahead * m_limit, -0.98f, 0.98f);
            ahead = stereo[2 * i + side];
            stereo[2 * i + side] = out;
        }
        m_aheadAt = (m_aheadAt + 1) % (m_ahead.size() / 2);
    }
}

} // namespace engine
