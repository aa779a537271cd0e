#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

// The round map in the corner. It follows the watched player until the map's edge comes into sight.
namespace engine {
struct Image;
struct Group;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

class UIMiniMap : public SimViewCallbacks {
  public:
    // From the world to the map's content, in units from its middle.
    static glm::vec2 GetLocalPosition(float x, float z) { return glm::vec2(x, z) * MapScale; }
    static float GetLocalDistance(float distance) { return distance * MapScale; }
    // What lies outside the window, made smaller by the inset, comes to its rim.
    static glm::vec2 GetPos(glm::vec2 point, float inset);
    // The same for a mark, which is moved there. Inset below 0: half the mark's larger side.
    static glm::vec2 UpdateViewLocalPosition(Object& view, float w);
    static glm::vec2 UpdateViewLocalPosition(glm::vec2 sizeDelta, glm::vec2 localPos, float w);

    static inline auto& LimitLength = common::PerBattle<float>(183);  // the window's diameter
    static inline auto& CenterPoint = common::PerBattle<glm::vec3>(); // what lies below its middle
    static inline auto& MapLength = common::PerBattle<float>(183);
    static inline auto& MapPosition = common::PerBattle<glm::vec3>();
    static inline auto& MapScale = common::PerBattle<float>(1);     // units for each one of the world
    static inline auto& SelfPoint = common::PerBattle<glm::vec3>(); // where the followed player is on it
    static inline Ref<UIMiniMap> Instance;

    float mapScale = 1; // how much larger than the window the whole map is
    Ref<engine::Image> mapImage;
    Ref<Object> mapTrans, safeLine;
    std::vector<Ref<engine::Group>> canvasGroups;
    float canvasAlpha = 1; // while the followed player fights
    Ref<Object> mapTipNode;
    float mapTipShowTime = 10;

    void OnClickOpenBigMap();
    void OnAwake() override;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void Follow();
    void UpdateSafeLine(sim::Frame& frame);
    void UpdateFading();
    void UpdateTip(sim::Frame& frame);

    static inline auto& s_nowScale = common::PerBattle<float>(1);
    static inline auto& s_nowLength = common::PerBattle<float>(100);
    engine::MaterialPtr m_mapMaterial;
    bool m_needChangeMapImage = false, m_isTm = false;
    float m_mapTipShowTime = 0;
};

} // namespace client
