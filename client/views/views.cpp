#include "client/views/views.h"

#include "client/bridge/numbers.h"
#include "client/views/camera_follow.h"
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

COMPONENT(MonsterView, SimViewCallbacks, body)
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

void MonsterView::OnUpdateView(SimGame& game) {
    auto& frame = static_cast<sim::Frame&>(*game.VerifiedFrame());
    const EntityHandle entity = Owner().Get<EntityViewBase>()->EntityHandle;
    const auto* npc = frame.Exists(entity) && m_entity != entity ? frame.TryGet<sim::Npc>(entity) : nullptr;
    if (!npc) return;
    m_entity = entity;
    m_walk = {};
    body->model = npc->Id == 5 ? "Marsh hound" : "Dock crab";
    body->Owner().Scale = glm::vec3(npc->Id == 8 ? 2.6f : 1.1f);
}
void MonsterView::OnFrame() {
    if (!m_entity) return;
    const auto* view = Owner().Get<DUVEntityView>();
    m_walk.Step(*body, view ? view->SmoothMoveSpeed : 0, false, false);
}
void MonsterView::OnDisable() {
    SimViewCallbacks::OnDisable();
    m_entity = {};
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
