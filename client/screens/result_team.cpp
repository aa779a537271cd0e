// The team on the result screen: its heroes and statistics.
#include <algorithm>
#include <cmath>

#include "client/effects/render_texture_inst.h"
#include "client/framework/content_ticks.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/screens/result_control.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/drag_model_control.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "common/enum_names.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/tables/birth_config.h"

namespace client {

using common::Format, engine::Object;

COMPONENT(UIResultRoleItem, engine::Component, dragModelControl, renderTextureInst, nameText, podium,
          OnClickAddFriendBtn, OnClickLikeBtn)
COMPONENT(UIResultRoleControl, engine::Component, teamSize, besideOne, besideTeam, leftRoleItem2, leftRoleItem,
          selfRoleItem, rightRoleItem, rightRoleItem2)
COMPONENT(UIResultStatisticsItem, engine::Component, card, face, playerText, killText, harmText, liveTimeText,
          treatText, scoreText, fruitScoreText, sufferHarmText, selfColor, otherColor)
COMPONENT(UIResultStatisticsControl, engine::Component, content, item, statisticsData, header, container, OnClickBgImg)

// --- Heroes

void UIResultRoleItem::SetRoleModelNode(Object& node) {
    dragModelControl->SetRotationNode(FindChild(&node, "RotationNode", true), FindChild(&node, "ModelContent", true));
    Object* eye = FindChild(&node, "Camera", true);
    if (eye) renderTextureInst->SetRenderCamera(eye->Get<engine::Camera>());
}
void UIResultRoleItem::InitItem(const BattlePlayerResult& data) {
    Object* place = nameText->Owner().Parent();
    SetShown(podium, data.AvatarId != 0);
    if (data.AvatarId == 0) return place->SetActive(false);
    place->SetActive(true);
    dragModelControl->UpdateModel(data.AvatarId, data.SkinId, false, false);
    nameText->text = data.Name;
}

void UIResultRoleControl::InitModelNode() {
    if (m_modelNode) return;
    m_modelNode = ResManager::Instance().InstantiateSync(ModelPath);
    if (!m_modelNode) return;
    auto bind = [this](const engine::Ref<UIResultRoleItem>& slot, const char* name, bool show) {
        Object* place = slot ? FindChild(m_modelNode.Get(), name, true) : nullptr;
        if (!place) return;
        if (show) place->SetActive(true);
        slot->SetRoleModelNode(*place);
    };
    bind(leftRoleItem, "LeftHero", false);
    bind(selfRoleItem, "SelfHero", false);
    bind(rightRoleItem, "RightHero", false);
    bind(leftRoleItem2, "LeftHero2", true);
    bind(rightRoleItem2, "RightHero2", true);
}
void UIResultRoleControl::OnDestroy() {
    if (!m_modelNode) return;
    UIManager::Instance().Close(m_modelNode.Get());
    ResManager::Instance().ReleaseAsset(ModelPath);
}

void UIResultRoleControl::InitData(int32_t tempCount) {
    InitModelNode();
    m_roles = BattleResultData::GetTeamResults();
    if (m_roles.empty()) {
        if (tempCount > 0) teamSize = tempCount;
        const int32_t heroes[] = {GameData::AvatarId(), 1001, 1001, 1008, 1006};
        for (int32_t i = 0; i < teamSize; ++i) {
            BattlePlayerResult& role = m_roles.emplace_back();
            role.Id = GameData::UserId();
            role.Name = GameData::UserName();
            role.AvatarId = i < 5 ? heroes[i] : GameData::AvatarId();
        }
    }
    UpdateTeam(m_roles);
}

void UIResultRoleControl::UpdateTeam(const std::vector<BattlePlayerResult>& items) {
    const auto count = int32_t(items.size());
    const auto found = std::ranges::find(items, GameData::UserId(), &BattlePlayerResult::Id);
    int32_t self = found == items.end() ? -1 : int32_t(found - items.begin());
    if (self < 0 && count == 5) self = 4;
    auto mate = [&](int32_t offset, int32_t minCount) { // -1: smaller teams leave the place empty
        return self >= 0 && count >= minCount ? (self + count + offset) % count : -1;
    };
    const std::pair<engine::Ref<UIResultRoleItem>, int32_t> places[] = {{leftRoleItem2, mate(-2, 5)},
                                                                        {leftRoleItem, mate(-1, 3)},
                                                                        {selfRoleItem, self},
                                                                        {rightRoleItem, mate(1, 2)},
                                                                        {rightRoleItem2, mate(2, 4)}};
    for (const auto& [slot, index] : places)
        if (slot) slot->InitItem(index < 0 ? BattlePlayerResult() : items[index]);
    FitIn();
}

// Centers the visible heroes in the free width, scaled down if necessary.
void UIResultRoleControl::FitIn() {
    float from = 0, to = 0;
    int heroes = 0;
    for (const auto& slot : {leftRoleItem2, leftRoleItem, selfRoleItem, rightRoleItem, rightRoleItem2}) {
        if (!slot || !slot->podium || !slot->podium->IsActive()) continue;
        const engine::Rect& rect = *slot->Owner().Rect;
        from = std::min(from, rect.Position.x - rect.SizeDelta.x / 2);
        to = std::max(to, rect.Position.x + rect.SizeDelta.x / 2);
        ++heroes;
    }
    if (heroes == 0 || !Owner().Rect || !Owner().Parent()) return;
    const glm::vec2 beside = heroes == 1 ? besideOne : besideTeam;
    const float room = engine::SizeOf(*Owner().Parent()).x - beside.x - beside.y;
    const float scale = std::min(1.f, room / (to - from));
    Owner().Scale = glm::vec3(scale);
    Owner().Rect->Position.x = (beside.x - beside.y) / 2 - (from + to) / 2 * scale;
}

// --- Statistics

void UIResultStatisticsControl::InitData() {
    for (Object* column : header->Children()) column->SetActive(false);
    const std::string mode = ToText(sim::BirthConfig::GameModel1);
    const auto found = std::ranges::find(statisticsData, mode, &StatisticsData::name);
    const StatisticsData& chosen = found == statisticsData.end() ? statisticsData.at(0) : *found;
    for (const auto& column : chosen.headers) column->SetActive(true);
    const std::vector<Object*> old(content->Children().begin(), content->Children().end());
    for (auto row = old.rbegin(); row != old.rend(); ++row) (*row)->Destroy();
    for (const BattlePlayerResult& player : BattleResultData::GetTeamResults())
        engine::Instantiate(item->Owner(), content.Get())
            .Get<UIResultStatisticsItem>()
            ->InitItem(player, chosen.headers);
}
void UIResultStatisticsControl::OnClickBgImg() {
    Hide(Owner(), [panel = engine::Ref<Object>(&Owner())] {
        if (panel) panel->SetActive(false);
    });
}

void UIResultStatisticsItem::InitItem(const BattlePlayerResult& data, const std::vector<engine::Ref<Object>>& headers) {
    const auto columns = Owner().Children();
    for (Object* column : columns) column->SetActive(false);
    for (const auto& head : headers)
        if (const auto index = size_t(head->SiblingIndex()); index < columns.size()) columns[index]->SetActive(true);
    Owner().SetActive(true);
    const bool isOwn = data.Id == GameData::UserId();
    if (card) card->sprite = isOwn ? "CardOn" : "Card";
    const engine::Color color = isOwn ? selfColor : otherColor;
    playerText->color = color;
    for (const auto& text : {killText, harmText, liveTimeText, treatText, scoreText})
        if (text) text->color = color;
    constexpr int32_t Head = 0;
    if (face && data.AvatarId != 0)
        SetSprite(*face, AvatarAssetConfig::Instance().GetAvatarSprite(data.AvatarId, Head));
    InitName(data);
    ShowFigures(data);
}
// The player left before the team was out: teammates who still fight have neither a time nor a rank.
static bool StillFights(const BattlePlayerResult& data) { return data.SurviveTime == 0 && data.SelfRank == 0; }

void UIResultStatisticsItem::ShowFigures(const BattlePlayerResult& data) {
    auto fill = [](const engine::Ref<engine::Text>& text, int32_t value) {
        if (text) text->text = Format("{0}", value);
    };
    fill(killText, data.KillNum);
    fill(harmText, data.TotalHarmVal);
    fill(treatText, data.Cure);
    fill(fruitScoreText, data.PickNum);
    fill(sufferHarmText, data.Bear);
    const int seconds = data.SurviveTime / ContentTicks;
    if (liveTimeText)
        liveTimeText->text = StillFights(data) ? "-" : Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60);
    if (scoreText) InitScore(data);
}
void UIResultStatisticsItem::InitName(const BattlePlayerResult& data) {
    if (data.Name.empty() && data.AvatarId)
        playerText->SetTextKey(AvatarAssetConfig::GetData(data.AvatarId).nameKey);
    else
        playerText->SetText(data.Name);
}
void UIResultStatisticsItem::InitScore(const BattlePlayerResult& data) {
    const float score =
        sim::BirthConfig::GameModel1 == sim::GameModel::Versus
            ? BattleResultData::CalcFruitScore(data.KillNum, data.TotalHarmVal, data.Cure, data.Bear, data.PickNum)
            : float(GameModeAssetConfig::GetScore(BattleMatchData::LastModeData.id, 0, data.KillNum, data.SurviveTime,
                                                  data.TeamRank != 0 ? data.TeamRank : data.SelfRank)
                        .first);
    scoreText->text = StillFights(data) ? "-" : Format("{0}", int64_t(std::floor(score)));
}

} // namespace client
