#pragma once
#include <array>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"
#include "engine/scene/component_task.h"
#include "lockstep/frame/handles.h"

// Component of a character's or NPC's model that shows damage: a hit pushes the body back for a moment, damage and
// healing make it blink, and damage to armour lights up a shield on the side of the hit.
namespace sim {
class EventBulletEvent;
class EventAvatarPropertyChange;
struct EffectInst;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;
class EffectController;

class PlayerHurtEffect : public SimViewCallbacks {
  public:
    // Settings of the template. All times are in seconds.
    Ref<Object> m_Body;                           // the part that is pushed back
    float m_OffsetVal = 0.5, m_Elasticity = 0.1f; // distance; s until it has returned
    engine::Color m_BlinkColor{255, 255, 255}, m_ArmorColor{255, 255, 255};
    float m_BlinkIntensity = 1, m_BlinkTime = 0.1f, m_ArmorIntensity = 1, m_ArmorTime = 0.1f;
    // Below 1: no shield. The effect's object has a plate as a child for each of the last hits.
    int m_ShieldEffectId = 0;
    float m_ShieldTime = 1, m_ShieldFadeTime = 0.5f, m_ShieldSmoothTime = 0.2f, m_ShieldEffectHeight = 0.25f;
    Ref<AudioSourceInfo> ShieldAudio;

    void Init(lockstep::EntityHandle entity); // the entity that the model shows

    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    static constexpr size_t Slots = 4;
    struct Hit {
        glm::vec3 Direction{0};
        float Intensity = 0, Speed = 0, Height = 0;
    };
    void OnEntityHurt(sim::EventBulletEvent& event);
    void OnAvatarPropertyChange(const sim::EventAvatarPropertyChange& event);
    void PlaceBody();
    sim::EffectInst ShieldInst() const;
    engine::ComponentTask<> ShowShield();
    void UpdateShieldEffect();
    void RemoveShield();

    lockstep::EntityHandle m_entity;
    Ref<EffectController> m_effects;
    // The body's local rest position; its offset from there and the velocity, in world space.
    glm::vec3 m_originPos{0}, m_offset{0}, m_velocity{0};
    glm::vec3 m_bulletDir{0};
    std::array<Hit, Slots> m_hits;
    size_t m_next = 0;
    Ref<Object> m_shield;
    double m_shieldEndTime = 0;
    bool m_loading = false;
};

} // namespace client
