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
    struct Way { // centres and radii, between two ticks of the battle
        glm::vec4 From{0}, To{0};
        int Begin = 0, Ticks = 0; // 0: nothing is shown
    };
    void StartShrink(const sim::PoisonCircle& circle);
    void Reset();
    void SwitchFov(sim::Frame& frame);
    void RenderPoisonEffect();
    void Strike();

    int m_CurrIndex = -1;
    Way m_way;
    int m_tick = 0;        // of the battle
    float m_sinceTick = 0; // part of a tick
    std::vector<LightingInfo> m_LightingInfos;
    float m_nextStrike = 0;
    bool m_hasFov = false;
};

} // namespace client
