#pragma once
#include <string>

#include "engine/scene/object.h"

namespace engine {
struct InputField;
}
namespace client {

// Where the player writes a team's code to join it. A code that he has just copied stands there already.
class UIMatchJoinLobby : public engine::Component {
  public:
    static constexpr const char* LobbyTeamAssetPath = "Assets/Packages/Prefabs/UI/Lobby/LobbyMainJoinTeam.prefab";
    static void Show();
    static void Hide();

    engine::Ref<engine::InputField> teamCodeInputText;
    engine::Ref<engine::Object> inputTipNode; // shows that it isn't a code

    void OnPaste();
    void OnTeamCodeChange() { HideTip(); }
    void OnTeamCodeEdit() { HideTip(); }
    void OnClickJoinLobby();
    void OnHide() { Hide(); }

    void OnEnable() override;

  private:
    void HideTip();
    void Write(const std::string& code);
    static inline engine::Ref<engine::Object> s_lobbyTeamNode;
};

} // namespace client
