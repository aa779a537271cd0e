#include "engine/audio/audio.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <map>
#include <utility>

#include "common/content.h"
#include "common/errors.h"
#include "common/file.h"
#include "common/log.h"
#include "engine/app/device.h"
#include "engine/audio/sound_file.h"
#include "engine/audio/sound_library.h"
#include "engine/audio/speech.h"
#include "engine/audio/voices.h"
#include "engine/scene/animate.h"

namespace engine {
namespace {

struct State {
    SoundLibrary Library;
    engine::Mixer Mixer;
    SDL_AudioDeviceID Device = 0;
    bool HasCard = false;
    float SinceOpened = 0; // seconds since the last attempt to open a sound card
    glm::vec3 Listener{0}, Right{1, 0, 0};
    std::vector<AudioSource*> Sources;
    bool IsListening = false;
    std::vector<Audio::PlayedSound> Played;
    std::vector<float>* Record = nullptr;

    State() {
        try {
            Library.Load(common::ContentFile("Sounds/Sounds"));
        } catch (const std::exception& error) {
            common::SimLog::Error("No sounds: {0}", error.what());
        }
        Mixer.SetGroups(Library.Groups());
    }
    ~State() { Close(); }
    void Close() { // before the sounds that it plays are destroyed
        if (Device) SDL_CloseAudioDevice(Device);
        Device = 0;
    }
};
State& It() {
    static State state;
    return state;
}

void FillCard(void*, uint8_t* out, int bytes) {
    It().Mixer.Mix(reinterpret_cast<float*>(out), bytes / int(2 * sizeof(float)));
}

void OpenCard() {
    std::lock_guard lock(Voices::DeviceLock());
    State& state = It();
    state.Close();
    SDL_AudioSpec want{}, have;
    want.freq = SoundRate;
    want.format = AUDIO_F32SYS;
    want.channels = 2;
    want.samples = 512;
    want.callback = FillCard;
    state.Device = SDL_OpenAudioDevice(nullptr, 0, &want, &have, 0);
    if (state.Device) SDL_PauseAudioDevice(state.Device, 0);
}

// Reopens the sound card after the system's sound service was restarted.
void ReopenCard(float seconds) {
    State& state = It();
    if (!state.HasCard || (state.Device && SDL_GetAudioDeviceStatus(state.Device) != SDL_AUDIO_STOPPED)) return;
    if ((state.SinceOpened += seconds) < 2) return;
    state.SinceOpened = 0;
    OpenCard();
}

} // namespace

void Audio::Start(bool isSilent) {
    State& state = It();
    if (isSilent || state.Device) return;
    // Rendering takes seconds of CPU time, so the samples are cached on the device or come with the installed game.
    state.Library.SetCacheFiles(
        {Device::DataFolder() + "/sounds.bin", common::ContentFolder() + "/" + RenderedSoundsFile});
    state.Library.StartWorkers(); // also without a sound card, so that no caller has to wait for a sound to be rendered
    if (SDL_InitSubSystem(SDL_INIT_AUDIO)) return common::SimLog::Warn("No sound: {0}", std::string(SDL_GetError()));
    OpenCard();
    state.HasCard = state.Device != 0;
    if (!state.HasCard) common::SimLog::Warn("No sound: {0}", std::string(SDL_GetError()));
}

void Audio::Stop() {
    Speech::Stop();
    It().HasCard = false;
    It().Close();
}
void Audio::WaitUntilRendered() { It().Library.RenderAll(); }

void Audio::Step(float seconds) {
    State& state = It();
    ReopenCard(seconds);
    state.Mixer.Sweep();
    for (size_t i = 0; i < state.Sources.size(); ++i) state.Sources[i]->Update(seconds);
    if (state.Device) return;
    const int frames = int(std::min(seconds, 0.5f) * SoundRate);
    if (!state.Record) return state.Mixer.Skip(frames);
    state.Record->resize(state.Record->size() + size_t(2 * frames));
    state.Mixer.Mix(state.Record->data() + state.Record->size() - size_t(2 * frames), frames);
}
void Audio::Record(std::vector<float>* stereo, SoundParts* groups) {
    It().Record = stereo;
    It().Mixer.Record(groups);
}
std::vector<SoundRef> Audio::All() { return It().Library.All(); }
static bool s_isInUse = false;
bool Voices::IsInUse() { return s_isInUse; }

static void StepAudio(float, float unscaledSeconds) {
    if (Voices::IsInUse()) Audio::Step(unscaledSeconds);
}
[[maybe_unused]] static const bool IsStepped = AddAnimateStep(StepAudio);

// --- Positions and voices

Mixer& Voices::GetMixer() { return It().Mixer; }
std::mutex& Voices::DeviceLock() {
    static std::mutex lock;
    return lock;
}
void Voices::Add(AudioSource& source) { It().Sources.push_back(&source); }
void Voices::Remove(AudioSource& source) { std::erase(It().Sources, &source); }

static float Loudness(float distance, const Voices::Falloff& falloff) {
    float near = std::max(falloff.MinDistance, 0.01f), far = std::max(falloff.MaxDistance, near + 0.01f);
    if (falloff.Kind == Rolloff::Custom && falloff.Custom) return falloff.Custom->At(std::min(distance / far, 1.f));
    distance = std::clamp(distance, near, far);
    return falloff.Kind == Rolloff::Linear ? 1 - (distance - near) / (far - near) : near / distance;
}

VoiceSettings Voices::Spatialize(VoiceSettings how, glm::vec3 place, const Falloff& falloff) {
    glm::vec3 offset = place - It().Listener;
    float distance = glm::length(offset);
    how.Volume *= Loudness(distance, falloff);
    how.Distance = std::max(distance - falloff.MinDistance, 0.f);
    how.Pan = glm::dot(offset, It().Right) / (distance + 4) * 0.8f; // nearby sounds stay close to the centre
    return how;
}

int Voices::Start(const SoundRef& sound, std::string_view group, const VoiceSettings& how, float fromSeconds,
                  float fadeSeconds) {
    if (!sound) return 0;
    State& state = It();
    constexpr float Far = 16; // metres; beyond the visible area
    const SoundRef& clip = state.Library.VariantOf(sound, how.IsOwn, how.Distance > Far);
    s_isInUse = true;
    state.Library.Prioritize(*clip);
    int voice = state.Mixer.Start(clip, group, how, fromSeconds, fadeSeconds);
    if (!state.IsListening) return voice;
    std::string_view named = group.empty() ? std::string_view(clip->Group) : group;
    auto rules = std::ranges::find(state.Mixer.Groups(), named, &SoundGroup::Name);
    float others = how.IsOwn || rules == state.Mixer.Groups().end() ? 1 : rules->Others;
    float loud = how.Volume * others * Audio::Volume(named) * (named.empty() ? 1 : Audio::Volume(""));
    state.Played.push_back({clip->Name, std::string(named), loud, how.Pan, how.Distance, voice == 0});
    return voice;
}

std::vector<Audio::PlayedSound> Audio::TakePlayedSounds() {
    It().IsListening = true;
    return std::exchange(It().Played, {});
}
int Audio::VoiceCount() { return It().Mixer.VoiceCount(); }

// --- Playing

// A recorded sound file from the content, loaded on first use.
static SoundRef ReadRecording(std::string_view key) {
    if (!key.ends_with(".wav") && !key.ends_with(".ogg") && !key.ends_with(".mp3")) return nullptr;
    auto bytes = common::TryReadFile(common::ContentFile(key));
    return bytes ? ReadSoundFile(std::string(key), std::move(*bytes)) : nullptr;
}

SoundRef FindSound(std::string_view name) {
    if (name.empty()) return nullptr;
    std::string_view last = name.substr(name.find_last_of("/|") + 1);
    if (SoundRef clip = It().Library.Find(last.substr(0, last.find('.')))) return clip;
    static std::map<std::string, SoundRef, std::less<>> others; // null: missing, which was logged
    auto [it, isNew] = others.try_emplace(std::string(name));
    if (!isNew) return it->second;
    try {
        it->second = ReadRecording(name);
        if (!it->second) common::SimLog::Warn("No sound {0}", name);
    } catch (const common::DataError& error) {
        common::SimLog::Error("A sound can't be loaded: {0}", error.what());
    }
    return it->second;
}

SoundRef MakeSound(std::string name, std::string group, int channels, std::vector<int16_t> samples) {
    auto clip = std::make_shared<SoundClip>();
    clip->Name = std::move(name);
    clip->Group = std::move(group);
    clip->Channels = channels;
    clip->Samples = std::move(samples);
    clip->IsReady = true;
    return clip;
}

float SoundClip::Seconds() const {
    if (!IsReady) return 0;
    return float(Music ? Music->Length() : int(Samples.size()) / Channels) / SoundRate;
}

static VoiceSettings SettingsOf(const PlaySettings& how) {
    return {.Volume = how.Volume, .Pitch = how.Pitch, .IsOwn = how.IsOwn};
}
void Audio::Play(const SoundRef& clip, const PlaySettings& how) { Voices::Start(clip, "", SettingsOf(how)); }
void Audio::PlayAt(const SoundRef& clip, glm::vec3 place, const PlaySettings& how) {
    Voices::Falloff falloff{.MinDistance = how.MinDistance, .MaxDistance = how.MaxDistance};
    Voices::Start(clip, "", Voices::Spatialize(SettingsOf(how), place, falloff));
}
void Audio::Play(std::string_view clip, const PlaySettings& how) { Play(FindSound(clip), how); }
void Audio::PlayAt(std::string_view clip, glm::vec3 place, const PlaySettings& how) {
    PlayAt(FindSound(clip), place, how);
}

static std::vector<const char*>& Named() {
    static std::vector<const char*> names;
    return names;
}
NamedSound::NamedSound(const char* name) : m_name(name) { Named().push_back(name); }
const std::vector<const char*>& NamedSound::All() { return Named(); }
const SoundRef& NamedSound::Clip() const {
    if (!m_clip) m_clip = FindSound(m_name);
    return m_clip;
}
void NamedSound::Play(const PlaySettings& how) const { Audio::Play(Clip(), how); }
void NamedSound::PlayAt(glm::vec3 place, const PlaySettings& how) const { Audio::PlayAt(Clip(), place, how); }

void Audio::SetVolume(std::string_view group, float volume, float fadeSeconds) {
    It().Mixer.SetVolume(group, std::clamp(volume, 0.f, 1.f), fadeSeconds);
}
float Audio::Volume(std::string_view group) { return It().Mixer.Volume(group); }

std::vector<std::string> Audio::Groups() {
    std::vector<std::string> names;
    for (const SoundGroup& group : It().Mixer.Groups())
        if (!group.Name.empty()) names.push_back(group.Name);
    return names;
}
void Audio::Pause(bool isPaused) {
    It().Mixer.PauseAll(isPaused);
    Speech::Pause(isPaused);
}

void Audio::SetListener(glm::vec3 place, glm::vec3 right) {
    It().Listener = place;
    It().Right = right;
}

} // namespace engine
