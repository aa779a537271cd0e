#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/visibility.h"
#include "client/hud/npc_info.h"
#include "client/views/npc_spells.h"
#include "engine/scene/component_task.h"

// Component beside an NPC's entity view: shows its model, its info panel and its spells, and marks it while the player
// aims at it. The model's components are paused while it isn't visible.
namespace client {

using engine::Object, engine::Ref;

class EffectController;
class PlayerHurtEffect;

class NpcView : public SimViewCallbacks {
  public:
    static constexpr int LateOrder = 10; // after the camera has moved
    // Settings of the template.
    glm::vec3 _offset{0}; // of the panel from the model's top
    Ref<Object> modelParent;
    Ref<Object> m_AimTarget;

    Object* Model() const { return m_model.Get(); } // null: not loaded yet
    NpcInfo* Info() const { return m_npcInfo.Get(); }
    CameraVisibility* Visible(); // of the model; null: it has no renderer

    void OnDisable() override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    engine::ComponentTask<> Bind(lockstep::EntityHandle entity, int32_t npcId);
    void Unbind(); // releases all but the model
    void DropModel();
    void ShowNpcInfo(bool isShown);
    void UpdateModelShowState(sim::Frame& frame);

    lockstep::EntityHandle m_entity, m_shown; // the bound NPC; the entity view's latest entity, of any kind
    // Number of the latest Bind. A model that was loaded for an earlier one is returned to its pool.
    int m_binding = 0;
    int32_t m_npcId = 0;
    Ref<Object> m_model;
    Ref<EffectController> m_effects;
    Ref<PlayerHurtEffect> m_hurt;
    Ref<CameraVisibility> m_visibility;
    std::vector<Ref<engine::Component>> m_parts; // of the model, paused while it isn't visible
    NpcInfo::Item m_npcInfo;
    bool m_isInfoShown = false, m_isModelShow = true;
    NpcSpells m_spells;
};

} // namespace client
