// Leaving from the settings screen: signing out, deleting the account, and leaving a battle.
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "client/net/http_manager.h"
#include "client/net/http_utils.h"
#include "client/net/match_utils.h"
#include "client/net/platform_services.h"
#include "client/screens/constants.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/scene/scene.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/tables/birth_config.h"

namespace client {

static void Ask(const char* question, std::function<void()> yes) {
    UIDialogController::Instance().ShowDialog(question, std::move(yes), UIDialogController::Confirm);
}

// A text for guests, whose account can only be reached from this device.
class GuestNote : public engine::Component {
  public:
    void OnAwake() override { Owner().SetActive(Services().Auth->IsGuest()); }
};
COMPONENT(GuestNote, engine::Component)

void UISet::OnLogOut() {
    Ask("Set_Popup_Logout", [] {
        Hide();
        Constants::Logout();
    });
}

struct Deletion {
    bool Success = false;
    RECORD(Deletion, 0, Success)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
};
static common::Task<> DeleteAccountNow() {
    const std::string text = co_await HttpManager::Instance().PostRequest("account/fall", "", false, {});
    bool isGone = false;
    try {
        isGone = common::FromJson<Deletion>(text).Success;
    } catch (const common::Error&) { // without a valid response the account still exists
    }
    if (isGone) Constants::Logout();
    UIMessageController::Instance().ShowToastBox(isGone ? "Delete account successfully" : "Delete account failed", 2);
}
void UISet::OnDeleteAccount() {
    Close();
    UIMessageController::Instance().ShowQuestionBox(
        {.Message = "Are you sure to delete your account? After deletion, your account data will be completely erased. "
                    "Please be cautious.",
         .Destroys = true,
         .ConfirmCb = [] { DeleteAccountNow(); }});
}

// --- Leaving a battle

static constexpr const char *GiveUp = "Set_Popup_Quit", *ExitMatching = "Set_Popup_ExitMatching";
void UISet::CloseLeaveQuestion() {
    for (const char* question : {GiveUp, ExitMatching}) UIDialogController::CloseIfShown(question);
}
static void Tip(const char* key) { UIDialogController::Instance().dialogTip->ShowText(key, 0); }

// Repeats the surrender command until the battle has accepted it: a command may come too late for its tick, and those
// of dead players are ignored until they respawn. In modes that go on without the player the lobby opens then; in
// others the end of the battle follows.
static common::Routine SurrenderUntilAccepted(bool goesToLobby) {
    static auto& isUnderWay = common::PerGame<bool>(); // a second request changes nothing
    if (isUnderWay) co_return;
    struct Guard {
        Guard() { isUnderWay = true; }
        ~Guard() { isUnderWay = false; }
    } guard;
    for (int32_t asked = INT32_MIN / 2;; co_await common::Frames()) {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (!frame) co_return;
        const auto* link = frame->TryGet<sim::InputLink>(CameraFollow::Self());
        if (link && link->IsLeave) break;
        if (std::abs(frame->Number() - asked) < frame->UpdateRate()) continue;
        asked = frame->Number();
        LocalCommand::SendCommandSurrender();
    }
    if (goesToLobby)
        GameEvent::DispatchEvent("UIWatchControl_ToLobby", {common::Value(std::make_shared<LobbyOptions>())});
}

void UISet::Surrender() {
    Ask(GiveUp, [] {
        const sim::GameModel mode = sim::BirthConfig::GameModel1;
        // Challenges have their own end.
        if (mode == sim::GameModel::Challenge) return LocalCommand::SendCommandSurrender();
        const bool goesToLobby = mode == sim::GameModel::Versus || mode == sim::GameModel::Reward;
        engine::StartRoutine(UIDialogController::Instance(), SurrenderUntilAccepted(goesToLobby));
    });
}

void UISet::LeaveMatching() {
    static constexpr const char* Reason = "正在退出匹配...";
    Ask(ExitMatching, [] {
        BattleMatchData::Ip = "";
        BattleMatchData::Port = 0;
        UILoading::Instance().Show(Reason);
        MatchUtils::LeaveMatch([](bool hasLeft) {
            UILoading::Instance().Hide(Reason);
            if (!hasLeft) return;
            VorlanConstants::LeaveRoom();
            DuvSceneManager::Instance().LoadScene("Lobby", {});
        });
    });
}

void UISet::OnLeaveRoom() {
    Close();
    if (BattleTrainData::IsTrain) return GameEvent::DispatchEvent("TrainExitTip");
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    switch (frame->GameStatus()) {
    case sim::GameStatus::Waiting:
    case sim::GameStatus::BanInteracting:
        return Tip("Set_Popup_QuitTips");
    case sim::GameStatus::Gaming: {
        if (!CameraFollow::IsFollowSelf() || UIWatchControl::IsShow) // already out, so there is nothing to surrender
            return GameEvent::DispatchEvent("UIWatchControl_ToLobby");
        const auto* avatar = frame->TryGet<sim::Avatar>(CameraFollow::Self());
        if (avatar && frame->Number() >= avatar->ForbiddenSurrenderTick) return Surrender();
        return Tip("Set_Popup_QuitTips");
    }
    case sim::GameStatus::Matching:
        if (!BattleMatchData::IsLocal()) LeaveMatching();
        return;
    default:
        return;
    }
}

} // namespace client
