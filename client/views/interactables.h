#pragma once
#include "client/util/audio_source_info.h"
#include "engine/render/ground_mark.h"
#include "engine/render/particles.h"

// What can be used on the map: seen while it can be, with a clock on the ground until it can be again.
namespace sim {
class Frame;
}
namespace client {

using namespace engine;

// The parts that all of them have.
class InteractableView : public Component {
  public:
    int id = 0;
    Ref<Object> model;                                // shown while it can be used
    Ref<ParticleSystem> startParticle, blastParticle; // it can be used again; it was used
    Ref<AudioSourceInfo> startAudio, blastAudio;
    Ref<GroundMark> countDown; // runs down until it can be used again
    Ref<GroundMark> charge;    // runs up while somebody stands there to use it

    void OnLateFrame() override;

  protected:
    virtual void Update(sim::Frame& frame, bool isOnScreen) = 0;
    bool ShowModel(bool isShown);                            // true: it came or went
    void ShowClock(const Ref<GroundMark>& mark, float part); // 0 or less: none
    void Start();
    void Blast();
};

// Steps onto it, and something happens to him at once.
class BoosterView : public InteractableView {
  public:
    int interval = 300; // ticks
    void Update(sim::Frame& frame, bool isOnScreen) override;
};

// Works when somebody has stood beside it for its time; some only a few times.
class MachineView : public InteractableView {
  public:
    int time = 30, cd = 300; // ticks
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;
};

// Grows a thing, and after it was taken another one.
class PropSpawnerView : public InteractableView {
  public:
    int interval = 300; // ticks
    void Update(sim::Frame& frame, bool isOnScreen) override;
};

// Takes those who wait in it to another place.
class TeleportView : public InteractableView {
  public:
    int time = 300; // ticks
    bool isEternal = true;
    Ref<Object> canUseNode;
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;
    void StartAnEnd(); // of the animation when it works

  private:
    bool m_canUse = false;
};

// All that the running battle's map has.
void MakeInteractables(Object& parent);

} // namespace client
