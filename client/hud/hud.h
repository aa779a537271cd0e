#pragma once
#include "client/bridge/battle.h"
#include "engine/ui/ui.h"

namespace sim {
struct Damageable;
}
// The battle's display: every part is an object of the template Hud.
namespace client {
using namespace engine;

struct HealthBar : Component { // over a head
    Ref<Image> fill, armor, lost;
    Ref<Text> title;
    static HealthBar* Make(Object& target, const char* name, bool own);
    void Set(const sim::Damageable& health, bool hidden);
    void OnFrame() override;
    float Health = 1;
};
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
    Ref<Text> alive, timer, kills, health, armorText, message, tip;
    Ref<Image> healthFill, armorFill, hurt, hitMark, clipRing;
    Ref<Group> from;
    Ref<Object> feed, weapons, messageBox, tipBox, world, cursor, pickBox, life, empty;
    Ref<Text> pick;
    void OnAwake() override;
    void OnDestroy() override;
    void OnFrame() override;
    static BattleHud* Instance;
    float HitShown = 0, HurtShown = 0;

  private:
    void Say(const char* text, float seconds);
    int m_second = -1, m_alive = -1, m_kills = -1, m_life = -1, m_wait = -1;
    float m_said = 0;
};
} // namespace client
