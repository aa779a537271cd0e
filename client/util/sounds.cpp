#include "client/util/sounds.h"

#include <SDL.h>

#include <cmath>
#include <glm/glm.hpp>

#include "engine/audio/bank.h"
#include "client/bridge/numbers.h"
#include "client/views/views.h"
#include "common/content.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "engine/audio/mixer.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
namespace Sounds {
static engine::sound::Bank s_bank;
static std::map<std::string_view, const engine::sound::Clip*> s_clips;
static engine::sound::Mixer s_mixer;
static SDL_AudioDeviceID s_device;
static glm::vec3 s_ear;
static uint64_t s_mixed; // frames so far

void Start() {
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    s_bank = engine::sound::Bank::Load(common::ContentFile("Sounds/Sounds"));
    for (auto& clip : s_bank.Clips) s_clips[clip.Name] = &clip;
    s_mixer.Groups = {{"Shots", {.Voices = 6, .Others = 0.5f}}, {"Blasts", {.Voices = 2, .Important = true}}, {"Steps", {4, 1, 0.5f}}, {"Hits", {4, 1}}, {"Music", {1, 1, 0.6f}}};
    for (auto& tune : s_bank.Tunes)
        if (tune->Name() == "Battle") s_mixer.SetMusic(tune.get());
    SDL_AudioSpec want{}, have;
    want.freq = engine::sound::Rate, want.format = AUDIO_F32, want.channels = 2, want.samples = 512;
    want.callback = [](void*, uint8_t* out, int bytes) { s_mixer.Mix(reinterpret_cast<float*>(out), bytes / 8), s_mixed += uint64_t(bytes / 8); };
    s_device = SDL_OpenAudioDevice(nullptr, 0, &want, &have, 0);
    if (!s_device) return common::SimLog::Warn("No sound: {0}", std::string(SDL_GetError()));
    SDL_PauseAudioDevice(s_device, 0);
}
void Stop() {
    if (s_device) SDL_CloseAudioDevice(s_device);
}
static void Play(const char* name, const engine::sound::Play& how) {
    auto it = s_clips.find(name);
    if (!s_device || it == s_clips.end()) return;
    SDL_LockAudioDevice(s_device);
    int voice = s_mixer.Start(*it->second, how);
    if (static FILE* log = std::getenv("HEARD") ? std::fopen(std::getenv("HEARD"), "w") : nullptr; log) std::fprintf(log, "%.3f %s own %d at %.0f m %s\n", double(s_mixed) / engine::sound::Rate, name, how.Own, double(how.Distance), voice ? "" : "dropped"), std::fflush(log);
    SDL_UnlockAudioDevice(s_device);
}
void Play(const char* name) { Play(name, {.Own = true, .Distance = 0, .Near = 5}); }
void Listen(glm::vec3 at) { s_ear = at; }
void PlayAt(const char* name, glm::vec3 at, bool own) {
    glm::vec3 d = at - s_ear;
    float distance = own ? 0 : glm::length(d);
    if (distance > 60) return;
    Play(name, {.Pan = own ? 0 : d.x / (distance + 4) * .8f, .Own = own, .Distance = distance, .Near = 5});
}
} // namespace Sounds

struct BattleSound : Component {
    void OnAwake() override {
        using lockstep::SimEventDispatcher::Subscribe;
        auto at = [](lockstep::EntityHandle e, const char* name) {
            if (EntityView* view = BattleScene::Instance->Find(e)) Sounds::PlayAt(name, view->Owner().Position, e == Battle::Followed());
        };
        Subscribe<sim::EventOnAttack>(this, [at](sim::EventOnAttack& e) {
            static const char* const guns[] = {"Pistol", "Shotgun", "Rifle", "SubmachineGun", "LongRifle"};
            auto* view = dynamic_cast<CharacterView*>(BattleScene::Instance->Find(e.Entity));
            if (view && view->Weapon / 1000 >= 12 && view->Weapon / 1000 <= 16) at(e.Entity, guns[view->Weapon / 1000 - 12]);
        });
        Subscribe<sim::EventReloadBullet>(this, [at](sim::EventReloadBullet& e) { at(e.Entity, "Reload"); });
        Subscribe<sim::EventSwitchWeapon>(this, [at](sim::EventSwitchWeapon& e) { at(e.Entity, "Switch"); });
        Subscribe<sim::EventSelectProp>(this, [at](sim::EventSelectProp& e) { at(e.Entity, "PickUp"); });
        Subscribe<sim::EventOnBoxOpen>(this, [](sim::EventOnBoxOpen& e) {
            for (auto&& [id, box] : Battle::Frame().Resolve(Battle::Frame().Global()->PropBoxDict))
                if (id == e.InstId) Sounds::PlayAt("Chest", {ToFloat(box.Vector2.X), 0, ToFloat(box.Vector2.Y)}, false);
        });
    }
    void OnDestroy() override { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
};
COMPONENT(BattleSound, Component)
} // namespace client
