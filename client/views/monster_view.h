#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/views/player_model.h"
#include "engine/render/renderer.h"
#include "lockstep/frame/handles.h"

namespace client {
using namespace engine;

// Beside the entity view of a monster: its model, which walks.
struct MonsterView : SimViewCallbacks {
    Ref<CharacterModel> body;
    void OnUpdateView(SimGame& game) override;
    void OnFrame() override;
    void OnDisable() override;

  private:
    lockstep::EntityHandle m_entity; // whose looks it has
    client::Walk m_walk;
};

} // namespace client
