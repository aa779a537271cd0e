#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "sim/model/shake.h"

namespace client {

using engine::Object, engine::Ref;

// Shakes the battle's camera parallel to the screen: CameraFollow adds the offset after each of its moves.
//     CameraShake::MainCameraShake(weapon.Shake);
class CameraShake : public engine::Component {
  public:
    static inline Ref<CameraShake> Instance;

    void Init(Object& camera);
    static void MainCameraShake(const sim::ShakeInfo& info = {}); // without a ShakeTime: the component's settings
    void Shake(const sim::ShakeInfo& info);                       // replaces a running shake
    glm::vec3 ShakeOffset() const { return m_offset; }

    sim::ShakeType type = sim::ShakeType::Random;
    float time = 0.5f, amount = 1; // seconds; distance in units

    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    void SetShakeType(sim::ShakeType to);
    void Step();

    Ref<Object> m_camera;
    glm::vec3 m_offset{0};
    glm::vec2 m_last{0}, m_correct{1}; // offset parallel to the screen; 1 for each axis that shakes, else 0
    float m_total = 0, m_elapsed = 0, m_strength = 0;
};

} // namespace client
