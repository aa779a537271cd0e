#pragma once
#include <cstdint>

#include "client/bridge/sim_view_callbacks.h"
#include "client/tables/game_mode_asset_config.h"
#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

class DuvText;
class UITabControl;

// The face of the wait while a ticket runs: for how long, and how many players there are.
class UIMatchView : public engine::Component {
  public:
    engine::Ref<DuvText> numText;
    engine::Ref<engine::Text> timeText;
    engine::Ref<engine::Object> cancelNode;
    int64_t showNumMs = 4000; // for so long the number of players stays away

    void Show(bool isShow);
    void OnCancelBtn();
    void OnNowBtn();

    void OnEnable() override;
    void OnFrame() override;

  private:
    void Refresh();
    bool m_isHost = false, m_startsNow = false;
    int64_t m_showTime = 0; // Unix ms
    int32_t m_players = -1, m_needed = -1, m_seconds = -1;
};

// The rules of the mode, one after the other.
class UIRuleView : public engine::Component {
  public:
    engine::Ref<engine::Object> node;
    engine::Ref<UITabControl> tab;
    engine::Ref<DuvText> text;

    void Init(); // costs nothing while the mode stays the same

  private:
    void Fill(int32_t index, engine::Object& item) const;
    void Settle(int32_t index);
    int32_t m_mode = 0;
    ModeRuleAssetData m_ruleData;
};

// The face while a battle is being entered.
class UILoadView : public SimViewCallbacks {
  public:
    engine::Ref<engine::Text> testText;
    void OnEnable() override;
    void OnDisable() override;

  private:
    void Clear();
};

// One screen from the start of matchmaking to the first seconds of a battle.
class LoadController : public engine::Component {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Load/LoadNode.prefab", *Layer = "UILoadGame";
    static LoadController& Instance(); // made at first need; survives the change of scenes
    static void Init() { LoadGame(false); }
    static void LoadGame(bool isShow);
    static int32_t MatchPlayerCount(); // found so far, the player among them
    static void SetMatchPlayerCount(int32_t count);

    engine::Ref<engine::Object> node;
    engine::Ref<UIRuleView> ruleView;
    engine::Ref<UIMatchView> matchView;
    engine::Ref<UILoadView> loadView;
    engine::Ref<DuvText> modeText, mapText; // where it goes

    void ShowLoad(bool isShow);
    bool IsLoading() const { return m_loadIsShow; }
    void OnFrame() override;

  private:
    void ShowTitle();
    bool m_matchIsShow = false, m_loadIsShow = false;
};

} // namespace client
