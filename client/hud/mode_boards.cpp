#include "client/bridge/sim_view_callbacks.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_versus_info.h"
#include "engine/reflect/register.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/frame.h"

namespace client {

// Keeps the boards of the modes up to date; each shows itself in its own mode only.
struct ModeBoards : SimViewCallbacks {
    Ref<UIRewardInfoControl> reward;
    Ref<UIVersusInfo> versus;
    void OnUpdateView(SimGame& game) override {
        auto& frame = static_cast<sim::Frame&>(*(game.PredictedFrame() ? game.PredictedFrame() : game.VerifiedFrame()));
        if (reward) reward->UpdateRewardInfo(frame);
        if (versus) versus->OnUpdate(frame);
    }
};
COMPONENT(ModeBoards, SimViewCallbacks, reward, versus)

} // namespace client
