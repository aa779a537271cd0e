#pragma once
#include <glm/vec4.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"
#include "engine/scene/object.h"

// The poison: its ring moves evenly while the simulation goes by stages, and lightning strikes along it.
namespace sim {
struct PoisonCircle;
class Frame;
} // namespace sim
namespace client {

class PoisonCircleView : public SimViewCallbacks {
  public:
    static constexpr const char* LightingPath = "Assets/Packages/Prefabs/Effects/PoisonLighting.prefab";
    static inline auto& Position = common::PerBattle<glm::vec4>(); // centre and radius; 0: no circle yet
    // The variable of the circle's graphs that makes it dark where the followed player can't see, from 1 on.
    static constexpr const char* FovControlKey = "FovEnable";

    void OnUpdateView(SimGame& game) override;
    void OnGameDestroyed(SimGame& game) override;
    void OnEnable() override;
    void OnDisable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    struct LightingInfo {
        engine::Ref<engine::Object> Linght;
        float LiveTime = 0; // left
    };
    void StartShrink(const sim::Frame& frame, const sim::PoisonCircle& circle);
    void Reset();
    void SwitchFov(sim::Frame& frame);
    void ShowStill(glm::vec3 centre, float radius);
    void RenderPoisonEffect();
    void Strike();

    int m_CurrIndex = -1;
    float m_MinRadius = 1000, m_MaxRadius = 1000;
    glm::vec3 m_DestPos{0}, m_LastPos{0};
    double m_StartShrinkTime = 0;
    float m_TotalShrinkTime = 0; // seconds; 0: nothing is shown
    std::vector<LightingInfo> m_LightingInfos;
    float m_nextStrike = 0;
    bool m_hasFov = false;
};

} // namespace client
