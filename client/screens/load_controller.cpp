#include "client/screens/load_controller.h"

#include <algorithm>

#include "client/framework/debug_gui.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/object_tools.h"
#include "client/framework/time_utils.h"
#include "client/net/battle_match_data.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_tab_control.h"
#include "common/format.h"
#include "common/lasting.h"
#include "engine/reflect/register.h"

namespace client {

using engine::Object;

COMPONENT(UIMatchView, engine::Component, numText, timeText, cancelNode, showNumMs, OnCancelBtn, OnNowBtn)
COMPONENT(UIRuleView, engine::Component, node, tab, text)
COMPONENT(UILoadView, SimViewCallbacks, testText)
COMPONENT(LoadController, engine::Component, node, ruleView, matchView, loadView, modeText, mapText)

// The mode that is played online. Of a battle that the player comes back to, only the server knows it.
static GameModeData OnlineMode() {
    const bool comesBack = MatchUtils::InGaming && MatchUtils::StartMatchTime == 0 && !LobbyTeamUtils::InRoom();
    return comesBack || !BattleMatchData::ModeData.IsNull() ? BattleMatchData::ModeData : MatchUtils::ModeData();
}

// --- Waiting for a match

void UIMatchView::Show(bool isShow) {
    if (Owner().IsActive() == isShow) return;
    m_showTime = TimeUtils::NowLongTimeStamp(); // the screen around it may open only later
    Owner().SetActive(isShow);
    if (isShow) Refresh();
}
void UIMatchView::OnFrame() {
    Refresh();
    if (m_startsNow && !MatchManager::Instance().TicketId().empty()) { // he may have been quicker than the server
        m_startsNow = false;
        MatchUtils::CompleteMatch({});
    }
    if (GameAssetConfig::apiData().showMatchEndBtn &&
        DebugGui::Button(DebugGui::Width() - 210, 250, 200, 100, "匹配结束"))
        MatchUtils::CompleteMatch({});
}
void UIMatchView::OnEnable() {
    m_showTime = TimeUtils::NowLongTimeStamp();
    m_startsNow = false;
}

void UIMatchView::Refresh() {
    const int32_t players = LoadController::MatchPlayerCount(), needed = MatchUtils::ModeData().playerCount;
    if (numText) {
        if (players != m_players || needed != m_needed) numText->SetArgs({players, needed});
        m_players = players, m_needed = needed;
    }
    const int64_t waited = TimeUtils::NowLongTimeStamp() - m_showTime;
    if (numText) {
        const bool shows = waited > showNumMs && players > 1;
        if (numText->Owner().IsActive() != shows) numText->Owner().SetActive(shows);
    }
    const auto seconds = int32_t(std::max<int64_t>(waited / 1000, 0));
    if (timeText && seconds != m_seconds)
        timeText->text = (common::Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60));
    m_seconds = seconds;
    m_isHost = (!LobbyTeamUtils::InRoom() || LobbyTeamUtils::Instance().IsHostByUserId(0)) &&
               MatchUtils::SuccessMatchTime == 0;
    SetShown(cancelNode, m_isHost);
}

void UIMatchView::OnCancelBtn() {
    if (MatchUtils::SuccessMatchTime >= 1 || MatchUtils::StartMatchTime == 0 || !m_isHost) return;
    auto end = [](bool ok) {
        if (ok) GameEvent::DispatchEvent("OnMatchTimeout", {common::Value(true)});
    };
    if (!MatchManager::Instance().IsMatching()) return end(true); // nobody searches
    MatchUtils::CancelMatch(end);
}

// Whoever waits by now plays, with robots in the other places.
void UIMatchView::OnNowBtn() { m_startsNow = m_isHost; }

// --- The rules

// Offline it is the map's; training and lessons have none.
static GameModeData ShownMode() {
    if (!BattleData::IsLocal) return OnlineMode();
    const auto& modes = GameModeAssetConfig::Models();
    const auto found = std::ranges::find(modes, BattleMatchData::MapName, &GameModeData::mapName);
    return found == modes.end() ? GameModeData() : *found;
}

void UIRuleView::Init() {
    const GameModeData mode = ShownMode();
    if (mode.ruleId == 0) {
        m_mode = 0; // the next one shows its rules again
        text->SetTextKey("");
        return SetShown(node, false);
    }
    if (mode.id == m_mode) return;
    m_mode = mode.id;
    m_ruleData = GameModeAssetConfig::GetRuleData(mode.ruleId);
    if (m_ruleData.IsNull()) return SetShown(node, false);
    SetShown(node, true);
    tab->SetAc(
        [this](int32_t index, Object* item) {
            if (item) Fill(index, *item);
        },
        [this](int32_t index) { Settle(index); });
    tab->SetCount(int32_t(m_ruleData.items.size()), 0);
}
void UIRuleView::Fill(int32_t index, Object& item) const {
    if (index < 0 || size_t(index) >= m_ruleData.items.size()) return;
    Object* icon = FindChild(&item, "Icon", true);
    if (auto* image = icon ? icon->Get<engine::Image>() : nullptr)
        SetSprite(*image, LobbyAssetConfig::GetSprite(m_ruleData.items[index].sprite));
}
void UIRuleView::Settle(int32_t index) {
    if (index >= 0 && size_t(index) < m_ruleData.items.size()) text->SetTextKey(m_ruleData.items[index].key);
}

// --- Entering the battle

void UILoadView::OnEnable() {
    SimViewCallbacks::OnEnable();
    Clear();
}
void UILoadView::OnDisable() {
    SimViewCallbacks::OnDisable();
    Clear();
}
void UILoadView::Clear() {
    if (testText) testText->text = "";
}

// --- The screen

static engine::Ref<LoadController> s_instance;
static auto& s_matchPlayerCount = common::PerBattle<int32_t>();

int32_t LoadController::MatchPlayerCount() { return std::max(s_matchPlayerCount, 1); }
void LoadController::SetMatchPlayerCount(int32_t count) { s_matchPlayerCount = count; }

LoadController& LoadController::Instance() {
    if (!s_instance) {
        Object* screen = ObjectTools::AddUIGameObject(Path, Layer, true);
        if (!screen) throw common::KeyNotFoundError(Path);
        screen->SetSiblingIndex(0); // below what else shows there
        s_instance = screen->GetBelow<LoadController>(engine::Which::All);
    }
    return *s_instance;
}
void LoadController::LoadGame(bool isShow) { Instance().ShowLoad(isShow); }

void LoadController::ShowLoad(bool isShow) {
    if (isShow == m_loadIsShow) return;
    m_loadIsShow = isShow;
    if (loadView && loadView->Owner().IsActive() != isShow) loadView->Owner().SetActive(isShow);
    if (!isShow) GameEvent::DispatchEvent("HideUILoadGame");
}

void LoadController::OnFrame() {
    m_matchIsShow = MatchUtils::SuccessMatchTime == 0 && MatchUtils::StartMatchTime > 0;
    matchView->Show(m_matchIsShow);
    if (m_matchIsShow) ShowLoad(false); // a ticket that runs comes before any battle
    if (m_matchIsShow || m_loadIsShow) {
        if (DuvNode::InDisabling(node.Get())) node->SetActive(false); // or it would go on to fade
        SetShown(node, true);
        ruleView->Init();
        ShowTitle();
    } else if (node && node->IsActive() && !DuvNode::InDisabling(node.Get())) {
        DuvNode::Disable(node.Get(), [this] {
            if (!m_matchIsShow && !m_loadIsShow) SetShown(node, false);
        });
    }
}

// Which of the map's modes an offline battle is, it doesn't tell.
void LoadController::ShowTitle() {
    GameModeData mode = ShownMode();
    if (BattleData::IsLocal) mode.nameKey.clear();
    for (const auto& [text, key] : {std::pair(modeText, mode.nameKey), {mapText, mode.mapNameKey}})
        if (text && text->textKey != key) text->SetTextKey(key);
}

} // namespace client
