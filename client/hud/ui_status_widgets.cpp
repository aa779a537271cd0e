#include "client/hud/ui_status_widgets.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/framework/engine_object_extend.h"
#include "client/net/battle_match_data.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/challenge_config.h"

namespace client {

COMPONENT(UIOnlineView, engine::Component, node)
COMPONENT(UIPlayerNumInfo, SimViewCallbacks, node, killNumText, liveNumText)
COMPONENT(UIProgressItem, engine::Component, fillImg)

void UIOnlineView::OnEnable() { SetShown(node, !BattleMatchData::IsLocal()); }

void UIPlayerNumInfo::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetShown(node, false);
}
void UIPlayerNumInfo::OnUpdateView(sim::Frame& frame) {
    const sim::GameModel mode = sim::BirthConfig::GameModel1;
    const bool isShown =
        mode == sim::GameModel::Battle || (mode == sim::GameModel::Challenge && sim::ChallengeConfig::ShowKillNum);
    SetShown(node, isShown);
    if (!isShown) return;
    int32_t alive = 0;
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
        alive += fsm && fsm->State != sim::CombatState::Death;
    }
    if (alive != m_displayAvatarNum) liveNumText->text = std::to_string(m_displayAvatarNum = alive);
    const auto* kda = frame.TryGet<sim::KdaRecord>(CameraFollow::Self());
    if (kda && kda->CurrData.KillNum != m_displayKillCount)
        killNumText->text = std::to_string(m_displayKillCount = kda->CurrData.KillNum);
}

void UIProgressItem::UpdateData(sim::Frame& frame, lockstep::EntityHandle entity) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    int32_t total = 0, value = 0;
    const bool isRunning = !(fsm && fsm->IsDeath) && sim::ParamUtils::GetTime(frame, entity, total, value);
    SetShown(&Owner(), isRunning);
    if (isRunning && total > 0) fillImg->fillAmount = std::clamp(float(value) / float(total), 0.f, 1.f);
}

} // namespace client
