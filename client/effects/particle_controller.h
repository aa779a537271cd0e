#pragma once
#include <functional>

#include "engine/render/particles.h"

// The one way in which effects start particles and learn when they have gone.
//     object.Get<ParticleController>()->PlayOnce();
namespace client {

using namespace engine;

class ParticleController : public Component, public ParticleListener {
  public:
    Ref<engine::ParticleSystem> ps; // none: the first one found beside it

    engine::ParticleSystem* ParticleSystem();
    bool IsPlaying();
    void StartPlayingParticle(); // from the beginning
    void Stop();
    void PlayOnce(); // then the object is switched off
    void PlayWithAction(std::function<void()> callback);
    void AddEndCallback(std::function<void()> callback); // the last one given counts, once
    void DisableParticle();
    void OnParticlesStopped() override;

  private:
    Ref<engine::ParticleSystem> m_ParticleSystem;
    std::function<void()> m_callback;
};

} // namespace client
