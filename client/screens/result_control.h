#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "common/lifetimes.h"
#include "engine/scene/object.h"
#include "engine/ui/graphic.h"
#include "wire/match_packets.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

using wire::BattlePlayerResult;

class DragModelControl;
class DuvText;
class RenderTextureInst;
class UIResultAnimationMastery;
class UIResultAnimationPass;
class UIResultAnimationRank;
class UIResultAnimationTask;

// One hero of the team, with the player's name.
class UIResultRoleItem : public engine::Component {
  public:
    engine::Ref<DragModelControl> dragModelControl;
    engine::Ref<RenderTextureInst> renderTextureInst;
    engine::Ref<engine::Text> nameText;
    engine::Ref<engine::Object> podium;

    void SetRoleModelNode(engine::Object& node); // the hero's place in the model scene
    void InitItem(const BattlePlayerResult& data);
    void OnClickAddFriendBtn() {}
    void OnClickLikeBtn() {}
};

// The team's heroes side by side, the local player's in the middle.
class UIResultRoleControl : public engine::Component {
  public:
    static constexpr const char* ModelPath =
        "Assets/Packages/Prefabs/UI/Lobby/ModelView/LobbyResultHeroModelView.prefab";
    int32_t teamSize = 1;
    glm::vec2 besideOne{0}, besideTeam{0}; // widths on the left and right that other elements need
    engine::Ref<UIResultRoleItem> leftRoleItem2, leftRoleItem, selfRoleItem, rightRoleItem, rightRoleItem2;

    void InitData(int32_t tempCount); // tempCount: number of placeholder heroes if there is no result
    void InitModelNode();
    void UpdateTeam(const std::vector<BattlePlayerResult>& items);
    void OnDestroy() override;

  private:
    void FitIn();
    engine::Ref<engine::Object> m_modelNode;
    std::vector<BattlePlayerResult> m_roles;
};

// One player's row in the statistics, with the columns that the header shows.
class UIResultStatisticsItem : public engine::Component {
  public:
    engine::Ref<engine::Image> card; // background; the local player's row has a frame
    engine::Ref<engine::Image> face; // the hero's picture
    engine::Ref<DuvText> playerText;
    engine::Ref<engine::Text> killText, harmText, liveTimeText, treatText, scoreText, fruitScoreText, sufferHarmText;
    engine::Color selfColor, otherColor;

    void InitItem(const BattlePlayerResult& data, const std::vector<engine::Ref<engine::Object>>& headers);
    void ShowFigures(const BattlePlayerResult& data);

  private:
    void InitName(const BattlePlayerResult& data);
    void InitScore(const BattlePlayerResult& data);
};

struct StatisticsData { // the columns of one mode
    std::string name;
    std::vector<engine::Ref<engine::Object>> headers;
    RECORD(StatisticsData, 0, name, headers)
};
class UIResultStatisticsControl : public engine::Component {
  public:
    engine::Ref<engine::Object> content;
    engine::Ref<UIResultStatisticsItem> item;
    std::vector<StatisticsData> statisticsData; // the first one also serves modes without an entry
    engine::Ref<engine::Object> header, container;

    void InitData();
    void OnClickBgImg();
    void OnEnable() override { InitData(); }
};

// The screen with the result and the rewards of the last battle. The lobby's scripts open and close it; they get the
// events "Lobby_Open_Result_View" and "Lobby_Close_Result_View".
class UIResultControl : public engine::Component {
  public:
    static inline engine::Ref<UIResultControl> Instance;
    static void SetGuide() { s_isGuide = true; } // the next result shows the guide's example values

    engine::Ref<engine::Object> resultStatisticsNode, statisticsBtn, lobbyBtn, openChestBtn;
    engine::Ref<UIResultRoleControl> roleControl;
    engine::Ref<UIResultAnimationRank> rankControl;
    engine::Ref<UIResultAnimationPass> chestControl, passControl;
    engine::Ref<UIResultAnimationMastery> masteryControl;
    engine::Ref<UIResultAnimationTask> taskControl;

    void InitViewData();
    void LoadRank();
    int32_t GetTaskChangeValueById(int32_t id) const;
    void OnClickStatisticsBtn();
    void HideResultStatisticsNode();
    void OnClickLobbyBtn();

    void OnAwake() override { Instance = this; }
    void OnEnable() override;
    void OnStart() override;
    void OnDestroy() override;

  private:
    int32_t Rank() const;
    static inline auto& s_isGuide = common::PerPlayer<bool>();
    BattlePlayerResult m_resultData;
    wire::SettlePlayerPacket m_settlementPacket;
};

} // namespace client
