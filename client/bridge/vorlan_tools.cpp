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
    const lockstep::SimGame* game = GetVorlanGame();
    return game ? &FrameOf(*game) : nullptr;
}
sim::Frame& FrameOf(const lockstep::SimGame& game) { return static_cast<sim::Frame&>(*game.VerifiedFrame()); }

std::optional<std::vector<lockstep::EntityHandle>> GetAvatars() {
    sim::Frame* frame = GetFrame();
    if (!frame) return {};
    std::vector<lockstep::EntityHandle> avatars;
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) avatars.push_back(entity);
    return avatars;
}

} // namespace client::VorlanTools
