#pragma once
#include <array>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"
#include "engine/scene/component_task.h"
#include "lockstep/frame/handles.h"

// On the model of a character: a hit throws the body back, whence it springs to its place again; harm and healing make
// it flash, and armour that holds something off shows as a shield that lights up on the side of the hit.
namespace sim {
class EventBulletEvent;
class EventAvatarPropertyChange;
struct EffectInst;
} // namespace sim
namespace client {

class AudioSourceInfo;
class EffectController;

class PlayerHurtEffect : public SimViewCallbacks {
  public:
    // Of the template.
    Ref<Object> m_Body;                           // what is thrown back
    float m_OffsetVal = 0.5, m_Elasticity = 0.1f; // how far, and the seconds of its way back
    Color m_BlinkColor{255, 255, 255}, m_ArmorColor{255, 255, 255};
    float m_BlinkIntensity = 1, m_BlinkTime = 0.1f, m_ArmorIntensity = 1, m_ArmorTime = 0.1f;
    int m_ShieldEffectId = 0; // below 1: none. Its object's children are plates, one for each of the last hits
    float m_ShieldTime = 1, m_ShieldFadeTime = 0.5f, m_ShieldSmoothTime = 0.2f, m_ShieldEffectHeight = 0.25f;
    Ref<AudioSourceInfo> ShieldAudio;

    void Init(lockstep::EntityHandle entity); // whom it shows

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
    ComponentTask<> ShowShield();
    void UpdateShieldEffect();
    void RemoveShield();

    lockstep::EntityHandle m_entity;
    Ref<EffectController> m_effects;
    glm::vec3 m_originPos{0}, m_offset{0}, m_velocity{0}; // the body's place, and how far it is from there in the world
    glm::vec3 m_bulletDir{0};
    std::array<Hit, Slots> m_hits;
    size_t m_next = 0;
    Ref<Object> m_shield;
    double m_shieldEndTime = 0;
    bool m_loading = false;
};

} // namespace client
