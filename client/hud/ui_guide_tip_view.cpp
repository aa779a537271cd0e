#include "client/hud/ui_guide_tip_view.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/net/battle_match_data.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/map_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/squad_flag_system.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using glm::vec2;
using sim::PropType, sim::WeaponConfig, sim::WeaponUtils::Weapon;

COMPONENT(UIGuideTipView, engine::Component, minShowTime, maxShowTime, maxCount, node, textNode, text, pickWeaponTipId,
          weaponTipId, weaponTipDistance, bloodTipId, bloodTipDistance, gunSoundTipId, poisonTipId, poisonTipDistance,
          team1TipId, team5TipId)

static void Raise(int32_t id) { GameEvent::DispatchEvent("GuideTip", {id}); }

void UIGuideTipView::OnAwake() {
    using lockstep::SimEventDispatcher::Subscribe;
    GameEvent::RegEvent("GuideTip", this,
                        [this](const GameEvent::Args& args) { OnGuideTipEvent(args.at(0).As<int32_t>()); });
    GameEvent::RegEvent("GunSoundTip", this, [this](const GameEvent::Args&) {
        // The hint refers to the minimap.
        if (gunSoundTipId != 0 && BattleMatchData::MapData().HasMin()) Raise(gunSoundTipId);
    });
    Subscribe<sim::EventOnTip>(this, [this](sim::EventOnTip& e) {
        if (e.Entity == CameraFollow::Self()) OnGuideTipEvent(e.tipId);
    });
    Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& e) { CheckSquads(e.Game()); });
}
void UIGuideTipView::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}
void UIGuideTipView::OnEnable() {
    m_cacheIds.clear();
    m_maxDict.clear();
    m_currentId = 0;
    m_currentStartTime = 0;
    m_lastTeamNum = 22;
    SetShown(node, false);
    SetShown(textNode, false);
}

// --- The queue

// Whether the hint was shown more than maxValue times in this battle. A maxValue of 0 means no limit.
bool UIGuideTipView::IsUsedUp(int32_t id) const {
    const int32_t limit = BattleAssetConfig::GetTipData(id).maxValue;
    const auto shown = m_maxDict.find(id);
    return limit > 0 && shown != m_maxDict.end() && shown->second > limit;
}
void UIGuideTipView::OnGuideTipEvent(int32_t id) {
    if (id == 0 || id == m_currentId || int32_t(m_cacheIds.size()) >= maxCount || IsUsedUp(id) ||
        std::ranges::count(m_cacheIds, id))
        return;
    m_cacheIds.push_back(id);
}

void UIGuideTipView::OnFrame() {
    const int64_t passed = TimeUtils::PassedTime() - m_currentStartTime;
    if (!m_cacheIds.empty()) {
        if (m_currentId == 0 || passed >= minShowTime) ShowNext();
    } else if (m_currentId != 0 && passed >= maxShowTime) {
        SetShown(textNode, false);
        SetShown(node, false);
        m_currentId = 0;
        m_currentStartTime = 0;
    }
    RunChecks();
}
void UIGuideTipView::ShowNext() {
    m_currentId = m_cacheIds.front();
    m_cacheIds.erase(m_cacheIds.begin());
    m_currentStartTime = TimeUtils::PassedTime();
    ++m_maxDict[m_currentId];
    SetShown(textNode, false); // restarts its animation
    SetShown(node, true);
    SetShown(textNode, true);
    text->SetTextKey(BattleAssetConfig::GetTipData(m_currentId).key);
}

// --- Checks of the hero's surroundings

UIGuideTipView::Check UIGuideTipView::CanCheck(int32_t id) const {
    if (!m_cacheIds.empty() || id == 0 || id == m_currentId || IsUsedUp(id) ||
        TimeUtils::PassedTime() - m_currentStartTime < minShowTime)
        return Check::Skip;
    return FindScene() ? Check::Evaluate : Check::SkipAll;
}
std::optional<UIGuideTipView::Scene> UIGuideTipView::FindScene() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() == sim::GameStatus::UnInit || frame->GameStatus() == sim::GameStatus::End)
        return {};
    const lockstep::EntityHandle self = CameraFollow::Self();
    const RoomData* data = frame->Exists(self) ? RoomData::GetData(self) : nullptr;
    if (!data || data->State == sim::CombatState::Death) return {};
    return Scene{*frame, *data};
}
void UIGuideTipView::RunChecks() {
    if (sim::BirthConfig::GameModel1 == sim::GameModel::Challenge) return; // challenges have texts of their own
    const struct {
        int32_t Id;
        bool (UIGuideTipView::*IsDue)(const Scene&) const;
    } checks[] = {{poisonTipId, &UIGuideTipView::CheckPoison},
                  {pickWeaponTipId, &UIGuideTipView::CheckBetterWeapon},
                  {weaponTipId, &UIGuideTipView::CheckWeapon},
                  {bloodTipId, &UIGuideTipView::CheckHealing}};
    for (const auto& check : checks) {
        const Check state = CanCheck(check.Id);
        if (state == Check::SkipAll) return;
        if (state == Check::Skip || !(this->*check.IsDue)(*FindScene())) continue;
        return Raise(check.Id);
    }
}

static float Distance(const RoomData& self, vec2 point) {
    return glm::distance(vec2(ToFloat(self.Point.X), ToFloat(self.Point.Z)), point);
}
bool UIGuideTipView::CheckPoison(const Scene& scene) const {
    const lockstep::EntityHandle entity = scene.Frame.Global()->PoisonCircleEntity;
    const auto* circle = scene.Frame.TryGet<sim::PoisonCircle>(entity);
    const auto* pose = circle ? scene.Frame.TryGet<lockstep::Pose3D>(entity) : nullptr;
    if (!pose) return false;
    const float distance = Distance(scene.Self, {ToFloat(pose->Position.X), ToFloat(pose->Position.Z)});
    const float radius = ToFloat(circle->CurrRadius);
    return distance <= radius && distance >= radius - poisonTipDistance;
}
bool UIGuideTipView::CheckBetterWeapon(const Scene& scene) const {
    const int32_t first = Weapon(scene.Frame, scene.Self.Entity, 1).WeaponId;
    const int32_t second = Weapon(scene.Frame, scene.Self.Entity, 2).WeaponId;
    if (first == 0 || second == 0) return false;
    auto isNoBetter = [](const sim::WeaponData& found, int32_t held) {
        const sim::WeaponData& own = WeaponConfig::GetData(held);
        return own.KId == found.KId && own.KLevel >= found.KLevel;
    };
    return std::ranges::any_of(UIPickPropControl::PickList, [&](const sim::AutoPickPropData& prop) {
        if (!prop.PropData || prop.PropData->PropType != PropType::Weapon) return false;
        const sim::WeaponData& found = WeaponConfig::GetData(prop.PropData->Id);
        return !isNoBetter(found, first) && !isNoBetter(found, second);
    });
}
bool UIGuideTipView::CheckWeapon(const Scene& scene) const {
    for (const int32_t slot : {1, 2})
        if (Weapon(scene.Frame, scene.Self.Entity, slot).WeaponId != 0) return false;
    return IsPropNear(scene, PropType::Weapon, weaponTipDistance);
}
bool UIGuideTipView::CheckHealing(const Scene& scene) const {
    if (sim::BirthConfig::GameModel1 == sim::GameModel::Reward) return false; // which has no button for it
    const auto* store = scene.Frame.TryGet<sim::ReplenishBlood>(scene.Self.Entity);
    return (!store || store->BloodVolume <= 0) && IsPropNear(scene, PropType::BloodBottleVolume, bloodTipDistance);
}
bool UIGuideTipView::IsPropNear(const Scene& scene, PropType type, float distance) {
    for (const auto& nodes : sim::FrameExtensions::AllPropNode(scene.Frame))
        for (auto&& [key, node] : nodes) {
            if (node.NodeId == 0 || Distance(scene.Self, ToScene(node.Vector2)) > distance) continue;
            const sim::PropBox* box = sim::FrameExtensions::GetPropBox(scene.Frame, node.PropBoxInstId);
            if (node.PropBoxInstId != 0 && !(box && box->CanPick)) continue; // the content of closed boxes is hidden
            for (const sim::PropInst& prop : scene.Frame.Resolve(node.Props))
                if (const sim::PropData* data = sim::PropConfig::TryGet(prop.PropId); data && data->PropType == type)
                    return true;
        }
    return false;
}

void UIGuideTipView::CheckSquads(const lockstep::SimGame& game) {
    if (sim::BirthConfig::GameModel1 != sim::GameModel::Battle) return; // in other modes players respawn
    const int32_t count = sim::SquadFlagSystem::SurvivalTeamCount(VorlanTools::FrameOf(game));
    if (count == m_lastTeamNum) return;
    m_lastTeamNum = count;
    const int32_t id = count == 6 ? team5TipId : count == 2 ? team1TipId : 0;
    if (id < 1) return;
    m_cacheIds.clear();
    Raise(id);
}

} // namespace client
