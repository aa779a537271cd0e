#include "client/bridge/battle_state.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/app/input.h"
#include "engine/render/particles.h"
#include "engine/scene/routines.h"
#include "engine/scene/scene.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

// The texts of a challenge: its introduction, one text box after the other, a demo animation, and the current task.
namespace client {

// --- The task

void UINewbieControl::ShowProgress(int32_t cur, int32_t total) { m_steps.Show(cur, total); }
void UINewbieControl::ShowGuides(bool isOn) {
    if (const Object* guides = engine::Scene::Find("Guides"))
        for (Object* arrows : guides->Children()) arrows->SetActive(isOn);
}
void UINewbieControl::UpdateProgressText(int32_t textId, int32_t mainId, int32_t param1, int32_t param2) {
    if (textId == 0) return SetShown(progressRect, false);
    const NewbieAssetConfig& table = NewbieAssetConfig::Instance();
    progressText1->SetTextKey(table.GetTargetData(textId).txt2Key);
    progressText3->SetTextKey(table.GetTargetData(mainId).txt2Key);
    progressText2->text = common::Format("({0}/{1})", param1, param2);
    SetShown(progressRect, true);
    m_steps.FitWidth();
}
void UINewbieControl::PlayTextFx() {
    const Object& text = progressText2->Owner();
    engine::LayOut(*progressRect);
    progressTextFx->Scale.x = progressTextFx->Scale.z =
        text.Parent()->IsActive() ? (text.Rect->Position.x + 20) * 1.5f : 0;
    for (auto* animation : progressTextFx->AllBelow<engine::Animation>()) {
        animation->Rewind();
        animation->Play();
    }
    for (auto* sparks : progressTextFx->AllBelow<engine::ParticleSystem>()) sparks->Play();
}

// --- Texts

void UINewbieControl::OnNewbieTxtEvent(int32_t textId) {
    m_nextText = textId;
    ShowNextText();
}
// Waits until the battle is loaded and the player has closed the introduction.
void UINewbieControl::ShowNextText() {
    const bool isLoading = !tipText->targetOverrideSorting;
    if (!m_nextText || isLoading || (mask && mask->IsActive())) return;
    UINewbieTextControl::ShowAt(Owner(), *std::exchange(m_nextText, {}), {}, false);
}
void UINewbieControl::OnNewbieTxt2Event(int32_t textId) {
    SetShown(tip2Node, textId > 0);
    if (textId > 0) tip2TextNode->SetTextKey(NewbieAssetConfig::Instance().GetTargetData(textId).txt2Key);
}

// The NPC nearest to a place, as one that spawned there may have moved since. A null handle if none is near.
static lockstep::EntityHandle MonsterAt(glm::vec3 place) {
    lockstep::EntityHandle found;
    float distance = 8;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return found;
    for (auto [entity, npc] : frame->All<sim::Npc>()) {
        const float away = glm::distance(ToScene(frame->Get<lockstep::Pose3D>(entity).Position), place);
        if (away < distance) {
            distance = away;
            found = entity;
        }
    }
    return found;
}
static bool IsAlive(lockstep::EntityHandle monster) { // not while it falls
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* body = frame ? frame->TryGet<sim::Damageable>(monster) : nullptr;
    return body && body->Health > 0;
}
// Shows the text when the NPC at that place is in sight, if there is one.
common::Routine UINewbieControl::PointAt(glm::vec3 place, int32_t textKey) {
    constexpr float Birth = 0.7f;  // seconds until a newly spawned NPC is visible
    constexpr float Middle = 0.7f; // height of the NPC's middle above the ground, in world units
    constexpr float Edge = 150;    // width of the screen's edges, where controls cover the ground, in UI units
    co_await common::Seconds(Birth);
    const lockstep::EntityHandle monster = MonsterAt(place);
    const auto middle = [place, monster] {
        const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(monster);
        return (view ? view->Owner().Position : place) + glm::vec3(0, Middle, 0);
    };
    co_await common::Until([&] {
        const auto point = UIViewTools::WordToViewPoint(middle());
        return !IsAlive(monster) || (point && !UIViewTools::LimitV2(Owner(), *point, Edge).IsCorrected);
    });
    if (monster != lockstep::EntityHandle() && !IsAlive(monster)) co_return; // killed before
    UINewbieTextControl::ShowAt(middle, textKey);
}
void UINewbieControl::OnHighLightWorldPos(lockstep::FixedVector3 pos, int32_t textKey) {
    engine::StartRoutine(*this, PointAt(ToScene(pos), textKey));
}

// --- Demo animation and introduction

// The animation explains the touch controls, so mouse players skip it.
void UINewbieControl::ShowFilm(bool isOpen) {
    if (isOpen && !engine::Input::UsesTouch()) return LocalCommand::SendGameEventCommand(ShowDemoKey, true);
    SetShown(demoNode, isOpen);
}
void UINewbieControl::OnDemoClick() {
    const auto* animation = demoNode->GetBelow<engine::Animation>();
    if (animation && animation->IsPlaying()) return;
    SetShown(demoNode, false);
    LocalCommand::SendGameEventCommand(ShowDemoKey, true);
}
void UINewbieControl::SetLevelInfo(int32_t levelId) {
    const ChallengeLevelData level = ChallengeLevelConfig::Instance().GetChallengeLevelByLevelID(levelId);
    if (level.levelID != levelId) return;
    title->text = level.name;
    desc->text = level.inGameDescription;
    SetSprite(*img, ResManager::Instance().LoadAssetSync(level.imageInside));
    win->text = level.winCondition;
    lose->text = level.loseCondition;
    SetShown(mask, true);
    BattleState::IsIntroduced = true;
}
void UINewbieControl::OnMaskClick() {
    SetShown(mask, false);
    BattleState::IsIntroduced = false;
    LocalCommand::SendGameEventCommand("Begin", true);
    ShowNextText();
}

} // namespace client
