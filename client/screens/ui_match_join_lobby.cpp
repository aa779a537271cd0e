#include "client/screens/ui_match_join_lobby.h"

#include <charconv>

#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/screens/ui_lobby_control.h"
#include "common/log.h"
#include "common/text.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/ui/input_field.h"
#include "engine/ui/utf8.h"

namespace client {

COMPONENT(UIMatchJoinLobby, engine::Component, teamCodeInputText, inputTipNode, OnPaste, OnTeamCodeChange,
          OnTeamCodeEdit, OnClickJoinLobby, OnHide)

void UIMatchJoinLobby::Show() {
    if (s_lobbyTeamNode) return;
    const auto* original = ResManager::Instance().LoadAssetSync<engine::Object>(LobbyTeamAssetPath, LobbyTeamAssetPath);
    if (!original) return;
    s_lobbyTeamNode = &engine::Instantiate(*original);
    UIManager::Instance().Open(s_lobbyTeamNode.Get(), "UITop");
}
void UIMatchJoinLobby::Hide() {
    if (!s_lobbyTeamNode) return;
    UIManager::Instance().Close(s_lobbyTeamNode.Get());
    ResManager::Instance().ReleaseAsset(LobbyTeamAssetPath);
    s_lobbyTeamNode = nullptr;
}

void UIMatchJoinLobby::OnEnable() {
    constexpr size_t CodeLength = 6;
    const std::string copied = engine::Device::Clipboard();
    if (engine::CodePointCount(copied) != CodeLength) return Write("");
    HideTip();
    Write(copied);
}
void UIMatchJoinLobby::OnPaste() { Write(engine::Device::Clipboard()); }
void UIMatchJoinLobby::Write(const std::string& code) {
    if (teamCodeInputText) teamCodeInputText->SetText(code);
}
void UIMatchJoinLobby::HideTip() {
    if (inputTipNode && inputTipNode->IsActive()) inputTipNode->SetActive(false);
}

// Opens the dialog again with the code if the room can't be joined.
common::Task<> UIMatchJoinLobby::Join(int32_t id, std::string code) {
    engine::Ref<LobbyTeamUtils> team = &LobbyTeamUtils::Instance();
    co_await team->JoinRoom(id);
    if (!team || team->IsMoving() || !UILobbyControl::Instance) co_return;
    Show();
    if (s_lobbyTeamNode) s_lobbyTeamNode->Get<UIMatchJoinLobby>()->Write(code);
}
void UIMatchJoinLobby::OnClickJoinLobby() {
    const std::string_view text = common::Trim(teamCodeInputText ? teamCodeInputText->text : std::string_view());
    const char* end = text.data() + text.size();
    int32_t id = 0;
    const auto [rest, error] = std::from_chars(text.data(), end, id);
    if (error != std::errc() || rest != end) {
        common::SimLog::Error("Room id should be a integer");
        if (inputTipNode) inputTipNode->SetActive(true);
        return;
    }
    std::string code(text); // Hide destroys the text field
    Hide();
    Join(id, std::move(code));
}

} // namespace client
