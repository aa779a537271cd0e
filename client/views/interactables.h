#pragma once
#include "client/effects/audio_source_info.h"
#include "client/views/info_widgets.h"
#include "engine/animation/animation.h"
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
    std::string modelKey;                             // what it looks like, in the battle's table; empty: as it is
    Ref<Object> model;                                // shown while it can be used
    Ref<ParticleSystem> startParticle, blastParticle; // it can be used again; it was used
    Ref<AudioSourceInfo> startAudio, blastAudio;
    Ref<GroundMark> countDown; // runs down until it can be used again

    void OnStart() override;
    void OnLateFrame() override;

  protected:
    virtual Object* BodyParent() { return model.Get(); }
    virtual void Update(sim::Frame& frame, bool isOnScreen) = 0;
    bool ShowModel(bool isShown);           // true: it came or went
    void ShowClock(float part, int pieces); // 0 or less: none
    void Start();
    void Blast();
    Ref<Object> m_body; // of the table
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
    int time = 30, cd = 300;      // ticks
    int circleNum = 9;            // pieces of its clock
    glm::vec3 offset{0, 1.6f, 0}; // of the sign over it
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;

  private:
    Object* BodyParent() override { return &Owner(); } // it stands there while it cools down
    UIMachineInfo::Item m_uiInfo;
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
    glm::vec3 offset{0, 1.6f, 0};
    Ref<Object> canUseNode;
    Ref<Animation> startAn; // when it works; its end tells "StartAnEnd"
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;
    void StartAnEnd();

  private:
    bool m_isKnown = false; // whether it can be used
    UITeleportInfo::Item m_uiInfo;
};

// All that the running battle's map has.
void MakeInteractables(Object& parent);

} // namespace client
