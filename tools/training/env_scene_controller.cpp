#include "tools/training/env_scene_controller.h"

#include "common/log.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/model/scout.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/birth_config.h"
#include "tools/training/duv_agent.h"

namespace training {

using namespace sim;

TeamData* EnvSceneController::Find(int teamId) {
    auto found =
        std::find_if(m_teams.begin(), m_teams.end(), [&](const TeamData& team) { return team.TeamId == teamId; });
    return found == m_teams.end() ? nullptr : &*found;
}
void EnvSceneController::RegisterAgent(sim::Frame& frame, DUVAgent& agent, int teamId) {
    if (m_teams.empty())
        for (auto [entity, squad] : frame.All<SquadFlag>())
            if (!Find(squad->Flag)) m_teams.push_back({squad->Flag, 0, {}});
    if (TeamData* team = Find(teamId)) team->Inst.Register(agent);
}
void EnvSceneController::UnregisterAgent(DUVAgent& agent, int teamId) {
    if (TeamData* team = Find(teamId)) team->Inst.Unregister(agent);
}
void EnvSceneController::UpdateTeamScore(int teamId, int score) {
    if (TeamData* team = Find(teamId)) team->Score += score;
}
void EnvSceneController::ResetTeamScore(int teamId) {
    if (TeamData* team = Find(teamId)) team->Score = 0;
}
const TeamData* EnvSceneController::TryGetTeam(int teamId) {
    const TeamData* team = Find(teamId);
    if (!team && m_unknown.insert(teamId).second) common::SimLog::Error("Invalid team id: {0}", teamId);
    return team;
}
const TeamData* EnvSceneController::TryGetEnemyTeam(int teamId) const {
    for (const TeamData& team : m_teams)
        if (team.TeamId != teamId) return &team;
    return nullptr;
}

void EnvSceneController::UpdateGroupReward(TeamData& team, bool victory, bool interrupted) {
    const float left = float(ExpectStep - RunStep) / float(ExpectStep);
    const float won = left >= 0 ? 1 + std::min(left, 1.0f) : 1;
    team.Inst.AddReward(float(VictoryReward) * (victory ? won : -1));
    interrupted ? team.Inst.EpisodeInterrupted() : team.Inst.EndEpisode();
}

static void ResetPlayer(sim::Frame& frame, EntityHandle entity) {
    if (BirthConfig::GameModel1 == GameModel::Reward) return;
    if (BirthConfig::GameModel1 != GameModel::Versus) return KnapsackUtils::Clear(frame, entity);
    for (int slot : {1, 2}) WeaponUtils::RemoveWeapon(frame, entity, slot, false);
}
static void ResetEntities(sim::Frame& frame) {
    for (auto [entity, record] : frame.All<KdaRecord>()) record->CurrData = {};
    for (auto [entity, damageable] : frame.All<Damageable>()) {
        damageable->Armor = damageable->MaxArmor;
        damageable->Health = damageable->MaxHealth;
    }
    for (auto [entity, bag] : frame.All<Knapsack>()) frame.Resolve(bag->Fruits).Clear();
    for (auto [entity, avatar] : frame.All<Avatar>()) ResetPlayer(frame, entity);
}

// Two events in one tick are possible, if a team wins just as time runs out. The first one counts.
void EnvSceneController::OnTrainReset(sim::Frame& frame, int code) {
    if (frame.Number() == m_lastReset) return;
    m_lastReset = frame.Number();
    SdGameStatusEvent::ExecuteEvent(frame, GameStatus::End);
    frame.Global()->GameBanInteractTick = frame.Number();
    VersusSystem::Init(frame);
    frame.ResetSceneEnv();
    ResetEntities(frame);
    frame.GameStart(true);
    for (auto [id, scout] : frame.Resolve(frame.Global()->ScoutDict))
        common::SimLog::Info("Redundant Scout:{0}", scout.Id);
    EndRound(code);
}

void EnvSceneController::EndRound(int code) {
    // `lead` is the winner, or without one the team with the highest score (the last of equal ones).
    TeamData *lead = nullptr, *second = nullptr;
    for (TeamData& team : m_teams) {
        const bool leads = code != 0 ? team.TeamId == code : !lead || team.Score >= lead->Score;
        if (leads) second = std::exchange(lead, &team);
    }
    for (TeamData& team : m_teams)
        if (&team != lead) UpdateGroupReward(team, false, code == 0);
    if (lead) UpdateGroupReward(*lead, lead->Score > (second ? second->Score : 0), false);
    const TeamData none;
    const TeamData &first = lead ? *lead : none, &other = second ? *second : none;
    common::SimLog::Info(first.Score >= 1 ? "Win Team: {0}, Score: {1}! Lose Team: {2}, Score: {3}!"
                                          : "Draw! Team: {0}, Score: {1}! Team: {2}, Score: {3}!",
                         first.TeamId, first.Score, other.TeamId, other.Score);
    for (const TeamData& team : m_teams) ResetTeamScore(team.TeamId);
}

} // namespace training
