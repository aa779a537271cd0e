#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "engine/reflect/class_info.h"

// Below a weapon's model in a character's hand: lightning from there to the entity that a state graph reports as hit,
// and sparks where it ends.
namespace engine {
struct ParticleSystem;
}
namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;
class ParticleController;

class ElectricArcWeapon : public engine::Component {
  public:
    // Settings of the template. Each arc is stretched along its X axis.
    std::vector<Ref<Object>> m_ElectricArcs;
    Ref<Object> m_ElectricHit;
    Ref<AudioSourceInfo> m_ElectricHitAudio;
    bool m_UsePos = false; // always ends at m_TargetPos
    glm::vec3 m_TargetPos{0}, m_OffsetPos{0};
    bool m_NoTargetRandom = false;  // without a target, it ends at a random point ahead
    float m_ElectricArcTime = 0.5f; // s from the shot to the hit
    float m_PosCorrect = 0.5f;      // an arc's centre, as a fraction of the distance
    float m_ScaleCorrect = 0.5f;    // an arc's length per unit of distance

    void Fire(lockstep::EntityHandle target);
    bool IsShown() const { return m_startTime > 0; }

    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override { Show(false); }
    void OnDestroy() override;
    void OnLateFrame() override;
    static constexpr int LateOrder = 5; // after the hand's pose is updated

  private:
    struct Arc {
        Ref<Object> Place;
        glm::vec3 Scale;
        Ref<ParticleController> Particles;
        std::vector<Ref<engine::ParticleSystem>> Sparks; // stretched to the arc's length
    };
    lockstep::EntityHandle Holder() const;
    glm::vec3 TargetPos(lockstep::EntityHandle target) const; // zero: there is none
    void Hit();
    void Show(bool isShown);

    std::vector<Arc> m_arcs;
    lockstep::EntityHandle m_target;
    glm::vec3 m_jitter{0};
    float m_randomAngle = 0, m_randomLength = 5;
    double m_startTime = 0; // 0: no arc is shown
};

} // namespace client
