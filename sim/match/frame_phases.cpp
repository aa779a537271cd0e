#include "sim/actors/npc_spawn_system.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/challenge_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/interaction_system.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/poison_circle_system.h"
#include "sim/match/reward_system.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/config_utils.h"
#include "sim/tables/npc_spawn_config.h"

// Transitions between the match phases. Each stores the start tick of its phase, and runs only once; if a rollback
// discards the phase, it begins again when the tick is simulated again.
namespace sim {

void Frame::RaiseGameStatus(sim::GameStatus status) { SdGameStatusEvent::ExecuteEvent(*this, status); }

void Frame::InitData(int32_t maxCount, int32_t num) {
    _globals_& g = *Global();
    if (g.TeamPlayerNum != 0) return;
    g.MaxCount = std::min(MaxPlayers, maxCount == 0 ? MaxPlayers : maxCount);
    g.TeamPlayerNum = std::clamp(num, 1, 3);
}

// Resets the map's interactables to their state at the start of a fight.
static void InitInteractables(Frame& frame) {
    InteractionUtils::InitTeleport(frame);
    InteractionUtils::InitBoosters(frame);
    InteractionUtils::InitPropSpawners(frame);
    InteractionUtils::InitMachine(frame);
}

void Frame::GameInit() {
    ConfigUtils::InitConfig(*this);
    _globals_& g = *Global();
    if (g.GameInitTick != 0) return;
    g.TimeStamp = -1; // older than any player list
    g.HashCode = 0;
    g.GameInitTick = Number(); // set first: creating the entities below calls GameInit again
    g.MainLink = {};
    Allocate(g.FallDict);
    Allocate(g.TempGrasslandDict);
    Allocate(g.SmokeGrassDict);
    Allocate(g.LinkDict);
    NpcSpawnSystem::InitNpcFrameData(*this);
    FrameExtensions::InitProp(*this);
    FrameExtensions::InitPropBox(*this);
    FrameExtensions::InitTeleport(*this);
    FrameExtensions::InitCasting(*this);
    FrameExtensions::InitScout(*this);
    FrameExtensions::InitBooster(*this);
    FrameExtensions::InitPropSpawner(*this);
    FrameExtensions::InitMachine(*this);
    InteractionUtils::InitScout(*this);
    InitInteractables(*this);
    PoisonCircleSystem::InitPoisonCircle(*this);
    FrameExtensions::InitDeleteFlyer(*this);
    InteractionUtils::InitDeleteFlyer(*this);
    RewardSystem::Init(*this); // adds its record to the poison circle's entity
    VersusSystem::Init(*this);
    InteractionSystem::InitTempGrassland(*this);
    CreatePropAndPropBox();
    NpcSpawnConfig::SpawnMapNpc(*this);
}

void Frame::GameMatchEnd() {
    if (Global()->MatchEndTick != 0) return;
    Global()->MatchEndTick = Number();
    RaiseGameStatus(sim::GameStatus::Waiting);
    Events.MatchEnd();
}

void Frame::ResetPropAndPropBox() {
    PropNodeUtils::ResetProp(*this);
    PropBoxUtils::ResetPropBox(*this);
}

void Frame::CreatePropAndPropBox() {
    PropNodeUtils::InitProp(*this);
    PropBoxUtils::InitPropBox(*this);
}

void Frame::InitRewardRank() {
    if (BirthConfig::GameModel1 == GameModel::Reward) KdaRecordSystem::UpdateRewardRank(*this);
}

void Frame::BanInteract() {
    if (Global()->GameBanInteractTick != 0) return;
    Global()->GameBanInteractTick = Number();
    NpcSpawnSystem::RemoveAllNpc(*this);
    ResetPropAndPropBox();
    CreatePropAndPropBox();
    InitRewardRank();
    RaiseGameStatus(sim::GameStatus::BanInteracting);
    Events.BanInteract();
}

void Frame::GameStart(bool force) {
    if (Global()->GameStartTick != 0 && !force) return;
    Global()->GameStartTick = Number();
    Global()->GameEndTick = 0;
    PoisonCircleSystem::UpdatePoisonCircle(*this);
    NpcSpawnConfig::InitNpcSpawn(*this);
    Events.GameStart();
    InitInteractables(*this);
    InteractionUtils::InitDeleteFlyer(*this);
    RaiseGameStatus(sim::GameStatus::Gaming);
    ChallengeUtils::Start(*this);
    UpdateResultData();
}

void Frame::GameEnd() {
    if (Global()->GameEndTick != 0) return;
    Global()->GameEndTick = Number();
    UpdateResultData();
    RaiseGameStatus(sim::GameStatus::End);
    for (auto [entity, avatar] : All<Avatar>()) {
        const CombatFsm* fsm = TryGet<CombatFsm>(entity);
        if (fsm && fsm->State != CombatState::Death) KdaRecordSystem::UpdateEndDeathData(*this, entity, 0);
    }
    Events.GameEnd();
}

void Frame::UpdateResultData() {
    _globals_& g = *Global();
    GameModel mode = BirthConfig::GameModel1;
    VersusSystem::Scores scores = mode == GameModel::Versus ? VersusSystem::CalcScore(*this) : VersusSystem::Scores();
    for (auto [entity, avatar] : All<Avatar>()) {
        KdaRecord* record = TryGet<KdaRecord>(entity);
        if (!record) continue;
        KdaRecordData& data = record->CurrData;
        if (data.SurvivalTime == 0) data.SurvivalTime = std::max(record->DeadTic - g.GameStartTick, 0);
        const InputLink* link = TryGet<InputLink>(entity);
        bool isHere = !link || !link->IsLeave;
        if (mode == GameModel::Reward) {
            if (isHere) data.SurvivalTime = Number() - g.GameStartTick;
            data.PersonalRank = data.Rank = data.RewardRank + 1;
        } else if (mode == GameModel::Versus) {
            if (isHere) data.SurvivalTime = Number() - g.GameStartTick;
            const SquadFlag* squad = TryGet<SquadFlag>(entity);
            const bool isRed = squad && VersusSystem::IsRed(squad->Flag);
            int32_t own = isRed ? scores.Odd : scores.Even, other = isRed ? scores.Even : scores.Odd;
            // A player who left the match has lost, whatever the result of their side.
            const bool hasLost = !isHere || own < other;
            data.PersonalRank = data.Rank = hasLost ? 3 : own == other ? 2 : 1;
        }
        record->ResultData = data;
        const CombatFsm* fsm = TryGet<CombatFsm>(entity);
        if (fsm && fsm->State != CombatState::Death) KdaRecordSystem::UpdateEndDeathData(*this, entity, 0);
    }
    g.LastUpdateResultTick = Number();
    Events.OnUpdateResult(GameStatus() == sim::GameStatus::End);
}

int32_t Frame::ChallengeState() const {
    return BirthConfig::GameModel1 == GameModel::Challenge ? Global()->ChallengeState : 0;
}
void Frame::SetChallengeState(int32_t state) {
    Global()->ChallengeState = BirthConfig::GameModel1 == GameModel::Challenge ? state : 0;
}

void Frame::UpdateTotalTeamNum() {
    int32_t count = 0;
    PooledList<int32_t> flags;
    for (auto [entity, squad] : All<SquadFlag>()) {
        if (!Has<Avatar>(entity)) continue;
        ++count;
        if (std::find(flags.begin(), flags.end(), squad->Flag) == flags.end()) flags.push_back(squad->Flag);
    }
    Global()->TotalTeamCount = Global()->SurvivalTeamCount = int32_t(flags.size());
    Global()->CurrPlayerCount = count;
}

// Creates the map's NPCs and interactables: at the start, and again for each training episode.
static void InitMapEntities(Frame& frame) {
    ConfigUtils::InitConfig(frame);
    NpcSpawnSystem::InitNpcFrameData(frame);
    InitInteractables(frame);
    InteractionSystem::InitTempGrassland(frame);
    InteractionUtils::InitDeleteFlyer(frame);
    NpcSpawnConfig::SpawnMapNpc(frame);
}

void Frame::ResetSceneEnv() {
    NpcSpawnSystem::RemoveAllNpc(*this);
    ResetPropAndPropBox();
    CreatePropAndPropBox();
    InitMapEntities(*this);
}

void Frame::InitSceneEnv() {
    InteractionUtils::InitScout(*this);
    InitMapEntities(*this);
}

} // namespace sim
