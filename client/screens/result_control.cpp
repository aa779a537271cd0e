#include "client/screens/result_control.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/lua_manager.h"
#include "client/framework/object_tools.h"
#include "client/framework/ui_manager.h"
#include "client/net/analytics_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/screens/result_displays.h"
#include "client/screens/result_tasks.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/guide_asset_config.h"
#include "common/format.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "sim/tables/birth_config.h"

namespace client {

using engine::Object;

COMPONENT(UIResultControl, engine::Component, resultStatisticsNode, statisticsBtn, lobbyBtn, openChestBtn, roleControl,
          rankControl, chestControl, passControl, masteryControl, taskControl, OnClickStatisticsBtn,
          HideResultStatisticsNode, OnClickLobbyBtn)

void UIResultControl::OnEnable() { SetShown(statisticsBtn, sim::BirthConfig::GameModel1 != sim::GameModel::Reward); }
void UIResultControl::OnStart() {
    InitViewData();
    Object* top = ObjectTools::FindGameObject(&Owner(), "Top");
    if (Object* rank = ObjectTools::FindGameObject(top, "RankNode"))
        UIManager::Instance().SetAnchorsOffset(rank, false, 0.02f);
}
void UIResultControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
    s_isGuide = false;
}

void UIResultControl::InitViewData() {
    const std::vector<BattlePlayerResult> team = BattleResultData::GetTeamResults();
    const auto own = std::ranges::find(team, GameData::UserId(), &BattlePlayerResult::Id);
    m_resultData = own == team.end() ? BattlePlayerResult() : *own;
    m_settlementPacket = BattleResultData::SettlementPacket;
    if (team.empty() || s_isGuide) {
        m_resultData = {};
        m_resultData.SelfRank = m_resultData.TeamRank = std::clamp(engine::Settings::GetInt("GuideRank", 1), 1, 16);
        m_settlementPacket = {};
        m_settlementPacket.Stars = GuideAssetConfig::Instance().stars;
        m_settlementPacket.PassExp = GuideAssetConfig::Instance().passExp;
    }
    const bool leadsToChest = s_isGuide || !m_settlementPacket.GainedCrateIds.empty();
    SetShown(lobbyBtn, !leadsToChest);
    SetShown(openChestBtn, leadsToChest);
    LoadRank();
}

int32_t UIResultControl::Rank() const { return m_resultData.TeamRank ? m_resultData.TeamRank : m_resultData.SelfRank; }

void UIResultControl::LoadRank() {
    const int32_t rank = std::max(Rank(), 1), mode = BattleMatchData::LastModeData.id;
    if (!s_isGuide) {
        m_settlementPacket.MasteryExp =
            GameModeAssetConfig::GetScore(mode, GameData::GetResultLuaData().MasteryScore, m_resultData.KillNum,
                                          m_resultData.SurviveTime, rank)
                .second;
        AnalyticsManager::LogEvent(common::Format("Battle_{0}_Result", mode));
    }
    taskControl->InitData(m_settlementPacket);
    rankControl->InitData(rank, m_settlementPacket.Stars);
    chestControl->InitData(m_settlementPacket.Stars);
    masteryControl->InitData(m_settlementPacket.MasteryExp);
    passControl->InitData(m_settlementPacket.PassExp);
    roleControl->InitData(1);

    rankControl->Play({});
    chestControl->SetCallback({});
    masteryControl->SetCallback({});
    const auto showTasks = [tasks = taskControl] {
        if (tasks) tasks->Play();
    };
    passControl->SetCallback(showTasks);
    if (m_settlementPacket.PassExp == 0) showTasks(); // scripts don't show passControl then, so it never calls back
    LuaManager::Instance().DispatchLuaEvent("Lobby_Open_Result_View", s_isGuide, m_settlementPacket.Stars,
                                            m_settlementPacket.MasteryExp, m_settlementPacket.PassExp);
}

int32_t UIResultControl::GetTaskChangeValueById(int32_t id) const {
    const auto& changes = m_settlementPacket.MissionChangeData;
    const auto found = std::ranges::find(changes, id, &wire::MissionChangePacket::MissionId);
    return found == changes.end() ? 0 : found->ChangeValue;
}

void UIResultControl::OnClickStatisticsBtn() { resultStatisticsNode->SetActive(!resultStatisticsNode->IsActive()); }
void UIResultControl::HideResultStatisticsNode() { SetShown(resultStatisticsNode, false); }

void UIResultControl::OnClickLobbyBtn() {
    const bool leadsToChest = s_isGuide || !m_settlementPacket.GainedCrateIds.empty();
    LuaManager::Instance().DispatchLuaEvent("Lobby_Close_Result_View", Rank(), m_settlementPacket.Stars,
                                            m_settlementPacket.PassExp, leadsToChest, s_isGuide);
}

} // namespace client
