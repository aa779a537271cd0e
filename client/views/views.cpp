#include "client/views/views.h"

#include <glm/gtc/quaternion.hpp>

#include "client/bridge/numbers.h"
#include "client/hud/ui_main_player_info.h"
#include "client/hud/ui_other_player_info.h"
#include "client/input/ui_attack_control.h"
#include "client/views/building_view.h"
#include "client/views/camera_follow.h"
#include "client/views/looks.h"
#include "client/views/room_data.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "lockstep/physics/physics.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
using namespace lockstep;

COMPONENT(CharacterView, SimViewCallbacks, body, weapon, flash, halo, ring, aim)
COMPONENT(BulletView, EntityViewBase)
COMPONENT(Burst, Component, time, grow)
COMPONENT(BattleScene, SimViewCallbacks)

float FreeWay(glm::vec3 from, glm::vec3 way, float range) {
    HitRecord3D hit;
    sim::Frame& f = Battle::Frame();
    return f.Context().Physics().LineCastFirst(f, ToSim(from), ToSim(from + way * range), hit, -1,
                                               QueryHitOptions::Statics)
               ? range * ToFloat(hit.CastDistance)
               : range;
}

void Burst::Show(const char* name, glm::vec3 at) {
    static std::vector<Ref<Burst>> pool;
    Burst* free = nullptr;
    for (auto& each : pool)
        if (each && !each->Owner().IsActive() && each->From == name) free = each.Get();
    if (!free)
        pool.push_back(free = Instantiate(Template(name), &BattleScene::Instance->Owner()).Get<Burst>()),
            free->From = name;
    free->Owner().Position = at;
    free->Owner().SetActive(true);
}
void Burst::OnFrame() {
    Age += Time::Delta();
    Owner().Scale = glm::vec3(.5f + grow * Age / time);
    if (Age > time) Owner().SetActive(false);
}

void BulletView::Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) {
    const sim::Bullet* bullet = game.VerifiedFrame()->TryGet<sim::Bullet>(EntityHandle);
    if (!bullet) return;
    EntityViewBase::Place(game, interpolatePosition, interpolateRotation);
    Owner().SetForward({ToFloat(bullet->MoveDirection.X), 0, ToFloat(bullet->MoveDirection.Y)});
    if (Owner().Position.y < .5f) Owner().Position.y += .95f;
}

// Whose fighter it is shows in the ring under it and in its outline, even when several stand close together.
enum class Side { Own, Friend, Foe };
static const Color SideRings[] = {{102, 255, 102}, {77, 184, 255}, {255, 64, 51}};
static const Color SideOutlines[] = {{14, 104, 40}, {16, 72, 190}, {168, 16, 24}};
static constexpr int CorpseTicks = 60;

static Side SideOf(sim::Frame& frame, EntityHandle entity) {
    if (entity == CameraFollow::GetEntity(false)) return Side::Own;
    const auto* squad = frame.TryGet<sim::SquadFlag>(entity);
    return squad && CameraFollow::IsFlag(squad->Flag, false) ? Side::Friend : Side::Foe;
}

CharacterView* CharacterView::Of(lockstep::EntityHandle entity) {
    EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity);
    return view ? view->Owner().Get<CharacterView>() : nullptr;
}

void CharacterView::Bind(sim::Frame& frame) {
    UIOtherPlayerInfo::RecycleInfo(m_info);
    m_entity = Owner().Get<EntityViewBase>()->EntityHandle;
    m_tick = m_shotTick = m_shownShot = 0;
    m_speed = m_recoil = m_flash = 0;
    IsHidden = IsFallen = IsDead = false;
    body->shown = true;
    if (const auto* npc = frame.TryGet<sim::Npc>(m_entity)) {
        body->model = npc->Id == 5 ? "Marsh hound" : "Dock crab";
        body->Owner().Scale = glm::vec3(npc->Id == 8 ? 2.6f : 1.1f);
    } else if (const auto* avatar = frame.TryGet<sim::Avatar>(m_entity)) {
        body->model = HeroModels[(avatar->AvatarId + 3) % 4];
    }
}

void CharacterView::OnUpdateView(SimGame& game) {
    auto& frame = static_cast<sim::Frame&>(*game.VerifiedFrame());
    const lockstep::EntityHandle entity = Owner().Get<EntityViewBase>()->EntityHandle;
    if (!frame.Exists(entity)) return;
    if (m_entity != entity) Bind(frame);
    if (!frame.Has<sim::Avatar>(entity)) return;
    ShowInfo(frame);
    if (frame.Number() == m_tick) return;
    m_tick = frame.Number();
    ShowHero(frame);
}

// The followed hero has the one panel for him, all others in sight take theirs from a pool.
void CharacterView::ShowInfo(sim::Frame& frame) {
    constexpr float Height = 2.3f;
    EntityViewBase& view = *Owner().Get<EntityViewBase>();
    const glm::vec3 at = Owner().WorldPosition();
    if (m_entity == CameraFollow::GetEntity(false)) {
        UIOtherPlayerInfo::RecycleInfo(m_info);
        UIMainPlayerInfo::Init(view);
        if (UIMainPlayerInfo::Instance) UIMainPlayerInfo::Instance->UpdatePos(at, Height);
        return;
    }
    const RoomData* data = RoomData::GetData(m_entity);
    if (!data || !data->InCamera || frame.GameStatus() == sim::GameStatus::End || UIPlayerInfo::IsWaiting(frame) ||
        BuildingView::IsCovered(at))
        return UIOtherPlayerInfo::RecycleInfo(m_info);
    if (!m_info) {
        m_info = UIOtherPlayerInfo::GetInfo();
        if (m_info) m_info->Init(view);
    }
    if (!m_info) return;
    m_info->UpdatePos(at, Height);
    m_info->UpdateData();
}

void CharacterView::ShowHero(sim::Frame& frame) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(m_entity);
    const auto* hands = frame.TryGet<sim::WeaponContainer>(m_entity);
    const auto* kda = frame.TryGet<sim::KdaRecord>(m_entity);
    if (!fsm || !hands) return;
    IsFallen = fsm->State == sim::CombatState::Fall;
    IsDead = fsm->State == sim::CombatState::Death;
    const bool isGone = IsDead && (!kda || m_tick - kda->DeadTic > CorpseTicks);
    const sim::WeaponInst& inst = sim::WeaponUtils::Weapon(*hands);
    Weapon = inst.WeaponId;
    m_range = ToFloat(inst.BulletRange);
    m_shotTick = hands->LastAttackTick;
    const Side side = SideOf(frame, m_entity);
    const auto* looks = Owner().Get<EffectController>();
    IsHidden = looks && looks->RealAlpha() <= 0;
    const char* gun = WeaponModel(Weapon);
    if (gun && weapon->model != gun) weapon->model = gun;
    body->shown = !isGone;
    ring->shown = !IsDead;
    weapon->shown = gun && !IsFallen && !IsDead;
    aim->shown = false;
    ring->color = SideRings[int(side)];
    body->outline = SideOutlines[int(side)];
}

void CharacterView::OnFrame() {
    if (!m_entity) return;
    const bool isLying = IsFallen || IsDead;
    body->Owner().Rotation = isLying ? glm::angleAxis(-1.35f, glm::vec3(1, 0, 0)) : glm::quat(1, 0, 0, 0);
    body->Owner().Position.y = isLying ? .25f : 0;
    // The simulation turns a character where it goes unless it fires. The player's own follows the stick at once, in
    // the view only.
    if (m_entity == Battle::Own() && !isLying && UIAttackControl::Instance)
        if (const glm::vec2 way = UIAttackControl::Instance->IndicatorDirection(); way != glm::vec2(0))
            Owner().SetForward({way.x, 0, way.y});
    // Legs go as fast as the eye sees it move; a correction that is eased away doesn't hurry them.
    const auto* view = Owner().Get<DUVEntityView>();
    const float speed = isLying || !view ? 0 : std::min(view->SmoothMoveSpeed, 7.f);
    m_speed += (speed - m_speed) * std::min(1.f, Time::Delta() * 18);
    m_phase += Time::Delta() * (3 + m_speed * 2.1f);
    if (m_shotTick != m_shownShot) m_shownShot = m_shotTick, m_recoil = 1, m_flash = .06f;
    m_recoil = std::max(0.f, m_recoil - Time::Delta() * 9), m_flash -= Time::Delta();
    body->Pose(m_phase, m_speed, weapon && weapon->shown, m_recoil);
    if (flash) flash->shown = halo->shown = m_flash > 0 && weapon->shown;
}

Object* CharacterView::RightMountPoint() const { return weapon ? weapon->Owner().Parent() : nullptr; }

void CharacterView::OnDisable() {
    SimViewCallbacks::OnDisable();
    m_entity = {};
    UIOtherPlayerInfo::RecycleInfo(m_info);
}

BattleScene* BattleScene::Instance;
void BattleScene::OnAwake() {
    Instance = this;
    SimEventDispatcher::Subscribe<sim::EventBulletEvent>(this, [](sim::EventBulletEvent& e) {
        if (e.IsAdd) return;
        const glm::vec3 at = ToScene(e.Position);
        if (e.Other || e.Bullet.HitWall)
            Burst::Show(e.Other ? "UI/Battle|Hit" : "UI/Battle|Spark", {at.x, std::max(at.y, .95f), at.z});
    });
}

void BattleScene::OnLateFrame() {
    if (CameraFollow::Instance)
        Pipeline::Main->KeepInSight(CameraFollow::Instance->PlayerPosition() + glm::vec3(0, .8f, 0));
}

} // namespace client
