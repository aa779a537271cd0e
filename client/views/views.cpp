#include "client/views/views.h"

#include <glm/gtc/quaternion.hpp>

#include "client/input/control.h"
#include "client/hud/hud.h"
#include "client/bridge/numbers.h"
#include "client/views/looks.h"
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

COMPONENT(EntityView, Component)
COMPONENT(CharacterView, EntityView, body, weapon, flash, halo, ring, aim)
COMPONENT(BulletView, EntityView)
COMPONENT(Burst, Component, time, grow)
COMPONENT(BattleScene, Component)

void EntityView::OnTick(sim::Frame& frame) {
    const Pose3D* pose = frame.TryGet<Pose3D>(Entity);
    if (!pose) return;
    glm::vec3 way = ToScene(pose->Forward());
    m_from = m_to, m_yawFrom = m_yawTo;
    m_to = ToScene(pose->Position), m_yawTo = std::atan2(way.x, way.z);
    if (IsNew || glm::distance(m_from, m_to) > 6) m_from = m_to, m_yawFrom = m_yawTo; // it jumped
    IsNew = false;
}
void EntityView::OnFrame() {
    float t = Battle::Between(), turn = std::remainder(m_yawTo - m_yawFrom, 6.2831853f);
    Owner().Position = glm::mix(m_from, m_to, t) + glm::vec3(0, m_lift, 0);
    Owner().Rotation = glm::angleAxis(m_yawFrom + turn * t, glm::vec3(0, 1, 0));
}

static FixedVector3 Fixed(glm::vec3 v) { return {FromFloat(v.x), FromFloat(v.y), FromFloat(v.z)}; }
float FreeWay(glm::vec3 from, glm::vec3 way, float range) {
    HitRecord3D hit;
    sim::Frame& f = Battle::Frame();
    return f.Context().Physics().LineCastFirst(f, Fixed(from), Fixed(from + way * range), hit, -1, QueryHitOptions::Statics) ? range * ToFloat(hit.CastDistance) : range;
}

void Burst::Show(const char* name, glm::vec3 at) {
    static std::vector<Ref<Burst>> pool;
    Burst* free = nullptr;
    for (auto& each : pool)
        if (each && !each->Owner().IsActive() && each->From == name) free = each.Get();
    if (!free) pool.push_back(free = Instantiate(Template(name), &BattleScene::Instance->Owner()).Get<Burst>()), free->From = name;
    free->Owner().Position = at;
    free->Owner().SetActive(true);
}
void Burst::OnFrame() {
    Age += Time::Delta();
    Owner().Scale = glm::vec3(.5f + grow * Age / time);
    if (Age > time) Owner().SetActive(false);
}

void BulletView::OnTick(sim::Frame& frame) {
    const sim::Bullet* bullet = frame.TryGet<sim::Bullet>(Entity);
    EntityView::OnTick(frame);
    if (!bullet) return;
    m_yawFrom = m_yawTo = std::atan2(ToFloat(bullet->MoveDirection.X), ToFloat(bullet->MoveDirection.Y));
    m_lift = m_to.y < .5f ? .95f : 0;
}

// Whose fighter it is shows in the ring under it and in its outline, even when several stand close together.
enum class Side { Own, Friend, Foe };
static const Color SideRings[] = {{102, 255, 102}, {77, 184, 255}, {255, 64, 51}};
static const Color SideOutlines[] = {{14, 104, 40}, {16, 72, 190}, {168, 16, 24}};

static bool IsFriend(sim::Frame& frame, EntityHandle entity) {
    const auto *squad = frame.TryGet<sim::SquadFlag>(entity), *own = frame.TryGet<sim::SquadFlag>(Battle::Followed());
    return squad && own && squad->Flag == own->Flag;
}

void CharacterView::OnTick(sim::Frame& frame) {
    EntityView::OnTick(frame);
    const auto* move = frame.TryGet<sim::Movable>(Entity);
    Speed = move ? ToFloat(move->MoveSpeed) : 0;
    if (const auto* npc = frame.TryGet<sim::Npc>(Entity)) {
        if (body->model.empty()) body->model = npc->Id == 5 ? "Marsh hound" : "Dock crab", Owner().Scale = glm::vec3(npc->Id == 8 ? 2.6f : 1.1f);
    } else {
        const auto* avatar = frame.TryGet<sim::Avatar>(Entity);
        const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity);
        const auto* hands = frame.TryGet<sim::WeaponContainer>(Entity);
        const auto* hidden = frame.TryGet<sim::AvatarInvisible>(Entity);
        if (!avatar || !fsm || !hands) return;
        bool own = Entity == Battle::Followed();
        if (body->model.empty()) body->model = HeroModels[(avatar->AvatarId + 3) % 4];
        IsFallen = fsm->State == sim::CombatState::Fall;
        Weapon = (hands->CurIndex == 1 ? hands->First : hands->CurIndex == 2 ? hands->Second : hands->Default).WeaponId;
        m_shotTick = hands->LastAttackTick;
        const char* gun = WeaponModel(Weapon);
        weapon->shown = gun && !IsFallen;
        if (gun && weapon->model != gun) weapon->model = gun;
        bool stealth = hidden && (hidden->IsGrassInvisible || hidden->IsInvisible) && !hidden->IsManifest;
        IsHidden = false;
        if (stealth && !own)
            if (const Pose3D* eye = frame.TryGet<Pose3D>(Battle::Followed())) IsHidden = glm::distance(ToScene(eye->Position), m_to) > ToFloat(hidden->DetectDistance);
        body->look = weapon->look = stealth ? Look::Fading : Look::Solid;
        body->color.A = weapon->color.A = stealth ? 110 : 255;
        body->shown = ring->shown = !IsHidden;
        weapon->shown = weapon->shown && !IsHidden;
        const Side side = own ? Side::Own : IsFriend(frame, Entity) ? Side::Friend : Side::Foe;
        ring->color = SideRings[int(side)];
        body->outline = SideOutlines[int(side)];
        aim->shown = own && gun;
        const sim::WeaponInst& inst = hands->CurIndex == 1 ? hands->First : hands->Second;
        m_range = ToFloat(inst.BulletRange);
    }
    if (const auto* health = frame.TryGet<sim::Damageable>(Entity)) {
        if (!m_bar) m_bar = HealthBar::Make(Owner(), Battle::NameOf(Entity), Entity == Battle::Own());
        m_bar->Set(*health, IsHidden || IsFallen);
    }
}
void CharacterView::OnFrame() {
    EntityView::OnFrame();
    if (IsFallen) Owner().Rotation = Owner().Rotation * glm::angleAxis(-1.35f, glm::vec3(1, 0, 0)), Owner().Position.y += .25f;
    if (aim && aim->shown && Entity == Battle::Own()) {
        // The simulation turns a character where it goes unless it fires. The player's own follows the mouse at once, in
        // the view only, and the line ends where a shot would.
        glm::vec2 way = Control::AimWay();
        if (!IsFallen && glm::length(way) > 0) Owner().Rotation = glm::angleAxis(std::atan2(way.x, way.y), glm::vec3(0, 1, 0));
        aim->Owner().Scale.z = FreeWay(Owner().Position + glm::vec3(0, .95f, 0), Owner().Rotation * glm::vec3(0, 0, 1), m_range) / 7 / Owner().Scale.z;
    }
    m_phase += Time::Delta() * (3 + Speed * 2.1f);
    if (m_shotTick != m_shownShot) m_shownShot = m_shotTick, m_recoil = 1, m_flash = .06f;
    m_recoil = std::max(0.f, m_recoil - Time::Delta() * 9), m_flash -= Time::Delta();
    body->Pose(m_phase, Speed, weapon && weapon->shown, m_recoil);
    if (flash) flash->shown = halo->shown = m_flash > 0 && weapon->shown;
}
void CharacterView::OnDisable() {
    if (m_bar) m_bar->Owner().Destroy();
}

BattleScene* BattleScene::Instance;
void BattleScene::OnAwake() {
    Instance = this;
    Listen();
    SimEventDispatcher::Subscribe<UpdateViewCallback>(this, [this](UpdateViewCallback& update) {
        auto& frame = static_cast<sim::Frame&>(*update.Game.VerifiedFrame());
        if (frame.Number() != m_tick) m_tick = frame.Number(), Update(frame);
    });
}
void BattleScene::Listen() {
    SimEventDispatcher::Subscribe<sim::EventBulletEvent>(this, [](sim::EventBulletEvent& e) {
        if (e.IsAdd) return;
        glm::vec3 at = ToScene(e.Position);
        if (e.Other || e.Bullet.HitWall) Burst::Show(e.Other ? "UI/Battle|Hit" : "UI/Battle|Spark", {at.x, std::max(at.y, .95f), at.z});
    });
}
void BattleScene::OnDestroy() { SimEventDispatcher::UnsubscribeAll(this); }

static uint64_t Key(EntityHandle e) { return e.Raw(); }
EntityView* BattleScene::Find(EntityHandle e) {
    auto it = m_shown.find(Key(e));
    return it == m_shown.end() || !it->second.At ? nullptr : it->second.View;
}
BattleScene::Shown& BattleScene::Show(uint64_t key, const char* name, bool& isNew) {
    auto [it, added] = m_shown.try_emplace(key);
    isNew = added;
    if (added) {
        Object& made = Instantiate(Template(name), &Owner());
        it->second = {&made, made.Get<EntityView>(), m_tick};
    }
    it->second.Seen = m_tick;
    return it->second;
}
template <class C>
void BattleScene::ShowAll(sim::Frame& frame, const char* name) {
    for (auto [e, c] : frame.All<C>()) {
        if (!frame.Has<Pose3D>(e)) continue;
        if constexpr (std::is_same_v<C, sim::Avatar>)
            if (const auto* fsm = frame.TryGet<sim::CombatFsm>(e); !fsm || fsm->State == sim::CombatState::Death) continue;
        if constexpr (std::is_same_v<C, sim::Obstacle>)
            if (c->type != sim::ObstacleType::Damageable || frame.Has<sim::Bullet>(e) || frame.Has<sim::TacticalProp>(e) || frame.Has<sim::Missile>(e)) continue;
        bool isNew;
        Shown& shown = Show(Key(e), name, isNew);
        shown.View->Entity = e;
        shown.View->OnTick(frame);
    }
}

void BattleScene::Update(sim::Frame& f) {
    ShowAll<sim::Avatar>(f, "UI/Battle|Hero");
    ShowAll<sim::Npc>(f, "UI/Battle|Monster");
    ShowAll<sim::Bullet>(f, "UI/Battle|Bullet");
    ShowAll<sim::TacticalProp>(f, "UI/Battle|Thrown");
    ShowAll<sim::Obstacle>(f, "UI/Battle|Barrel");
    bool isNew;
    for (auto&& [id, box] : f.Resolve(f.Global()->PropBoxDict)) {
        Shown& shown = Show(1ull << 63 | uint32_t(id), "UI/Battle|Box", isNew);
        if (isNew) {
            shown.At->Get<ModelRenderer>()->model = box.Id == 1 ? "Loot crate" : box.Id >= 3 ? "Locker" : "Chest";
            shown.At->Position = {ToFloat(box.Vector2.X), 0, ToFloat(box.Vector2.Y)};
        }
        shown.At->Scale = glm::vec3(box.Type == 2 ? .8f : 1);
    }
    for (auto&& [id, node] : f.Resolve(f.Global()->PropNodeDict)) {
        if (node.PropBoxInstId) continue;
        Shown& shown = Show(1ull << 62 | uint32_t(id), "UI/Battle|Pile", isNew);
        if (!isNew) continue;
        auto props = f.Resolve(node.Props);
        int kind = props.Count() ? props[0].PropId : 0;
        const char* weapon = WeaponModel(kind);
        Object& thing = *shown.At->Find("Thing");
        thing.Get<ModelRenderer>()->model = weapon ? weapon : kind / 1000 == 32 ? "Brew" : "Ammo";
        if (!weapon) thing.Position.y = .12f, thing.Rotation = glm::quat(1, 0, 0, 0);
        shown.At->Find("Ring")->Get<ModelRenderer>()->color = weapon ? Color{76, 204, 255, 204} : Color{255, 217, 76, 204};
        shown.At->Position = {ToFloat(node.Vector2.X), 0, ToFloat(node.Vector2.Y)};
    }
    if (const auto* c = f.TryGet<sim::PoisonCircle>(f.Global()->PoisonCircleEntity)) {
        static const PropertyId circle = Property("_DamageCirclePositionWS");
        const auto* pose = f.TryGet<Pose3D>(f.Global()->PoisonCircleEntity);
        Pipeline::Main->SetGlobal(circle, glm::vec4(pose ? ToScene(pose->Position) : ToScene(c->StartPosition), ToFloat(c->CurrRadius)));
    }
    std::erase_if(m_shown, [&](auto& each) {
        if (each.second.Seen == m_tick) return false;
        if (each.second.At) each.second.At->Destroy();
        return true;
    });
}

} // namespace client
