#include "client/screens/ui_rule_view.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/net/battle_match_data.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/tables/lobby_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_tab_control.h"
#include "engine/reflect/register.h"

namespace client {

using engine::Object;

COMPONENT(UIRuleView, engine::Component, node, tab, text)

// The mode of the online match. For a battle that the player rejoins, only the server knows it.
static GameModeData OnlineMode() {
    const bool comesBack = MatchFlow::HasConnection() && MatchFlow::SearchedSince() == 0 && !LobbyTeamUtils::InRoom();
    return comesBack || !BattleMatchData::ModeData.IsNull() ? BattleMatchData::ModeData : MatchUtils::ModeData();
}

// Offline battles have the mode of their map. Training and tutorial have none.
GameModeData EnteredMode() {
    if (!BattleData::IsLocal) return OnlineMode();
    const auto& modes = GameModeAssetConfig::Models();
    const auto found = std::ranges::find(modes, BattleMatchData::MapName, &GameModeData::mapName);
    return found == modes.end() ? GameModeData() : *found;
}

void UIRuleView::Init() {
    const GameModeData mode = EnteredMode();
    if (mode.ruleId == 0) {
        m_mode = 0; // the rules are shown again for the next mode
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
        [this](int32_t index) { ShowText(index); });
    tab->SetCount(int32_t(m_ruleData.items.size()), 0);
}
void UIRuleView::Fill(int32_t index, Object& item) const {
    if (index < 0 || size_t(index) >= m_ruleData.items.size()) return;
    Object* icon = FindChild(&item, "Icon", true);
    if (auto* image = icon ? icon->Get<engine::Image>() : nullptr)
        SetSprite(*image, LobbyAssetConfig::GetSprite(m_ruleData.items[index].sprite));
}
void UIRuleView::ShowText(int32_t index) {
    if (index >= 0 && size_t(index) < m_ruleData.items.size()) text->SetTextKey(m_ruleData.items[index].key);
}

} // namespace client
