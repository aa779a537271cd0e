#include "client/screens/ui_match_view.h"

#include <algorithm>

#include "client/framework/debug_gui.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/duv_text.h"
#include "common/format.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(UIMatchView, engine::Component, numText, timeText, cancelNode, showNumMs, OnCancelBtn)

void UIMatchView::Show(bool isShow) {
    if (Owner().IsActive() == isShow) return;
    m_showTime = TimeUtils::PassedTime(); // OnEnable sets it again if the screen around it opens later
    Owner().SetActive(isShow);
    if (isShow) Refresh();
}
void UIMatchView::OnFrame() {
    Refresh();
    if (GameAssetConfig::apiData().showMatchEndBtn &&
        DebugGui::Button(DebugGui::Width() - 210, 250, 200, 100, "匹配结束"))
        MatchUtils::CompleteMatch({});
}
void UIMatchView::OnEnable() { m_showTime = TimeUtils::PassedTime(); }

void UIMatchView::Refresh() {
    const int32_t players = LoadController::MatchPlayerCount(), needed = MatchUtils::ModeData().playerCount;
    if (numText) {
        if (players != m_players || needed != m_needed) numText->SetArgs({players, needed});
        m_players = players;
        m_needed = needed;
    }
    const int64_t waited = TimeUtils::PassedTime() - m_showTime;
    if (numText) {
        const bool shows = waited > showNumMs && players > 1;
        if (numText->Owner().IsActive() != shows) numText->Owner().SetActive(shows);
    }
    const auto seconds = int32_t(std::max<int64_t>(waited / 1000, 0));
    if (timeText && seconds != m_seconds)
        timeText->text = (common::Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60));
    m_seconds = seconds;
    m_isHost = (!LobbyTeamUtils::InRoom() || LobbyTeamUtils::Instance().IsHostByUserId(0)) &&
               MatchFlow::Step() == MatchStep::Searching;
    SetShown(cancelNode, m_isHost);
}

void UIMatchView::OnCancelBtn() {
    if (MatchFlow::Step() != MatchStep::Searching || !m_isHost) return;
    auto end = [](bool ok) {
        if (ok) GameEvent::DispatchEvent("OnMatchTimeout", {common::Value(true)});
    };
    if (!MatchManager::Instance().IsMatching()) return end(true); // there is no ticket to cancel
    MatchUtils::CancelMatch(end);
}

} // namespace client
