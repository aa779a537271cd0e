#pragma once
#include <unordered_map>

#include "client/bridge/battle.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"

// Shows the simulation's entities: one object per entity, made from a template, with a view that reads its entity.
namespace client {
using namespace engine;
struct HealthBar;

// Stands where its entity stands, moving evenly between ticks.
struct EntityView : Component {
    lockstep::EntityHandle Entity;
    virtual void OnTick(sim::Frame& frame); // after the ticks of a frame, when there were any
    void OnFrame() override;
    bool IsNew = true;

  protected:
    glm::vec3 m_from{0}, m_to{0};
    float m_yawFrom = 0, m_yawTo = 0, m_lift = 0;
};

struct CharacterView : EntityView {
    Ref<CharacterModel> body;
    Ref<ModelRenderer> weapon, flash, halo, ring, aim;
    void OnTick(sim::Frame& frame) override;
    void OnFrame() override;
    void OnDisable() override;
    int Weapon = 0;
    float Speed = 0;
    bool IsHidden = false, IsFallen = false;

  private:
    int m_shotTick = 0, m_shownShot = 0;
    float m_phase = 0, m_recoil = 0, m_flash = 0, m_range = 7;
    Ref<HealthBar> m_bar;
};
struct BulletView : EntityView {
    void OnTick(sim::Frame& frame) override;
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

// Makes and removes the views as entities come and go.
struct BattleScene : Component {
    void OnAwake() override;
    void OnDestroy() override;
    EntityView* Find(lockstep::EntityHandle entity);

    static BattleScene* Instance;

  private:
    void Update(sim::Frame& frame);
    void Listen();
    struct Shown {
        Ref<Object> At;
        EntityView* View = nullptr;
        int Seen = 0;
    };
    Shown& Show(uint64_t key, const char* name, bool& isNew);
    template <class C>
    void ShowAll(sim::Frame& frame, const char* name);
    std::unordered_map<uint64_t, Shown> m_shown;
    int m_tick = 0;
};

} // namespace client
