#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/visibility.h"
#include "client/hud/npc_info.h"
#include "client/views/npc_spells.h"
#include "engine/scene/component_task.h"

// Beside the entity view of a monster: shows the model of its kind, the panel over it, its spells, and whether a shot
// would hit it. What the model brings along rests while nobody sees it.
namespace client {

class EffectController;
class PlayerHurtEffect;

class NpcView : public SimViewCallbacks {
  public:
    static constexpr int LateOrder = 10; // when the camera stands
    // Of the template.
    glm::vec3 _offset{0}; // of the panel from the model's top
    Ref<Object> modelParent;
    Ref<Object> m_AimTarget;

    Object* Model() const { return m_model.Get(); } // null: it is on its way
    NpcInfo* Info() const { return m_npcInfo.Get(); }
    CameraVisibility* Visible(); // of the model; null: it has nothing to see

    void OnDisable() override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    ComponentTask<> Bind(lockstep::EntityHandle entity, int32_t npcId);
    void Unbind(); // its entity has gone
    void DropModel();
    void ShowNpcInfo(bool isShown);
    void UpdateModelShowState(sim::Frame& frame);

    lockstep::EntityHandle m_entity, m_shown; // m_shown: by the view, whether it is a monster or not
    int m_binding = 0;                        // counts them: a model that comes too late goes back
    int32_t m_npcId = 0;
    Ref<Object> m_model;
    Ref<EffectController> m_effects;
    Ref<PlayerHurtEffect> m_hurt;
    Ref<CameraVisibility> m_visibility;
    std::vector<Ref<Component>> m_parts; // of the model, switched off while it is out of sight
    NpcInfo::Item m_npcInfo;
    bool m_isInfoShown = false, m_isModelShow = true;
    NpcSpells m_spells;
};

} // namespace client
