#include "client/screens/birth_map.h"

#include <algorithm>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/camera_animation.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/net/battle_match_data.h"
#include "client/screens/ui_set.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/map_asset_config.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/sim_game.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using engine::Object, engine::Ref;
using sim::BirthConfig;

COMPONENT(UIBirthInfoControl, SimViewCallbacks, matchNode)
COMPONENT(UIBirthControl, SimViewCallbacks, node, otherItem, selfItem, mapImage, icon, showMapTick, startOffset,
          moveTime, curveXIndex, curveYIndex, curveZIndex)
COMPONENT(UIBirthItem, SimViewCallbacks, singleNode, teamNode)
COMPONENT(BirthPoint, engine::Component, uiV2)
COMPONENT(UIBanTime, engine::Component, node, timeText)

// --- The panel

static auto& s_infoIsShow = common::PerBattle<bool>();

void UIBirthInfoControl::Show() {
    if (Find() && Find()->Owner().IsActive()) return;
    BattlePanel::Show();
    s_infoIsShow = true;
    UpdateNode();
}
void UIBirthInfoControl::Hide() {
    if (std::exchange(s_infoIsShow, false) && Find()) SetActiveAnim(Find()->Owner(), false);
}
void UIBirthInfoControl::UpdateNode() {
    if (Find() && Find()->Owner().IsActive()) Find()->Owner().MoveToFront();
}
void UIBirthInfoControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetShown(matchNode, false);
}
void UIBirthInfoControl::OnUpdateView(sim::Frame& frame) {
    using namespace sim::FrameExtensions;
    const bool isEarly = InBanInteracting(frame) && sim::FrameExtensions::BanTicks(frame) < BirthConfig::BanWaitTime1;
    if (!InMatching(frame) && !InWaiting(frame) && !isEarly) {
        Hide();
        return UIBirthControl::Hide();
    }
    isEarly ? UIBirthControl::Show() : UIBirthControl::Hide();
    SetShown(matchNode, InMatching(frame));
}

// --- The map

static auto& s_birthIsShow = common::PerBattle<bool>();

std::string UIBirthControl::Path() {
    const MapAssetData& data = BattleMatchData::MapData();
    return data.HasBirth() ? data.birthNode.Path : "";
}
void UIBirthControl::Show() {
    if (Path().empty() || (Find() && Find()->Owner().IsActive())) return;
    BattlePanel::Show();
    s_birthIsShow = true;
    UIBirthInfoControl::UpdateNode();
    Panels::Map.Hide();
    Panels::Knapsack.Hide();
    UISet::Hide();
}
void UIBirthControl::Hide() {
    if (std::exchange(s_birthIsShow, false) && Find()) SetActiveAnim(Find()->Owner(), false);
}

void UIBirthControl::OnAwake() {
    if (mapImage) mapImage->sprite = BattleMatchData::MapData().sprite.Path;
}
void UIBirthControl::OnDestroy() { BattleState::BarsShow = true; }
void UIBirthControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetShown(selfItem, false);
}

void UIBirthControl::OnUpdateView(sim::Frame& frame) {
    BattleState::IsCovered =
        sim::FrameExtensions::InBanInteracting(frame) && sim::FrameExtensions::BanTicks(frame) < showMapTick;
    if (BattleState::IsCovered) {
        SetShown(node, true);
        return PlaceMarkers(frame);
    }
    if (!node || !node->IsActive() || DuvNode::InDisabling(node.Get())) return;
    DuvNode::Disable(node.Get(), [node = node] { SetShown(node, false); });
    PlayMoveAnimation();
}

static void Place(Object& marker, int32_t group) {
    marker.Rect->Position = ToScene(BirthConfig::GetData(group).UIPoint);
}

void UIBirthControl::PlaceMarkers(sim::Frame& frame) {
    constexpr int32_t MapSprite = 3;
    const auto* own = frame.TryGet<sim::Avatar>(CameraFollow::Followed());
    const int32_t self = own ? own->BirthId : 0;
    SetShown(selfItem, own != nullptr);
    if (own) {
        SetSprite(*icon, AvatarAssetConfig::Instance().GetAvatarSprite(own->AvatarId, MapSprite));
        Place(*selfItem, self);
    }
    std::vector<int32_t> others;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (avatar->BirthId != 0 && avatar->BirthId != self && std::ranges::count(others, avatar->BirthId) == 0)
            others.push_back(avatar->BirthId);
    SetShown(otherItem, false);
    while (m_otherItems.size() < others.size())
        m_otherItems.emplace_back(&engine::Instantiate(*otherItem, otherItem->Parent()));
    for (size_t i = 0; i < m_otherItems.size(); ++i) {
        SetShown(m_otherItems[i], i < others.size());
        if (i < others.size()) Place(*m_otherItems[i], others[i]);
    }
    selfItem->MoveToFront();
}

// Moves the camera from above down to the hero.
void UIBirthControl::PlayMoveAnimation(std::function<void()> callback) {
    if (!CameraFollow::Instance || !CameraAnimation::Instance) return;
    auto end = [follow = CameraFollow::Instance] { return follow ? follow->PlaceOverSelf() : glm::vec3(0); };
    BattleState::BarsShow = false;
    CameraAnimation::Instance->DoMove(end() + startOffset, end, moveTime, curveXIndex, curveYIndex, curveZIndex,
                                      [callback = std::move(callback)] {
                                          BattleState::BarsShow = true;
                                          if (callback) callback();
                                      });
}

// --- Small components

void UIBirthItem::Show(bool single, bool team) {
    SetShown(singleNode, single);
    SetShown(teamNode, team);
}
void UIBirthItem::OnEnable() {
    SimViewCallbacks::OnEnable();
    Show(false, false);
}
void UIBirthItem::OnDisable() {
    SimViewCallbacks::OnDisable();
    Show(false, false);
}
void UIBirthItem::OnUpdateView(sim::Frame& frame) {
    const bool isSingle = frame.TeamPlayerNum() < 2;
    Show(isSingle, !isSingle);
}

static void AddPlaces(const Object& mark, std::vector<lockstep::FixedVector2>& list) {
    const glm::vec3 at = mark.WorldPosition();
    list.push_back(ToSim(glm::vec2(at.x, at.z)));
    for (const Object* child : mark.Children()) AddPlaces(*child, list);
}
void BirthPoint::UpdatePoints(std::vector<lockstep::FixedVector2>& list) const {
    std::vector<lockstep::FixedVector2> all;
    AddPlaces(Owner(), all);
    list.insert(list.end(), all.begin() + (all.size() > 1), all.end());
}

void UIBanTime::OnFrame() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const bool isDue = frame && frame->GameStatus() == sim::GameStatus::BanInteracting;
    SetShown(node, isDue);
    if (!isDue) return;
    const int32_t perSecond = std::max(sim::PrototypeConfig::UpdateFPS(), 1);
    const int32_t left = std::max(0, BirthConfig::BanInteractTime1 - sim::FrameExtensions::BanTicks(*frame));
    const int32_t seconds = (left + perSecond - 1) / perSecond;
    if (seconds == m_time) return;
    m_time = seconds;
    timeText->text = GetNumStr(seconds);
}

} // namespace client
