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
struct WeaponSlot : Component {
    Ref<Object> mark;
    Ref<Text> title, ammo;
    Ref<Image> icon, fill;
    void Set(int weaponId, int bullets, int clip, bool inHand, float reload);
    int Id = -1, Bullets = -1;
};
struct BattleHud : Component {
    Ref<Text> pick;
    Ref<Object> feed, weapons, world, pickBox;
    void OnAwake() override;
    void OnDestroy() override;
    void OnFrame() override;
    static BattleHud* Instance;
};
} // namespace client
