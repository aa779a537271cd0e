#include "client/screens/ui_versus_watch_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/net/battle_match_data.h"
#include "client/screens/ui_versus_result.h"
#include "engine/reflect/register.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"

namespace client {

COMPONENT(UIVersusWatchControl, ModeEndPanel, drawNode, lobbyBtn, versusResult)

void UIVersusWatchControl::OnEnable() {
    ModeEnd::OnEnable();
    for (const auto& node : {winNode, loseNode, drawNode, lobbyBtn}) SetShown(node, false);
    versusResult->Owner().SetActive(false);
}
void UIVersusWatchControl::UpdateEnd() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(CameraFollow::Self()) : nullptr;
    if (kda) ShowMessage(kda->CurrData.Rank == 2 ? drawNode : kda->CurrData.Rank == 1 ? winNode : loseNode);
}
void UIVersusWatchControl::ShowResults() {
    Panels::Info.Hide();
    versusResult->Owner().SetActive(true);
    versusResult->UpdateResults();
    SetShown(lobbyBtn, true);
}
common::Value UIVersusWatchControl::LobbyOptionsAfter() const { return BattleData::BackLobbyData; }

} // namespace client
