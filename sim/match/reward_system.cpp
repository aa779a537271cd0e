#include "sim/match/reward_system.h"

#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/model/reward.h"
#include "sim/model/systems.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/reward_game_config.h"

namespace sim::RewardSystem {
namespace {

// The record is a component of the poison circle's entity; null in other modes.
RewardInfo* Info(Frame& frame) {
    return BirthConfig::GameModel1 == GameModel::Reward ? frame.TryGet<RewardInfo>(frame.Global()->PoisonCircleEntity)
                                                        : nullptr;
}

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("RewardSystem") {}
    void Update(Frame& frame) override { // handles the time limit
        RewardInfo* info = Info(frame);
        int32_t start = frame.Global()->GameStartTick;
        if (!info || start <= 0 || frame.Number() <= start + RewardGameConfig::GameDuration) return;
        info->InEnd = true;
        if (info->FirstScore != info->SecondScore) return frame.GameEnd();
        const int32_t next = info->FirstScore + 1; // a tie: the next kill wins, even if the leading players have left
        if (info->TargetScore == next) return;
        info->TargetScore = next;
        frame.Events.LastKill(info->TargetScore);
    }
};

} // namespace

void Init(Frame& frame) {
    if (BirthConfig::GameModel1 != GameModel::Reward) return;
    if (RewardInfo* info = frame.Add<RewardInfo>(frame.Global()->PoisonCircleEntity)) {
        *info = {};
        info->TargetScore = RewardGameConfig::TargetScore;
    }
}

void CheckBounty(Frame& frame) {
    RewardInfo* info = Info(frame);
    if (!info) return;
    int32_t threshold = RewardGameConfig::GetBountyTargetScore(info->RewardIndex);
    if (threshold < 1 || info->FirstScore < threshold) return;
    ++info->RewardIndex;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        KdaRecord* record = frame.TryGet<KdaRecord>(entity);
        if (!record || record->CurrData.RewardScore < threshold) continue;
        record->CurrData.IsBountyTarget = true;
        frame.Events.InBounty();
        SdRewardTargetEvent::On(frame, entity);
    }
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::RewardSystem
