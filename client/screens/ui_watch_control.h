#pragma once
#include <functional>
#include <vector>

#include "client/framework/battle_panel.h"
#include "client/framework/game_event.h"
#include "client/screens/constants.h"
#include "common/lifetimes.h"
#include "common/task.h"
#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace sim {
class Frame;
}
namespace client {

class DuvText;
class UIHead;

struct UIWatchChampionItem : engine::Component {
    engine::Ref<engine::Text> nameText;
    engine::Ref<UIHead> head;
};

// The panel for spectating, shown after the player's death and at the end of the battle: the killer, the team's rank,
// the watched player, and the way back to the lobby.
class UIWatchControl : public engine::Component, public BattlePanel<UIWatchControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/WatchNode.prefab", *Layer = "UIGame30";
    static inline auto& IsShow = common::PerBattle<bool>();
    static void Show();
    static void Hide();
    static void ShowEnd();
    static void ShowTeamDeath(bool inWatchTeaming);
    static common::Task<> UpdateHead(sim::Frame* frame); // requests all players' avatar pictures from the backend
    struct HeadInfo {
        int32_t Icon = 0, Frame = 0; // item ids
    };
    static HeadInfo GetHeadInfo(int32_t userId);

    // Leaves the match, then passes on whether that succeeded. The modes' own end panels use it, too.
    static void LeaveBattle(std::function<void(bool)> continuation);

    engine::Ref<engine::Object> btnNode, defeatedNode, failNode, failWatchNode, championNode, winNode;
    engine::Ref<engine::Object> crewNode, outNode;      // the buttons while the player's team fights, and afterwards
    std::vector<engine::Ref<engine::Object>> nextNodes; // the buttons to watch the next player
    engine::Ref<DuvText> watchNameText, defeatNameText;
    std::vector<engine::Ref<DuvText>> lobbyBaseTexts, lobbyTexts;
    engine::Ref<engine::Text> failRankText, rankText, rank2Text;
    std::vector<engine::Ref<UIWatchChampionItem>> championItems;
    // Delays in seconds.
    float delayShowFailTime = 3, delayWatchTeamTime = 3, delayWatchChampionTime = 2, delayBackLobbyTime = 10;

    void UpdateNodes(bool inWatchTeaming);
    void UpdateEndNodes();
    void OnWatchClick();
    void OnLobbyClick() { BackToLobby({}); }

    void OnAwake() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void BackToLobby(common::Value options);
    void After(float seconds, void (UIWatchControl::*step)());
    void FailStep();
    void WatchStep();
    void ChampionStep();
    void UpdateBeingKill();
    void UpdateChampions();
    void UpdateButtons();
    void (UIWatchControl::*m_nextAc)() = nullptr;
    float m_delayTime1 = 0, m_delayTime2 = 0;
    int m_lastTime = -1;
};

} // namespace client
