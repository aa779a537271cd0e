#include "client/screens/load_controller.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/object_tools.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_utils.h"
#include "client/screens/ui_match_view.h"
#include "client/screens/ui_rule_view.h"
#include "client/tables/challenge_level_config.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_text.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "sim/setup/map_path.h"

namespace client {

using engine::Object;

COMPONENT(UILoadView, SimViewCallbacks, testText)
COMPONENT(LoadController, engine::Component, node, ruleView, matchView, loadView, modeText, mapText)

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

static engine::Ref<LoadController> s_loadController;
static auto& s_matchPlayerCount = common::PerBattle<int32_t>();

int32_t LoadController::MatchPlayerCount() { return std::max(s_matchPlayerCount, 1); }
void LoadController::SetMatchPlayerCount(int32_t count) { s_matchPlayerCount = count; }

LoadController& LoadController::Instance() {
    if (!s_loadController) {
        Object* screen = ObjectTools::AddUIGameObject(Path, Layer, true);
        if (!screen) throw common::KeyNotFoundError(Path);
        screen->MoveToBack();
        s_loadController = screen->GetBelow<LoadController>(engine::Which::All);
    }
    return *s_loadController;
}
void LoadController::LoadGame(bool isShow) { Instance().ShowLoad(isShow); }

void LoadController::ShowLoad(bool isShow) {
    if (isShow == m_loadIsShow) return;
    m_loadIsShow = isShow;
    if (loadView && loadView->Owner().IsActive() != isShow) loadView->Owner().SetActive(isShow);
    if (!isShow) GameEvent::DispatchEvent("HideUILoadGame");
}

static bool IsSearching() { return MatchFlow::Step() == MatchStep::Searching; }

void LoadController::OnFrame() {
    const bool isSearching = IsSearching();
    matchView->Show(isSearching);
    if (isSearching) ShowLoad(false); // matchmaking takes precedence
    isSearching || m_loadIsShow ? Open() : Close();
}
void LoadController::Open() {
    if (DuvNode::InDisabling(node.Get())) node->SetActive(false); // ends a running fade-out
    SetShown(node, true);
    ruleView->Init();
    ShowTitle();
}
void LoadController::Close() {
    if (!node || !node->IsActive() || DuvNode::InDisabling(node.Get())) return;
    DuvNode::Disable(node.Get(), [this] {
        if (!IsSearching() && !m_loadIsShow) SetShown(node, false);
    });
}

// The title of an offline battle, named as in the list of challenges. Such a battle knows its map, but not its mode.
static std::string OfflineTitle(const GameModeData& mode) {
    if (BattleTrainData::IsTrain) return "Lobby_Training";
    const auto& levels = ChallengeLevelConfig::Instance().levels;
    const auto level = std::ranges::find(levels, sim::RulesName(BattleMatchData::MapName), &ChallengeLevelData::map);
    return mode.IsNull() && level != levels.end() ? level->name : "Mode_Robots";
}
void LoadController::ShowTitle() {
    GameModeData mode = EnteredMode();
    if (BattleData::IsLocal) mode.nameKey = OfflineTitle(mode);
    for (const auto& [text, key] : {std::pair(modeText, mode.nameKey), {mapText, mode.mapNameKey}})
        if (text && text->textKey != key) text->SetTextKey(key);
}

} // namespace client
