#pragma once
#include <glm/vec4.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"
#include "engine/scene/object.h"

// The poison: its ring glides from tick to tick, and lightning strikes along it.
namespace sim {
class Frame;
}
namespace client {

class PoisonCircleView : public SimViewCallbacks {
  public:
    static constexpr const char* LightingPath = "Assets/Packages/Prefabs/Effects/PoisonLighting.prefab";
    static inline auto& Position = common::PerBattle<glm::vec4>(); // centre and radius; 0: no circle yet
    // The variable of the circle's graphs that makes it dark where the followed player can't see, from 1 on.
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
        float LiveTime = 0; // left
    };
    void Reset();
    void SwitchFov(sim::Frame& frame);
    void Glide();
    void Strike();

    glm::vec4 m_from{0}, m_to{0}; // centre and radius
    int m_tick = -1;              // of the battle; -1: nothing is shown
    float m_sinceTick = 0;        // part of a tick
    std::vector<LightingInfo> m_LightingInfos;
    float m_nextStrike = 0;
    bool m_hasFov = false;
};

} // namespace client
