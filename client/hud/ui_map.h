#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "common/lifetimes.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

// The big map, opened by a tap on the minimap. A tap on it sets a map mark for the player's squad.
//     UIMap::Show();
namespace engine {
struct Image;
}
namespace client {

using engine::Object, engine::Ref;

// Handles taps on the map's picture.
class UIMapImgNode : public engine::Component, public engine::Pressable {
  public:
    float mapScale = 1;
    void OnPointerDown(engine::Pointer& pointer) override;
};

class UIMap : public SimViewCallbacks, public BattlePanel<UIMap> {
  public:
    static std::string Path(); // from the table of the battle's map
    static constexpr const char* Layer = "UIGame32";
    static void Show();
    static void Hide();
    static bool IsOpen() { return Instance && Instance->IsLive(); } // open, it covers all other panels
    // Converts world coordinates to map coordinates, relative to the map's centre.
    static glm::vec2 GetLocalPosition(float x, float z) { return glm::vec2(x, z) * MapScale; }
    static float GetLocalDistance(float distance) { return distance * MapScale; }
    // Moves an icon outside the visible frame to the frame's edge, towards the followed player.
    static void UpdateViewLocalPosition(Object& view);

    static inline auto& LimitLength = common::PerBattle<float>(618); // side length of the visible frame
    static inline auto& MapLength = common::PerBattle<float>(618);   // side length of the whole map
    static inline auto& MapPosition = common::PerBattle<glm::vec2>();
    static inline auto& MapScale = common::PerBattle<float>(1);     // map units per world unit
    static inline auto& SelfPoint = common::PerBattle<glm::vec3>(); // the followed player's position on the map
    static inline Ref<UIMap> Instance;

    Ref<engine::Image> mapImage;
    Ref<Object> mapTrans, safeLine;

    void OnClickCloseMark();
    void OnClickCancel();
    void OnAwake() override;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    engine::MaterialPtr m_mapMaterial;
    int64_t m_hideTick = 0; // ms; time of the last tap on the close button
};

} // namespace client
