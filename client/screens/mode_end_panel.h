#pragma once
#include "client/framework/battle_panel.h"
#include "common/value.h"

// The end of a mode with scores: first whether the player has won, then everyone's points, then the lobby.
namespace client {

class ModeEndPanel : public engine::Component {
  public:
    engine::Ref<engine::Object> winNode, loseNode;
    float finishShowTime = 5; // seconds that the message is shown
    void OnLobbyClick();
    void OnNextClick() { OnLobbyClick(); }
    void OnFrame() override;
    void OnDisable() override { m_left = 0; } // a hidden panel shows no results later

  protected:
    void BringToFront(); // and hides the battle's panels
    void ShowMessage(const engine::Ref<engine::Object>& message);
    virtual void ShowResults() = 0; // called when the time of the message is over
    virtual common::Value LobbyOptionsAfter() const = 0;

  private:
    engine::Ref<engine::Object> m_message;
    float m_left = 0;
};

// The base class for the end panel of one mode:
//     class UIVersusWatchControl : public ModeEnd<UIVersusWatchControl> {
//         static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusWatchNode.prefab";
//         void UpdateEnd(); // shows whether the player has won
//     };
template <class Panel>
class ModeEnd : public ModeEndPanel, public BattlePanel<Panel> {
  public:
    static constexpr const char* Layer = "UIGame30";
    static inline auto& IsShow = common::PerBattle<bool>();
    static void Show() {
        if (IsShow) return;
        BattlePanel<Panel>::Show();
        if (Panel* panel = BattlePanel<Panel>::Find()) panel->BringToFront();
    }
    static void ShowEnd() {
        Show();
        if (Panel* panel = BattlePanel<Panel>::Find()) panel->UpdateEnd();
    }
    void OnEnable() override { IsShow = true; }
    void OnDisable() override {
        IsShow = false;
        ModeEndPanel::OnDisable();
    }
};

} // namespace client
