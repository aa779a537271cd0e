#pragma once
#include <unordered_map>

#include "client/bridge/battle.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_controller.h"
#include "client/views/duv_entity_view.h"
#include "client/views/entity_view_pool.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"

// How heroes, monsters, bullets and loot look until each has a view of its own.
namespace client {
using namespace engine;
class UIOtherPlayerInfo;

// Beside the entity view of a hero or monster: its model, weapon and panel.
struct CharacterView : SimViewCallbacks, HandPoints {
    Ref<CharacterModel> body;
    Ref<ModelRenderer> weapon, flash, halo, ring, aim;
    void OnUpdateView(SimGame& game) override;
    void OnFrame() override;
    void OnDisable() override;
    static CharacterView* Of(lockstep::EntityHandle entity); // null: it has none
    Object* LeftMountPoint() const override { return nullptr; }
    Object* RightMountPoint() const override;
    int Weapon = 0;
    bool IsHidden = false, IsFallen = false, IsDead = false;

  private:
    void Bind(sim::Frame& frame);
    void ShowHero(sim::Frame& frame);
    lockstep::EntityHandle m_entity; // whose looks it has
    int m_tick = 0, m_shotTick = 0, m_shownShot = 0;
    float m_speed = 0, m_phase = 0, m_recoil = 0, m_flash = 0, m_range = 7;
    void ShowInfo(sim::Frame& frame);
    Ref<UIOtherPlayerInfo> m_info;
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
