#include "client/effects/particle_controller.h"

#include <utility>

#include "engine/reflect/register.h"

namespace client {

using namespace engine;

COMPONENT(ParticleController, Component, ps)

ParticleSystem* ParticleController::ParticleSystem() {
    if (!m_ParticleSystem) {
        const Object* around = Owner().Parent() ? Owner().Parent() : &Owner();
        m_ParticleSystem = ps ? ps.Get() : around->GetBelow<engine::ParticleSystem>(Which::All);
    }
    return m_ParticleSystem.Get();
}

bool ParticleController::IsPlaying() {
    const engine::ParticleSystem* system = ParticleSystem();
    return system && system->IsPlaying();
}

void ParticleController::StartPlayingParticle() {
    if (!Owner().IsActive()) Owner().SetActive(true);
    engine::ParticleSystem* system = ParticleSystem();
    if (!system) return;
    if (system->IsPlaying()) system->Stop();
    system->Play();
}

void ParticleController::Stop() {
    if (IsPlaying()) m_ParticleSystem->Stop();
}

void ParticleController::PlayOnce() {
    AddEndCallback([this] { DisableParticle(); });
    StartPlayingParticle();
}

void ParticleController::PlayWithAction(std::function<void()> callback) {
    AddEndCallback(std::move(callback));
    StartPlayingParticle();
}

void ParticleController::AddEndCallback(std::function<void()> callback) {
    engine::ParticleSystem* system = ParticleSystem();
    if (!system) return;
    system->stopAction = StopAction::Callback;
    system->loop = false;
    m_callback = std::move(callback);
}

void ParticleController::DisableParticle() {
    if (Owner().IsActive()) Owner().SetActive(false);
}

void ParticleController::OnParticlesStopped() {
    if (!Owner().IsActive()) return;
    if (auto callback = std::exchange(m_callback, nullptr)) callback();
}

} // namespace client
