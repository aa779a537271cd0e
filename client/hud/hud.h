#pragma once
#include "client/bridge/battle.h"
#include "engine/ui/ui.h"

// The battle's display: every part is an object of the template Hud.
namespace client {
using namespace engine;

struct DamageNumber : Component {
    Ref<Text> label;
    static void Show(lockstep::EntityHandle on, glm::vec3 at, int amount);
    lockstep::EntityHandle On;
    int Amount = 0;
    void OnFrame() override;
    float Age = 0, Drift = 0;
};
struct BattleHud : Component {
    Ref<Object> world;
    void OnAwake() override;
    void OnDestroy() override;
    static BattleHud* Instance;
};
} // namespace client
