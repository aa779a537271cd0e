#pragma once
#include <functional>

#include "engine/render/particles.h"

// Starts the particles of effects, and reports when they have ended.
//     object.Get<ParticleController>()->PlayOnce();
namespace client {

using engine::Ref;

class ParticleController : public engine::Component, public engine::ParticleListener {
  public:
    Ref<engine::ParticleSystem> ps; // none: the first one found below its parent

    engine::ParticleSystem* ParticleSystem();
    bool IsPlaying();
    void StartPlayingParticle(); // restarts them
    void Stop();
    void PlayOnce(); // deactivates the object at the end
    void PlayWithAction(std::function<void()> callback);
    void AddEndCallback(std::function<void()> callback); // replaces an earlier callback; called once
    void DisableParticle();
    void OnParticlesStopped() override;

  private:
    Ref<engine::ParticleSystem> m_ParticleSystem;
    std::function<void()> m_callback;
};

} // namespace client
