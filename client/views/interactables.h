#pragma once
#include "client/effects/audio_source_info.h"
#include "client/views/info_widgets.h"
#include "engine/animation/animation.h"
#include "engine/render/ground_mark.h"
#include "engine/render/particles.h"

// Interactables on the map: boosters, machines, prop spawners and teleports. Each is visible while it can be used, and
// shows its cooldown on the ground.
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

// Base of all interactables.
class InteractableView : public engine::Component {
  public:
    int id = 0;
    std::string modelKey;                      // of a model in BattleAssetConfig; empty: no additional model
    Ref<Object> model;                         // visible while it can be used
    Ref<engine::ParticleSystem> startParticle; // at the end of the cooldown
    Ref<engine::ParticleSystem> blastParticle; // when it is used
    Ref<AudioSourceInfo> startAudio, blastAudio;
    Ref<engine::GroundMark> countDown; // shows the cooldown

    void OnStart() override;
    void OnLateFrame() override;

  protected:
    virtual Object* BodyParent() { return model.Get(); }
    virtual void Update(sim::Frame& frame, bool isOnScreen) = 0;
    bool ShowModel(bool isShown);           // true: its visibility has changed
    void ShowClock(float part, int pieces); // part of the cooldown that is left, 0 or less hides it; number of segments
    void Start();
    void Blast();
    Ref<Object> m_body; // the model of modelKey
};

// Affects characters as soon as they step on it.
class BoosterView : public InteractableView {
  public:
    int interval = 300; // ticks of its cooldown
    void Update(sim::Frame& frame, bool isOnScreen) override;
};

// Triggered when a character has stood beside it for some time. Some machines work only a limited number of times.
class MachineView : public InteractableView {
  public:
    int time = 30, cd = 300;      // ticks until it is triggered; ticks of its cooldown
    int circleNum = 9;            // segments of the cooldown on the ground
    glm::vec3 offset{0, 1.6f, 0}; // of the progress ring above it
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;

  private:
    Object* BodyParent() override { return &Owner(); } // visible during the cooldown, too
    UIMachineInfo::Item m_uiInfo;
};

// Creates a prop, and a new one some time after it was taken.
class PropSpawnerView : public InteractableView {
  public:
    int interval = 300; // ticks of its cooldown
    void Update(sim::Frame& frame, bool isOnScreen) override;
};

// Teleports the characters that wait in it.
class TeleportView : public InteractableView {
  public:
    int time = 300; // ticks until it is triggered
    bool isEternal = true;
    glm::vec3 offset{0, 1.6f, 0};
    Ref<Object> canUseNode;
    Ref<engine::Animation> startAn; // played when it is triggered; calls StartAnEnd at its end
    void Update(sim::Frame& frame, bool isOnScreen) override;
    void OnEnable() override;
    void OnDisable() override;
    void StartAnEnd();

  private:
    bool m_isKnown = false; // whether canUseNode has been set by the frame
    UITeleportInfo::Item m_uiInfo;
};

// Creates all interactables of the running battle's map.
void MakeInteractables(Object& parent);

} // namespace client
