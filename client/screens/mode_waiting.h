#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// What each mode shows before the fight: the spawn points, the players' cards, or the two line-ups.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
} // namespace sim
namespace client {

struct UIWaitControl : SimViewCallbacks { // shows the panel of the current mode
    void OnUpdateView(sim::Frame& frame) override;
};

struct RewardLoadAvatarItem : engine::Component { // one player's card
    engine::Ref<engine::Image> avatar, background;
    engine::Ref<engine::Text> name;
    std::string selfBg, otherBg;
    void setInfo(int32_t avatarId, const std::string& playerName, bool isSelf);
};

class UIRewardLoadControl : public SimViewCallbacks, public BattlePanel<UIRewardLoadControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/RewardLoadNode.prefab",
                                *Layer = "UIGame30";
    static void Show();
    static void Hide();

    int32_t showAvatarTick = 300; // ticks from the start of GameStatus::BanInteracting until the cards close
    engine::Ref<engine::Object> avatarNode, row1, row2, moveNode, startNode;
    std::vector<engine::Ref<RewardLoadAvatarItem>> avatarItems;
    float moveTime = 3;
    glm::vec3 leftPoint{0}, rightPoint{0};
    int32_t curveXIndex = 0, curveYIndex = 0, curveZIndex = 0;

    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void FillCards(sim::Frame& frame);
    glm::vec3 Side() const;
    void PinCamera();
    void FlyIn();
    bool m_needUpdateAvatar = false;
};

struct VersusLoadItem : engine::Component {
    engine::Ref<engine::Image> img;
    engine::Ref<engine::Text> name;
    void UpdateInfo(int32_t heroId, const std::string& playerName);
};

// The players on one side of the versus mode, team after team, as a side may have several teams.
std::vector<lockstep::EntityHandle> PlayersOfSide(sim::Frame& frame, bool isRed);

class UIVersusLoad : public SimViewCallbacks, public BattlePanel<UIVersusLoad> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusLoadNode.prefab",
                                *Layer = "UIGame30";
    static void Hide();

    // node: the line-ups; startNode: the goal of the mode
    engine::Ref<engine::Object> blueTeam, redTeam, node, startNode;
    glm::vec3 blueTeamPos{0}, redTeamPos{0};
    float nodeShowTime = 4, time = 6; // seconds for the line-ups, and for the camera's flight
    int32_t curveXIndex = 0, curveYIndex = 0, curveZIndex = 0;

    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void FillTeams(sim::Frame& frame);
    glm::vec3 Side(sim::Frame& frame) const;
};

// Counts the seconds until the player's hero respawns.
class RewardRebirthInfo : public SimViewCallbacks, public BattlePanel<RewardRebirthInfo> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/RewardRebirthNode.prefab",
                                *Layer = "UIGame30";
    static void Show(); // only in the reward mode
    engine::Ref<engine::Text> text;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    int32_t m_seconds = -1;
};

} // namespace client
