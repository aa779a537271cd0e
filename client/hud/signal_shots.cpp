#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/path_arrows.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_mini_map_shot_control.h"
#include "client/hud/ui_player_info.h"
#include "client/hud/ui_signal_control.h"
#include "client/tables/battle_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

// The panel of the off-screen indicators, and those for shots and gun sounds.
namespace client {

using glm::vec2, glm::vec3, lockstep::SimEventDispatcher::Subscribe;

COMPONENT(UISignalControl, engine::Component, showNode, h, gunTran, gunItem, shotTran, shotItem, showNum, footMaxNum,
          footTran, footItem, teamFootTran, teamFootItem, footRadius, footOffset, boxItem, boxMinDistance,
          boxMaxDistance, boxRadius, boxOffset, maxGameTick, poisonItem, lineCenter)

[[maybe_unused]] static const bool s_isSignalKnown =
    Panels::Add(Panels::Signal, &UISignalControl::Show, &UISignalControl::Hide);

void UISignalControl::Hide() {
    if (!Find() || !Find()->Owner().IsActive()) return;
    PathArrowController::SetTargetPoint(vec3(0)); // hides the arrows that lead out of the poison
    BattlePanel::Hide();
}

void UISignalControl::OnAwake() {
    constexpr int Parked = 21;
    m_gunPool = std::make_unique<Marks::Pool>(gunItem, gunTran.Get(), Parked);
    m_shotPool = std::make_unique<Marks::Pool>(shotItem, shotTran.Get(), Parked);
    m_footPool = std::make_unique<Marks::Pool>(footItem, footTran.Get(), Parked);
    m_teamFootPool = std::make_unique<Marks::Pool>(teamFootItem, teamFootTran.Get(), Parked);
}
void UISignalControl::OnEnable() {
    Subscribe<sim::EventTriggerAttack>(this, [this](sim::EventTriggerAttack& event) { OnAttack(event); });
    Subscribe<sim::EventGunSound>(this, [this](sim::EventGunSound& event) { OnGunSound(event); });
    ClearShots();
    ClearFeet();
}
void UISignalControl::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    ClearShots();
    ClearFeet();
}

void UISignalControl::OnFrame() {
    UpdateShots();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (frame) {
        UpdateAvatars(*frame);
        UpdateBox(*frame);
        UpdatePoison(*frame);
    }
    SetShown(showNode, frame && !UIPlayerInfo::IsWaiting(*frame) && !UIMap::IsOpen());
}

vec2 UISignalControl::GetPos(vec3 world) const { return UIViewTools::GetViewPoint(Owner(), world); }
vec2 UISignalControl::Limit(vec2 point, float inset) const { return UIViewTools::LimitV2(Owner(), point, inset).Point; }

// --- Shots

void UISignalControl::OnAttack(sim::EventTriggerAttack& event) {
    if (!CameraFollow::IsFollowSelf()) return;
    RoomData* data = RoomData::GetData(event.Entity);
    if (!data || !data->InShotRange || data->InSelfScoutRange) return;
    const BattleAssetConfig& table = BattleAssetConfig::Instance();
    const int now = VorlanTools::FrameOf(event.Game()).Number();
    if (now - data->LastShotTick < table.shotInterval || int(m_shotList.size()) >= showNum) return;
    const vec2 at(ToFloat(data->Point.X), ToFloat(data->Point.Z));
    for (const Ref<UIShotItem>& other : m_shotList)
        if (glm::distance(other->ePoint, at) < table.shotRepeatRadius) return;
    data->LastShotTick = now;
    if (UIMiniMapShotControl::Instance) UIMiniMapShotControl::Instance->ShowShot(at.x, at.y);

    Object& object = m_shotPool->Take();
    auto& item = *object.Get<UIShotItem>();
    item.SetPoint(at);
    object.SetActive(true);
    object.Rect->Position = Limit(GetPos(at), item.width);
    item.UpdateData(object.Rect->Position, object.Rect->Position - CameraFollow::Moffset);
    m_shotList.push_back(&item);
}

void UISignalControl::UpdateShots() {
    for (const Ref<UIShotItem>& item : m_shotList) {
        const vec2 direction = item->Owner().Rect->Position - CameraFollow::Moffset;
        item->UpdateData(Limit(GetPos(item->ePoint), item->width), direction,
                         [this](UIShotItem& done) { RemoveShot(done); });
    }
}
void UISignalControl::RemoveShot(UIShotItem& item) {
    m_shotPool->Recycle(item.Owner());
    std::erase_if(m_shotList, [&](const Ref<UIShotItem>& each) { return each.Get() == &item; });
}

// --- Gun sounds

void UISignalControl::OnGunSound(sim::EventGunSound& event) {
    const lockstep::EntityHandle shooter = event.Entity;
    if (CameraFollow::IsFollow(shooter)) return;
    sim::Frame& frame = VorlanTools::FrameOf(event.Game());
    lockstep::FixedVector3 sound;
    if (!frame.Exists(shooter) || !sim::WeaponUtils::GetGunSoundPoint(frame, shooter, sound)) return;
    if (CameraFollow::IsFlag(sim::SquadUtils::Flag(frame, shooter), false)) return;
    const RoomData* own = RoomData::GetData(-1);
    if (!own) return;
    const lockstep::FixedVector2 offset(own->Point.X - sound.X, own->Point.Z - sound.Z);
    if (offset.Length() > sim::WeaponConfig::GunSoundRadius1) return;

    auto known =
        std::find_if(GunDict.begin(), GunDict.end(), [&](const auto& item) { return item->Entity == shooter; });
    if (known == GunDict.end()) {
        known = GunDict.insert(known, m_gunPool->Take().Get<UIGunSoundItem>());
        (*known)->Entity = shooter;
    }
    (*known)->UpdateData(shooter, [this](UIGunSoundItem& done) { RemoveGunSound(done); });
    GameEvent::DispatchEvent("GunSoundTip");
}
void UISignalControl::RemoveGunSound(UIGunSoundItem& item) {
    m_gunPool->Recycle(item.Owner());
    std::erase_if(GunDict, [&](const Ref<UIGunSoundItem>& each) { return each.Get() == &item; });
}

void UISignalControl::ClearShots() {
    while (!GunDict.empty()) RemoveGunSound(*GunDict.back());
    while (!m_shotList.empty()) RemoveShot(*m_shotList.back());
}

} // namespace client
