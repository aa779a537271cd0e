#pragma once
#include <glm/vec4.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"
#include "engine/scene/object.h"

// Shows the poison circle: interpolates its ring between ticks, and lets lightning strike along it.
namespace sim {
class Frame;
}
namespace client {

class PoisonCircleView : public SimViewCallbacks {
  public:
    static constexpr const char* LightingPath = "Assets/Packages/Prefabs/Effects/PoisonLighting.prefab";
    static inline auto& Position = common::PerBattle<glm::vec4>(); // centre and radius; 0: no circle yet
    // The variable in the circle's state graphs that switches on the fog of war, from 1.
    static constexpr const char* FovControlKey = "FovEnable";

    void OnUpdateView(sim::Frame& frame) override;
    void OnGameDestroyed(SimGame& game) override;
    void OnEnable() override;
    void OnDisable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    struct LightingInfo {
        engine::Ref<engine::Object> Linght;
        float LiveTime = 0; // s left; at 0 it is hidden
    };
    void Reset();
    void SwitchFov(sim::Frame& frame);
    void Glide();
    void Strike();

    glm::vec4 m_from{0}, m_to{0}; // centre and radius
    int m_tick = -1;              // the battle's tick that is shown; -1: none
    float m_sinceTick = 0;        // fraction of a tick
    std::vector<LightingInfo> m_LightingInfos;
    float m_nextStrike = 0;
    bool m_hasFov = false;
};

} // namespace client
