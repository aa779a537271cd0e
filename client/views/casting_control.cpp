#include "client/views/casting_control.h"

#include <map>

#include "client/bridge/battle_state.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/effects/effect_controller.h"
#include "client/framework/object_tools.h"
#include "client/views/info_widgets.h"
#include "common/lifetimes.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "sim/model/casting.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using engine::Ref;

COMPONENT(CastingControl, SimViewCallbacks)
COMPONENT(UIEntityRemoveView, engine::Component, blastAn, blastAudio, effectId)
COMPONENT(RemoveOnPlay, engine::Component)

static Ref<CastingControl> s_castingControl;
// By the casting's id.
static auto& s_castingViews = common::PerGame<std::map<int32_t, Ref<UICastingInfo>>>();

void CastingControl::Show() {
    if (!s_castingControl) ObjectTools::AddGameObject(Path, nullptr, true);
    if (s_castingControl) s_castingControl->Owner().SetActive(true);
}
void CastingControl::Hide() {
    if (s_castingControl) s_castingControl->Owner().SetActive(false);
}
void CastingControl::OnAwake() { s_castingControl = this; }
static void RecycleCastingViews() {
    for (auto& [id, info] : s_castingViews)
        if (info && info->Owner().IsActive()) UICastingInfo::RecycleInfo(info);
    s_castingViews.clear();
}
void CastingControl::OnEnable() {
    RecycleCastingViews();
    SimViewCallbacks::OnEnable();
}
void CastingControl::OnGameResync(SimGame&) { RecycleCastingViews(); } // another casting may have the same id
void CastingControl::OnUpdateView(sim::Frame& frame) {
    for (auto&& [id, casting] : frame.Resolve(frame.Global()->CastingDict)) {
        if (s_castingViews.contains(id)) continue;
        Ref<UICastingInfo> info = UICastingInfo::GetInfo();
        info->InitData(casting.Id, ToScene(casting.Pos));
        info->Owner().SetActive(true);
        s_castingViews[id] = info;
    }
}

// --- Removed map objects

void UIEntityRemoveView::OnEnable() {
    GameEvent::RegEvent("DisableMapEntityInstance", this, [this](const auto& args) { OnDisableMapEntity(args); });
}
void UIEntityRemoveView::OnDisable() { GameEvent::UnRegAllEvent(this); }

// Whether a removal is shown: not while the map is being set up.
bool UIEntityRemoveView::IsTime() const {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !BattleState::IsLoadEnd) return false;
    switch (frame->GameStatus()) {
    case sim::GameStatus::Matching:
    case sim::GameStatus::Waiting:
    case sim::GameStatus::Gaming:
        return true;
    case sim::GameStatus::BanInteracting:
        return frame->Number() - frame->Global()->GameBanInteractTick > sim::BirthConfig::BanWaitTime1;
    default:
        return false;
    }
}

void UIEntityRemoveView::OnDisableMapEntity(const GameEvent::Args& args) {
    if (!m_entityRef) {
        const EntityViewBase* view = Owner().Get<EntityViewBase>();
        if (!view && Owner().Parent()) view = Owner().Parent()->GetBelow<EntityViewBase>();
        if (!view) return;
        m_entityRef = view->EntityHandle;
    }
    if (args.empty() || args[0].As<common::Value::Handle>().Raw != m_entityRef.Raw() || !IsTime()) return;
    if (auto* animation = blastAn ? blastAn->Get<engine::Animation>() : nullptr; animation && !animation->IsPlaying()) {
        blastAn->SetActive(true);
        animation->Play();
    }
    if (blastAudio && !blastAudio->IsPlaying) {
        blastAudio->Owner().SetActive(true);
        AudioManager::Instance().PlaySound(*blastAudio);
    }
    if (effectId == 0) return;
    const lockstep::EntityHandle circle = VorlanTools::GetFrameVerified()->Global()->PoisonCircleEntity;
    if (!m_effectController)
        if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(circle))
            m_effectController = view->Owner().GetBelow<EffectController>(engine::Which::All);
    if (!m_effectController) return;
    sim::EffectInst inst;
    inst.EffectId = effectId;
    inst.SrcInstId = 1;
    inst.Position = ToSim(Owner().WorldPosition());
    m_effectController->AutoEffectAsync(circle, inst, 0, {});
}

} // namespace client
