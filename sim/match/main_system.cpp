#include "sim/actors/avatar_utils.h"
#include "sim/commands/match_end.h"
#include "sim/commands/sync_players.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/main_system_drops.h"
#include "sim/model/grassland.h"
#include "sim/model/systems.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

// Drives the match through its phases. The systems that handle scores and deaths detect the end of the game.
namespace sim::MainSystem {
namespace {

using namespace FrameExtensions;

void SkipWaits(Frame& frame) {
    if (BirthConfig::GameModel1 != GameModel::AITraining || !InWaiting(frame)) return;
    frame.BanInteract();
    frame.GameStart();
}

void CheckWaiting(Frame& frame) {
    if (InWaiting(frame) && frame.Number() - frame.Global()->MatchEndTick >= BirthConfig::WaitTime1)
        frame.BanInteract();
}

void CheckBanInteracting(Frame& frame) {
    if (!InBanInteracting(frame)) return;
    int32_t passed = frame.Number() - frame.Global()->GameBanInteractTick;
    if (passed == BirthConfig::BanWaitTime1) SdGameStatusEvent::ExecuteOtherEvent(frame, 1);
    if (passed > BirthConfig::BanInteractTime1) frame.GameStart();
}

void HideGrasslands(Frame& frame) {
    for (auto [id, grass] : frame.Resolve(frame.Global()->TempGrasslandDict))
        if (grass.Show && grass.EndTick <= frame.Number()) grass.Show = false;
}

void CheckResults(Frame& frame) {
    if (InGaming(frame) &&
        frame.Number() - frame.Global()->LastUpdateResultTick == PrototypeConfig::UpdateResultInterval)
        frame.UpdateResultData();
}

constexpr void (*Steps[])(Frame&) = {
    [](Frame& frame) { frame.GameInit(); },
    &AvatarUtils::BindAllInput,
    &CommandSyncPlayers::Check,
    &CommandMatchEnd::Check,
    &SkipWaits,
    &CheckWaiting,
    &CheckBanInteracting,
    &CheckFallProps,
    &CheckPropBoxes,
    &HideGrasslands,
    &CheckResults,
};

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("MainSystem") {}
    void Update(Frame& frame) override {
        for (auto step : Steps) {
            try {
                step(frame);
            } catch (const std::exception& error) {
                LogFailure(frame, {}, error); // the next steps still run
            }
        }
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::MainSystem
