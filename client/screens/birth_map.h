#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "engine/scene/object.h"
#include "lockstep/math/vector.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

// Shown while players join, and until the camera has reached the hero.
class UIBirthInfoControl : public SimViewCallbacks, public BattlePanel<UIBirthInfoControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/BirthInfoNode.prefab", *Layer = "UIGame30";
    static void Show();
    static void Hide();
    static void UpdateNode(); // moves the panel to the front of its layer
    engine::Ref<engine::Object> matchNode;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;
};

// The map with all spawn points. The local player's spawn point shows the hero's picture.
class UIBirthControl : public SimViewCallbacks, public BattlePanel<UIBirthControl> {
  public:
    static std::string Path(); // from the battle's map; empty: the map has no such panel
    static constexpr const char* Layer = "UIGame30";
    static void Show();
    static void Hide();

    engine::Ref<engine::Object> node, otherItem, selfItem;
    engine::Ref<engine::Image> mapImage, icon;
    int32_t showMapTick = 150; // ticks from the start of GameStatus::BanInteracting until the map closes
    glm::vec3 startOffset{0};  // start of the camera's flight, relative to its end
    float moveTime = 3;        // seconds
    int32_t curveXIndex = 0, curveYIndex = 0, curveZIndex = 0;

    void PlayMoveAnimation(std::function<void()> callback = {});
    void OnAwake() override;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnDestroy() override;

  private:
    void PlaceMarkers(sim::Frame& frame);
    std::vector<engine::Ref<engine::Object>> m_otherItems;
};

struct UIBirthItem : SimViewCallbacks { // shows one node in solo battles, the other in team battles
    engine::Ref<engine::Object> singleNode, teamNode;
    void Show(bool single, bool team);
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;
};
struct BirthPoint : engine::Component { // for map editing: collects the spawn points from a scene's markers
    glm::vec2 uiV2{0};
    // Appends the positions of the markers below it, or its own position if there are none.
    void UpdatePoints(std::vector<lockstep::FixedVector2>& list) const;
};
struct UIBanTime : engine::Component { // countdown to the fight, in whole seconds
    engine::Ref<engine::Object> node;
    engine::Ref<engine::Text> timeText;
    void OnFrame() override;

  private:
    int32_t m_time = -1;
};

} // namespace client
