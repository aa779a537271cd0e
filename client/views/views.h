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

// A bullet is where the tick has it: it lives too short to be smoothed.
struct BulletView : EntityViewBase {
    void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) override;
};

// Shows itself for a moment, then waits to be used again.
struct Burst : Component {
    float time = 0.15f, grow = 2;
    static void Show(const char* name, glm::vec3 at);
    void OnEnable() override { Age = 0; }
    void OnFrame() override;
    float Age = 0;
    std::string From;
};

// How far a shot gets from there, up to the range.
float FreeWay(glm::vec3 from, glm::vec3 way, float range);

// What belongs to the whole battle.
struct BattleScene : SimViewCallbacks {
    void OnAwake() override;
    void OnLateFrame() override;

    static BattleScene* Instance;
};

} // namespace client
