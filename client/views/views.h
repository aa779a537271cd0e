#pragma once
#include <unordered_map>

#include "client/bridge/battle.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/views/duv_entity_view.h"
#include "client/views/entity_view_pool.h"
#include "client/views/player_model.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"

// How monsters and bullets look until each has a view of its own.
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

// What belongs to the whole battle.
struct BattleScene : SimViewCallbacks {
    void OnAwake() override;
    void OnLateFrame() override;

    static BattleScene* Instance;
};

} // namespace client
