#include "client/views/monster_view.h"

#include "client/views/duv_entity_view.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {
using namespace lockstep;

COMPONENT(MonsterView, SimViewCallbacks, body)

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

} // namespace client
