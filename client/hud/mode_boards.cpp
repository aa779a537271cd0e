#include "client/bridge/sim_view_callbacks.h"
#include "client/hud/marks.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_versus_info.h"
#include "client/tables/map_asset_config.h"
#include "engine/reflect/register.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/frame.h"

namespace client {

// Keeps the boards of the modes up to date; each shows itself in its own mode only. Some maps have no minimap.
struct ModeBoards : SimViewCallbacks {
    Ref<UIRewardInfoControl> reward;
    Ref<UIVersusInfo> versus;
    Ref<Object> map;
    void OnUpdateView(SimGame& game) override {
        auto& frame = static_cast<sim::Frame&>(*(game.PredictedFrame() ? game.PredictedFrame() : game.VerifiedFrame()));
        Marks::Show(map, MapAssetConfig::MapData().HasMin());
        if (reward) reward->UpdateRewardInfo(frame);
        if (versus) versus->OnUpdate(frame);
    }
};
COMPONENT(ModeBoards, SimViewCallbacks, reward, versus, map)

} // namespace client
