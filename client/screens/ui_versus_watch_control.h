#pragma once
#include "client/screens/mode_end_panel.h"

// The end panel of the versus mode: which side has won, then the points of both.
namespace client {

class UIVersusResult;

class UIVersusWatchControl : public ModeEnd<UIVersusWatchControl> {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusWatchNode.prefab";

    engine::Ref<engine::Object> drawNode, lobbyBtn;
    engine::Ref<UIVersusResult> versusResult;
    void UpdateEnd();
    void OnEnable() override;

  protected:
    void ShowResults() override;
    common::Value LobbyOptionsAfter() const override;
};

} // namespace client
