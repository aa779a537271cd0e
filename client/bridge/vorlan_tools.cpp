#include "client/bridge/vorlan_tools.h"

#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client::VorlanTools {

lockstep::SimGame* GetVorlanGame() {
    lockstep::SessionRunner* runner = lockstep::SessionRunner::Default();
    return runner ? runner->Game() : nullptr;
}

sim::Frame* GetFrame() {
    lockstep::SimGame* game = GetVorlanGame();
    if (!game) return nullptr;
    lockstep::FrameCore *predicted = game->PredictedFrame(), *verified = game->VerifiedFrame();
    // While the events of new ticks are told, the last prediction may lie behind them.
    const bool isAhead = predicted && (!verified || predicted->Number() >= verified->Number());
    return static_cast<sim::Frame*>(isAhead ? predicted : verified);
}
sim::Frame* GetFrameVerified() {
    lockstep::SimGame* game = GetVorlanGame();
    return game ? static_cast<sim::Frame*>(game->VerifiedFrame()) : nullptr;
}

std::optional<std::vector<lockstep::EntityHandle>> GetAvatars() {
    sim::Frame* frame = GetFrame();
    if (!frame) return {};
    std::vector<lockstep::EntityHandle> avatars;
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) avatars.push_back(entity);
    return avatars;
}

} // namespace client::VorlanTools
