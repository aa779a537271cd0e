#pragma once
#include <string>
#include <vector>

#include "client/framework/battle_panel.h"
#include "client/hud/ui_var_widgets.h"

// The battle's info panel, with the minimap and the scoreboards of the game modes. Its other parts are separate
// components on the same object.
namespace engine {
struct Text;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class DuvText;
class UIMiniMap;
class UINodeItem;
class UIRewardInfoControl;
class UIVersusInfo;

class UIInfoControl : public SimViewCallbacks, public BattlePanel<UIInfoControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/InfoNode.prefab", *Layer = "UIGame45";
    static inline Ref<UIInfoControl> Instance;

    Ref<Object> showNode; // hidden during the waiting screens at the start
    Ref<UIRewardInfoControl> rewardInfoControl;
    Ref<UIVersusInfo> versusInfo;
    Ref<DuvText> tip;

    Ref<Object> rankNode; // rank of the watched player's team
    Ref<engine::Text> rankText, rank2Text;

    Ref<UINodeItem> effItems;
    std::string effKeyName; // name of the state graph variable that effItems shows

    Ref<Object> teamEmoteNode, mapNode;

    void UpdateAirDropTip(int32_t ticks); // ticks until the next elite NPC spawns
    void OnClickSetting();

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void Listen();
    void ShowTip(int32_t textId);
    void UpdateShowNode(const sim::Frame& frame);
    void UpdateMap();
    void UpdateRank();
    void UpdateEffect(sim::Frame& frame);

    int32_t m_rank = -1, m_totalRank = -1;
    std::vector<Ref<UIPoisonView>> m_poisonViews;
};

} // namespace client
