#pragma once
#include <string>

#include "common/task.h"
#include "engine/scene/object.h"

namespace engine {
struct InputField;
}
namespace client {

// The dialog to join a team by its code. A code in the clipboard is filled in.
class UIMatchJoinLobby : public engine::Component {
  public:
    static constexpr const char* LobbyTeamAssetPath = "Assets/Packages/Prefabs/UI/Lobby/LobbyMainJoinTeam.prefab";
    static void Show();
    static void Hide();

    engine::Ref<engine::InputField> teamCodeInputText;
    engine::Ref<engine::Object> inputTipNode; // shown when the input isn't a code

    void OnPaste();
    void OnTeamCodeChange() { HideTip(); }
    void OnTeamCodeEdit() { HideTip(); }
    void OnClickJoinLobby();
    void OnHide() { Hide(); }

    void OnEnable() override;

  private:
    void HideTip();
    void Write(const std::string& code);
    static common::Task<> Join(int32_t id, std::string code);
    static inline engine::Ref<engine::Object> s_lobbyTeamNode;
};

} // namespace client
