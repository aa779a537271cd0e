#include "client/hud/ui_player_info.h"

#include <algorithm>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/hud/shoot_text.h"
#include "client/hud/ui_health_view.h"
#include "client/hud/ui_status_widgets.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/fruit_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using sim::CombatState, sim::GameModel;

COMPONENT(UIPlayerInfo, SimViewCallbacks, showEmoteTime, delayHideTick, foundDis, showNode, node, offsetRect, nameText,
          healthView, fallHealthView, timeProgressItem, emoteImg, injuredAn, reloadNode, reloadProgressImg, switchNode,
          eyes, eye1Node, eye2Node, rewardScore, rewardScoreText, versusStock, versusStockPrefab, find1002Node)

int32_t UIPlayerInfo::NumberOf(const sim::Frame& frame) { return frame.Number(); }

bool UIPlayerInfo::IsWaiting(const sim::Frame& frame) {
    return frame.GameStatus() == sim::GameStatus::BanInteracting &&
           frame.Number() - frame.Global()->GameBanInteractTick < sim::BirthConfig::BanWaitTime1;
}

EntityViewBase* UIPlayerInfo::View() const { return m_view.Get(); }

void UIPlayerInfo::OnAwake() {
    nameText->text.clear();
    m_widgets.Collect(Owner());
}
void UIPlayerInfo::ShowNumbers() {
    if (!m_shootText) m_shootText = Owner().GetBelow<ShootTextController>(engine::Which::All);
    if (m_shootText && m_shootText->EntityView() != m_view.Get()) m_shootText->SetEntityView(m_view.Get());
}
void UIPlayerInfo::OnEnable() {
    SimViewCallbacks::OnEnable();
    HideEmote();
    SetShown(rewardScore, sim::BirthConfig::GameModel1 == GameModel::Reward);
    SetShown(versusStock, sim::BirthConfig::GameModel1 == GameModel::Versus);
}
void UIPlayerInfo::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    SimViewCallbacks::OnDisable();
}

bool UIPlayerInfo::PointOf(glm::vec2& point) const {
    const glm::vec2 screen = engine::Screen::Size();
    const auto at = UIViewTools::WordToViewPoint(m_at + glm::vec3(0, m_height, 0), screen.x / screen.y);
    if (at) point = *at;
    return at.has_value();
}

// --- Contents

void UIPlayerInfo::UpdateHero(const sim::Avatar& avatar) {
    if (avatar.AvatarId == m_avatarId) return;
    m_avatarId = avatar.AvatarId;
    offsetRect->Rect->Position = {0, AvatarAssetConfig::GetData(m_avatarId).infoOffsetY};
}
void UIPlayerInfo::UpdateName(const std::string& name) {
    if (name == m_name) return;
    m_name = name;
    nameText->text = m_name;
    std::erase(nameText->text, '_');
}

void UIPlayerInfo::UpdateHealth(sim::Frame& frame, const sim::CombatFsm& fsm) {
    const bool isDown = fsm.State == CombatState::Fall;
    const auto* rescue = frame.TryGet<sim::AvatarBeTreated>(m_entity);
    const bool showsFall = isDown && (!rescue || rescue->CurrTreatedTick < 1);
    SetShown(healthView, !isDown);
    if (!isDown) healthView->InitEntity(m_entity, false);
    SetShown(fallHealthView, showsFall);
    if (showsFall) fallHealthView->InitEntity(m_entity, false);
}

void UIPlayerInfo::ShowEyes(bool isHidden, bool isSeen) {
    SetShown(eye1Node, isHidden);
    SetShown(eye2Node, isSeen);
    SetShown(eyes, isHidden || isSeen);
}

void UIPlayerInfo::UpdateScores(sim::Frame& frame) {
    if (rewardScore && rewardScore->IsActive())
        if (const auto* kda = frame.TryGet<sim::KdaRecord>(m_entity); kda && kda->CurrData.RewardScore != m_score)
            rewardScoreText->text = std::to_string(m_score = kda->CurrData.RewardScore);
    if (versusStock && versusStock->IsActive()) UpdateStock(frame);
}
// The fruit that the player carries: an icon and a number for each kind.
void UIPlayerInfo::UpdateStock(sim::Frame& frame) {
    const std::vector<int32_t>& fruits = sim::VersusGameConfig::FruitIDList;
    while (versusStock->Children().size() < fruits.size()) Instantiate(*versusStockPrefab, versusStock.Get());
    if (m_fruits != fruits) {
        m_fruits = fruits;
        m_counts.assign(fruits.size(), -1);
        for (size_t i = 0; i < fruits.size(); ++i)
            SetSprite(*versusStock->Children()[i]->GetBelow<engine::Image>(engine::Which::All),
                      ResManager::Instance().LoadAssetSync(FruitAssetConfig::GetAssetByID(fruits[i])));
    }
    const auto* bag = frame.TryGet<sim::Knapsack>(m_entity);
    for (size_t i = 0; i < fruits.size(); ++i) {
        const int32_t* held = bag ? frame.Resolve(bag->Fruits).TryGet(fruits[i]) : nullptr;
        const int32_t count = held ? *held : 0;
        if (count == m_counts[i]) continue;
        m_counts[i] = count;
        Object* child = versusStock->Children()[i];
        child->GetBelow<engine::Text>(engine::Which::All)->text = std::to_string(count);
        SetShown(child, count > 0);
    }
}

void UIPlayerInfo::ShowReload(int32_t ticksLeft, int32_t total) {
    constexpr int32_t MinTotal = 5;
    total = std::max(total, MinTotal);
    reloadProgressImg->fillAmount = float(total - ticksLeft) / float(total);
}

void UIPlayerInfo::UpdateFind1002() {
    const RoomData* own = RoomData::GetData(m_entity);
    const lockstep::FixedNum reach = FromFloat(foundDis);
    SetShown(find1002Node, own && std::ranges::any_of(RoomData::BeFoundList(), [&](lockstep::EntityHandle each) {
                               const RoomData* data = RoomData::GetData(each);
                               return data && data->Flag != own->Flag &&
                                      Distance(data->Point.XZ(), own->Point.XZ()) < reach;
                           }));
}

void UIPlayerInfo::PlayInjured() {
    if (injuredAn && !injuredAn->IsPlaying()) injuredAn->Play();
}

void UIPlayerInfo::ShowEmote(int32_t id) {
    if (!EmoteAssetConfig::HasEmote(id)) return; // invalid id, sent by a modified client
    const EmoteAssetData& emote = EmoteAssetConfig::GetEmote(id);
    SetShown(emoteImg, true);
    if (auto* animation = emoteImg->Owner().Get<engine::Animation>()) {
        animation->Rewind();
        animation->Play();
    }
    SetSprite(*emoteImg, ResManager::Instance().LoadAssetSync(emote.sprite));
    m_emoteTime = showEmoteTime;
}
void UIPlayerInfo::CountEmote() {
    if (m_emoteTime > 0 && (m_emoteTime -= engine::Time::Delta()) <= 0) HideEmote();
}
void UIPlayerInfo::HideEmote() { SetShown(emoteImg, false); }

} // namespace client
