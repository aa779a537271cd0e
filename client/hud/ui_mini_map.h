#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

// The round minimap. It is centred on the followed player, but doesn't move beyond the map's edges.
namespace engine {
struct Image;
struct Group;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class UIMiniMap : public SimViewCallbacks {
  public:
    // Converts world coordinates to map coordinates, relative to the map's centre.
    static glm::vec2 GetLocalPosition(float x, float z) { return glm::vec2(x, z) * MapScale; }
    static float GetLocalDistance(float distance) { return distance * MapScale; }
    // Moves a point outside the round window to its rim. inset: reduces the window's radius.
    static glm::vec2 GetPos(glm::vec2 point, float inset);
    // Moves an icon outside the round window to its rim. w: the inset; below 0: half the icon's larger side.
    static glm::vec2 UpdateViewLocalPosition(Object& view, float w);
    static glm::vec2 UpdateViewLocalPosition(glm::vec2 sizeDelta, glm::vec2 localPos, float w);

    static inline auto& LimitLength = common::PerBattle<float>(183);  // diameter of the window
    static inline auto& CenterPoint = common::PerBattle<glm::vec3>(); // map position at the window's centre
    static inline auto& MapLength = common::PerBattle<float>(183);
    static inline auto& MapPosition = common::PerBattle<glm::vec3>();
    static inline auto& MapScale = common::PerBattle<float>(1);     // map units per world unit
    static inline auto& SelfPoint = common::PerBattle<glm::vec3>(); // the followed player's position on the map
    static inline Ref<UIMiniMap> Instance;

    float mapScale = 1; // size of the whole map relative to the window
    Ref<engine::Image> mapImage;
    Ref<Object> mapTrans, safeLine;
    std::vector<Ref<engine::Group>> canvasGroups;
    float canvasAlpha = 1; // opacity while the followed player fights
    Ref<Object> mapTipNode;
    float mapTipShowTime = 10; // seconds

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
