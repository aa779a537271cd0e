#include "client/screens/ui_train_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "client/widgets/ui_dialog_controller.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(UITrainControl, engine::Component, exitKey, OnClickExitBtn)
[[maybe_unused]] static const bool s_isKnown = Panels::Add(Panels::Train, &UITrainControl::Show, &UITrainControl::Hide);

void UITrainControl::Show() {
    if (BattleTrainData::IsTrain) BattlePanel::Show();
}
void UITrainControl::OnEnable() {
    GameEvent::RegEvent("TrainExitTip", this, [this](const GameEvent::Args&) { OnExitEvent(); });
}
void UITrainControl::OnDisable() { GameEvent::UnRegAllEvent(this); }

void UITrainControl::OnClickExitBtn() { GameEvent::DispatchEvent("TrainExitTip"); }
void UITrainControl::OnExitEvent() {
    UIDialogController::Instance().ShowDialog(
        exitKey,
        [] {
            VorlanConstants::LeaveRoom();
            DuvSceneManager::Instance().LoadScene("Lobby", BattleData::BackLobbyData);
        },
        "Common_Tips_Confirm");
}

} // namespace client
