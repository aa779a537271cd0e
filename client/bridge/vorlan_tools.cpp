#include "client/bridge/vorlan_tools.h"

#include "engine/script/bind.h"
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
    lockstep::FrameCore* ahead = game ? game->PredictedFrame() : nullptr;
    return ahead ? static_cast<sim::Frame*>(ahead) : GetFrameVerified();
}
sim::Frame* GetFrameVerified() {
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

namespace client {

struct AvatarHandle {
    int32_t Index = 0, Version = 0;
    RECORD(AvatarHandle, 0, Index, Version)
};
static std::optional<std::vector<AvatarHandle>> GetAvatars() {
    auto found = VorlanTools::GetAvatars();
    if (!found) return {};
    std::vector<AvatarHandle> avatars;
    for (lockstep::EntityHandle each : *found) avatars.push_back({each.Index, each.Version});
    return avatars;
}
// Scripts can only compare games and frames with nil.
static int PushWhether(lua_State* lua, const void* thing) {
    thing ? lua_pushlightuserdata(lua, const_cast<void*>(thing)) : lua_pushnil(lua);
    return 1;
}
SCRIPT_NAMESPACE(VorlanTools)
    .Raw("GetVorlanGame", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetVorlanGame()); })
    .Raw("GetFrame", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetFrame()); })
    .Raw("GetFrameVerified", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetFrameVerified()); })
    .Function("GetAvatars", &GetAvatars);

} // namespace client
