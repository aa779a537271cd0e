#include "engine/audio/speech.h"

#include <SDL.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/audio/mixer.h"
#include "engine/audio/speech_decoder.h"
#include "engine/audio/speech_encoder.h"
#include "engine/audio/voices.h"
#include "engine/scene/animate.h"

namespace engine {
namespace {

struct Speaker {
    SpeechDecoder Decoder;
    bool IsMuted = false;
    float SinceHeard = 1; // seconds since the last packet
};

// Kept between channels, as it has learned the loudspeaker's echo.
SpeechEncoder& KeptEncoder() {
    static SpeechEncoder encoder;
    return encoder;
}

// The player's voice channel.
class Conversation final : public MixerInput {
  public:
    explicit Conversation(Speech::Sender send) : m_send(std::move(send)) { Voices::GetMixer().SetInput(this); }
    ~Conversation() override {
        Voices::GetMixer().SetInput(nullptr);
        CloseMicrophone();
    }
    void Step(float seconds, bool isOpen);
    void CloseMicrophone(); // returns when it is closed
    bool IsRecording() const { return m_isRecording && m_microphone != 0; }
    void AddTo(float* stereo, int frames) override;
    void OnMixed(const float* stereo, int frames) override;

    SpeechEncoder& Encoder = KeptEncoder();
    std::mutex Lock; // of the members below
    std::map<int, Speaker> Speakers;
    float Volume = 1;

  private:
    void SwitchMicrophone(bool isOpen);
    void OnRecorded(const int16_t* block);

    const Speech::Sender m_send;
    size_t m_recorded = 0;                   // blocks
    std::atomic<int> m_sinceStep = 0;        // blocks
    std::future<void> m_switching;           // by another thread, since it may take a tenth of a second
    std::atomic<bool> m_isRecording = false; // false: what the microphone still records is dropped
    std::atomic<SDL_AudioDeviceID> m_microphone = 0;
    bool m_isMissing = false; // the microphone couldn't be opened
    float m_untilRetry = 0;   // seconds
    bool m_isHeard = false;   // another player speaks
    float m_others = 1;       // volume of all other sounds
};

void Conversation::SwitchMicrophone(bool isOpen) {
    std::lock_guard lock(Voices::DeviceLock());
    if (m_microphone) SDL_CloseAudioDevice(m_microphone);
    m_microphone = 0;
    if (!isOpen) return;
    SDL_AudioSpec want{}, have;
    want.freq = SpeechEncoder::Rate;
    want.format = AUDIO_S16SYS;
    want.channels = 1;
    want.samples = SpeechEncoder::Block;
    want.userdata = this;
    want.callback = [](void* self, uint8_t* recorded, int) {
        static_cast<Conversation*>(self)->OnRecorded(reinterpret_cast<const int16_t*>(recorded));
    };
    Encoder.Restart();
    m_microphone = SDL_OpenAudioDevice(nullptr, 1, &want, &have, 0);
    if (m_microphone) return SDL_PauseAudioDevice(m_microphone, 0);
    if (!std::exchange(m_isMissing, true)) common::SimLog::Warn("No microphone: {0}", std::string(SDL_GetError()));
}

void Conversation::OnRecorded(const int16_t* block) {
    constexpr int Timeout = 10 * SpeechEncoder::Rate / SpeechEncoder::Block; // 10 s, longer than a map loads
    if (!m_isRecording || ++m_sinceStep > Timeout) return;                   // a game that hangs can't be muted
    Encoder.Encode(block);
    if (++m_recorded % Speech::MaxTogether != 0) return;
    if (auto packets = Encoder.TakePackets(); !packets.empty()) m_send(std::move(packets));
}

void Conversation::CloseMicrophone() {
    m_isRecording = false;
    m_untilRetry = 0;
    if (m_switching.valid()) m_switching.get();
    SwitchMicrophone(false);
}

void Conversation::Step(float seconds, bool isOpen) {
    {
        std::lock_guard lock(Lock);
        for (auto& [id, speaker] : Speakers) speaker.SinceHeard += std::min(seconds, 0.05f);
        isOpen &= !Speakers.empty();
    }
    m_isRecording = isOpen;
    m_sinceStep = 0;
    m_untilRetry = isOpen ? m_untilRetry - seconds : 0;
    if (!isOpen) Encoder.IsSpeaking = false;
    if (m_switching.valid() && m_switching.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const bool isOpenNow = m_microphone && SDL_GetAudioDeviceStatus(m_microphone) != SDL_AUDIO_STOPPED;
    if (isOpen == isOpenNow || m_untilRetry > 0) return;
    m_untilRetry = 3;
    m_switching = std::async(std::launch::async, [this, isOpen] { SwitchMicrophone(isOpen); });
}

void Conversation::AddTo(float* stereo, int frames) {
    std::lock_guard lock(Lock);
    const float others = m_isHeard ? 0.6f : 1;
    for (int i = 0; i < 2 * frames; ++i) {
        m_others += (others - m_others) / (0.1f * 2 * SoundRate); // within 0.1 s
        stereo[i] *= m_others;
    }
    m_isHeard = false;
    for (auto& [id, speaker] : Speakers) {
        const float volume = speaker.IsMuted ? 0 : Volume;
        m_isHeard |= speaker.Decoder.Mix(stereo, frames, volume) && volume > 0;
    }
}

void Conversation::OnMixed(const float* stereo, int frames) {
    if (m_isRecording) Encoder.AddPlayed(stereo, frames);
}

std::mutex s_lock;                                                       // of s_conversation, for other threads
auto& s_conversation = common::PerGame<std::unique_ptr<Conversation>>(); // null: in no channel
auto& s_microphone = common::PerGame<Speech::Device>(Speech::Device{.IsMuted = true});
auto& s_loudspeaker = common::PerGame<Speech::Device>();
auto& s_isInBackground = common::PerGame<bool>();

float VolumeOf(Speech::Device device) {
    return device.IsMuted ? 0 : float(std::clamp(device.Volume, -50, 10) + 50) / 60; // as that of other sounds
}

void StepSpeech(float, float unscaledSeconds) {
    if (s_conversation) s_conversation->Step(unscaledSeconds, VolumeOf(s_microphone) > 0 && !s_isInBackground);
}
[[maybe_unused]] const bool IsSpeechStepped = AddAnimateStep(StepSpeech);

void ApplyVolumes() {
    if (!s_conversation) return;
    constexpr float Loud = 4; // speech is understood during a fight
    s_conversation->Encoder.Volume = VolumeOf(s_microphone);
    std::lock_guard lock(s_conversation->Lock);
    s_conversation->Volume = Loud * VolumeOf(s_loudspeaker);
}

} // namespace

void Speech::Start(Sender send) {
    if (s_conversation) return;
    auto begun = std::make_unique<Conversation>(std::move(send));
    {
        std::lock_guard lock(s_lock);
        s_conversation = std::move(begun);
    }
    ApplyVolumes();
}
void Speech::Stop() {
    std::unique_ptr<Conversation> ended; // after the lock, as closing the microphone takes time
    std::lock_guard lock(s_lock);
    ended = std::move(s_conversation);
}

void Speech::Add(int speaker) {
    if (!s_conversation) return;
    std::lock_guard lock(s_conversation->Lock);
    s_conversation->Speakers.try_emplace(speaker);
}
void Speech::Receive(int speaker, uint32_t number, std::span<const uint8_t> opus) {
    std::lock_guard conversationLock(s_lock);
    if (!s_conversation) return;
    std::lock_guard lock(s_conversation->Lock);
    const auto from = s_conversation->Speakers.find(speaker);
    if (from == s_conversation->Speakers.end()) return;
    from->second.Decoder.Add(number, opus);
    from->second.SinceHeard = 0;
}
void Speech::Remove(int speaker) {
    if (!s_conversation) return;
    std::lock_guard lock(s_conversation->Lock);
    s_conversation->Speakers.erase(speaker);
}
void Speech::Mute(int speaker, bool isMuted) {
    if (!s_conversation) return;
    std::lock_guard lock(s_conversation->Lock);
    if (const auto found = s_conversation->Speakers.find(speaker); found != s_conversation->Speakers.end())
        found->second.IsMuted = isMuted;
}
bool Speech::IsSpeaking(int speaker) {
    if (!s_conversation) return false;
    std::lock_guard lock(s_conversation->Lock);
    const auto found = s_conversation->Speakers.find(speaker);
    return found != s_conversation->Speakers.end() && found->second.SinceHeard < 0.3f;
}
bool Speech::IsRecording() { return s_conversation && s_conversation->IsRecording(); }
bool Speech::IsSpeaking() { return s_conversation && s_conversation->Encoder.IsSpeaking; }

Speech::Device Speech::Microphone() { return s_microphone; }
void Speech::SetMicrophone(Device device) {
    s_microphone = device;
    ApplyVolumes();
}
Speech::Device Speech::Loudspeaker() { return s_loudspeaker; }
void Speech::SetLoudspeaker(Device device) {
    s_loudspeaker = device;
    ApplyVolumes();
}

void Speech::Pause(bool isPaused) {
    s_isInBackground = isPaused;
    if (isPaused && s_conversation) s_conversation->CloseMicrophone();
}

} // namespace engine
