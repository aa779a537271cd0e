#include "sim/match/versus_system.h"

#include "sim/graphs/sd_events.h"
#include "sim/match/versus_util.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/versus_game_config.h"

namespace sim::VersusSystem {
namespace {

bool IsVersus() { return BirthConfig::GameModel1 == GameModel::Versus; }

const VersusPhaseInternal* PhaseAt(int32_t index) { // null: before the first or after the last phase
    const auto& phases = *VersusGameConfig::VersusPhases;
    return size_t(index) < phases.size() ? &phases[size_t(index)] : nullptr;
}

// Assigns the phase's prices to the fruits at random. The first time it uses the fruits of the table, later those that
// have a price.
void AssignPrices(Frame& frame, VersusInfo& info, const VersusPhaseInternal& phase, bool first) {
    PooledList<int32_t> prices;
    prices.assign(phase.Score.begin(), phase.Score.end());
    Shuffle(frame, prices.data(), int32_t(prices.size()));
    auto fruits = frame.Resolve(info.FruitsPrice);
    size_t next = 0;
    if (first) {
        for (int32_t fruit : *VersusGameConfig::FruitIDList) fruits.Set(fruit, prices.at(next++));
    } else {
        for (auto [fruit, price] : fruits) price = prices.at(next++);
    }
}

void CheckPhase(Frame& frame, VersusInfo& info, int32_t elapsed) {
    int32_t before = info.curPhase;
    if (before == -1) {
        info.curPhase = 0;
    } else if (const VersusPhaseInternal* phase = PhaseAt(before); phase && elapsed >= phase->EndFrame) {
        ++info.curPhase;
    }
    const VersusPhaseInternal* phase = PhaseAt(info.curPhase);
    if (!phase) return;
    if (info.curPhase != before) AssignPrices(frame, info, *phase, before == -1);
    // The ranking is updated when a ban begins, and stays the same in phases without a ban.
    if ((info.curPhase != before && phase->BanFruitDuration > 0) || frame.Global()->FruitRanking.Count == 0)
        VersusUtil::UpdateFruitGenerators(frame);
    if (phase->BanFruitDuration <= 0) return;
    bool begins = elapsed == phase->StartFrame;
    if (!begins && elapsed != phase->StartFrame + phase->BanFruitDuration) return;
    for (auto [entity, container] : frame.All<StateDevContainer>())
        SdOnBanFruitChange::ExecuteEvent(frame, entity, begins);
}

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("VersusSystem") {
        HandleAdded<VersusInfo>([](Frame& frame, EntityHandle, VersusInfo& info) { frame.Allocate(info.FruitsPrice); });
        HandleRemoved<VersusInfo>([](Frame& frame, EntityHandle, VersusInfo& info) { frame.Free(info.FruitsPrice); });
    }
    void Update(Frame& frame) override {
        if (!IsVersus() || frame.Global()->GameStartTick == 0) return;
        int32_t elapsed = frame.Number() - frame.Global()->GameStartTick;
        if (elapsed >= VersusGameConfig::GameDuration) VersusEnd(frame, 0);
        if (VersusInfo* info = frame.TryGet<VersusInfo>(frame.Global()->PoisonCircleEntity))
            CheckPhase(frame, *info, elapsed);
    }
};

} // namespace

void Init(Frame& frame) {
    if (!IsVersus()) return;
    if (VersusInfo* info = frame.Add<VersusInfo>(frame.Global()->PoisonCircleEntity)) info->curPhase = -1;
    frame.Global()->FruitRanking = {};
}

bool IsInBan(ThreadFrameView frame) {
    const VersusInfo* info = frame->TryGet<VersusInfo>(frame->Global()->PoisonCircleEntity);
    if (!info) return false;
    if (info->curPhase < 0) return true;
    const VersusPhaseInternal* phase = PhaseAt(info->curPhase);
    return phase && frame->Number() - frame->Global()->GameStartTick < phase->StartFrame + phase->BanFruitDuration;
}

void CheckScore(Frame& frame) {
    if (!IsVersus()) return;
    PooledDictionary<int32_t, int32_t> scores; // by squad, in order of appearance
    for (auto [entity, squad] : frame.All<SquadFlag>())
        if (const KdaRecord* record = frame.TryGet<KdaRecord>(entity))
            scores.GetOrAdd(squad->Flag) += record->CurrData.VersusScore;
    for (auto [flag, score] : scores)
        if (score >= VersusGameConfig::TargetScore) return VersusEnd(frame, flag);
}

Scores CalcScore(ThreadFrameView frame) {
    Scores scores;
    for (auto [entity, squad] : frame->All<SquadFlag>())
        if (const KdaRecord* record = frame->TryGet<KdaRecord>(entity))
            (IsRed(squad->Flag) ? scores.Odd : scores.Even) += record->CurrData.VersusScore;
    return scores;
}

void VersusEnd(Frame& frame, int32_t code) {
    if (BirthConfig::IsAITraining)
        frame.Events.TrainReset(code);
    else
        frame.GameEnd();
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::VersusSystem
