#pragma once
#include <functional>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_types.h"
#include "engine/reflect/class_info.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component_task.h"
#include "sim/model/effect.h"

// Sits on the model of whatever shows effects: plays what the simulation tells of its entity, and changes how the whole
// model is drawn (hidden, flashing, glowing, dissolving).
namespace engine {
struct Group;
}
namespace sim {
class Frame;
}
namespace client {

struct EffectAssetData; // of the effect table
class WeaponView;

enum class EffectPlayResult : int32_t { PLAY_INVALID = -1, PLAY_FAILED = 0, PLAY_SUCCESS = 1 };

class EffectController : public SimViewCallbacks {
  public:
    using EffectInst = sim::EffectInst;

    // Binding. A model from a pool is bound anew for each entity that it shows.
    void Init(lockstep::EntityHandle entity, Group* canvas = nullptr); // canvas: what floats over it and fades with it
    void AddEvent();
    void RemoveEvent();
    EntityViewBase* EntityView() const { return m_entityView.Get(); } // null: nothing is shown
    void OnUpdateCamera(sim::Frame& frame);                           // its glow depends on who is followed
    Object* GetMountPoint(const EffectAssetData& record) const;       // null: the model has none

    // Effects on its entity. followType 1: on the mount point, else in the world.
    void AddEffectAsync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                        lockstep::EntityHandle target);
    void AutoEffectAsync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                         lockstep::EntityHandle target); // ends by itself
    Object* AddEffectSync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                          lockstep::EntityHandle target);
    Object* AutoEffectSync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                           lockstep::EntityHandle target);
    void RemoveEffect(lockstep::EntityHandle entity, const EffectInst& inst);
    Object* GetEffectObj(const EffectInst& inst) const;
    static common::Task<> PreloadEffectInstAsync(int effectId, int skinId, int count);
    static Object& ObjCache(); // idle effect objects stand below it

    EffectPlayResult PlayEffect(Object* object, std::function<void()> onEnd);
    void StopEffect(Object* object);
    void ResetEffects();
    void ResetAudios();

    // The whole model.
    void ShowPlayerModel(float alpha);
    void HidePlayerModel();
    void SetStealthAlpha(float alpha, bool immediate);
    void OnEnterBlink(Color color, float intensity, float seconds, uint8_t priority);
    void SetGlow(bool enable, const Color* color = nullptr);
    void EnterSpecialEffect(const EffectAssetData& record, lockstep::EntityHandle entity, lockstep::EntityHandle target,
                            Object* effect);
    void LeaveSpecialEffect(const EffectAssetData& record, lockstep::EntityHandle entity, lockstep::EntityHandle target,
                            Object* effect);
    void CheckRendersAndMaterials();
    bool IsDirty = true;       // its renderers have changed
    uint8_t BlinkPriority = 0; // weaker blinks wait

  private:
    Ref<EntityViewBase> m_entityView;
};

} // namespace client
