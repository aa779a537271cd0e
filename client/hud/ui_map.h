#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "common/lasting.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

// The whole map, opened by a tap on the minimap. A tap on it marks a place for the own squad.
//     UIMap::Show();
namespace engine {
struct Image;
}
namespace client {

// Takes the taps on the map's picture.
class UIMapImgNode : public Component, public engine::Pressable {
  public:
    float mapScale = 1;
    void OnPointerDown(engine::Pointer& pointer) override;
};

class UIMap : public SimViewCallbacks, public BattlePanel<UIMap> {
  public:
    static std::string Path(); // the battle's map says it
    static constexpr const char* Layer = "UIGame32";
    static void Show();
    static void Hide();
    static bool IsOpen() { return Instance && Instance->IsLive(); } // nothing lies over it
    // From the world to the map, in units from its middle.
    static glm::vec2 GetLocalPosition(float x, float z) { return glm::vec2(x, z) * MapScale; }
    static float GetLocalDistance(float distance) { return distance * MapScale; }
    // One outside the frame goes back to its edge, on the way to the followed player.
    static void UpdateViewLocalPosition(Object& view);

    static inline auto& LimitLength = common::PerBattle<float>(618); // the frame's side
    static inline auto& MapLength = common::PerBattle<float>(618);   // sides of the frame and of what moves in it
    static inline auto& MapPosition = common::PerBattle<glm::vec2>();
    static inline auto& MapScale = common::PerBattle<float>(1);     // units for each one of the world
    static inline auto& SelfPoint = common::PerBattle<glm::vec3>(); // where the followed player is on it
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
    int64_t m_hideTick = 0; // ms
};

} // namespace client
