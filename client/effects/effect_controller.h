#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <unordered_map>
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_instances.h"
#include "client/effects/fading_effects.h"
#include "client/tables/effect_types.h"
#include "common/ordered_map.h"
#include "engine/reflect/class_info.h"
#include "engine/reflect/kind.h"
#include "engine/render/material.h"
#include "engine/scene/component_task.h"

// Component of a model that shows effects: plays the effects that the simulation triggers for its entity, and changes
// how the whole model is drawn (hidden, blinking, glowing, dissolving).
namespace engine {
struct Group;
struct Renderer;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

struct EffectAssetData; // of the effect table
class AudioSourceInfo;

enum class EffectPlayResult : int32_t { PLAY_INVALID = -1, PLAY_FAILED = 0, PLAY_SUCCESS = 1 };

// Implemented by a component of the model whose hands can hold objects.
struct HandPoints {
    virtual Object* LeftMountPoint() const = 0; // null: it has none
    virtual Object* RightMountPoint() const = 0;

  protected:
    ~HandPoints() = default;
};

class EffectController : public SimViewCallbacks {
  public:
    using EffectInst = sim::EffectInst;

    // Settings of the template. All times are in seconds.
    int32_t EnableEffectId = 0; // played when the controller is enabled; below 1: none
    Ref<Object> m_TopMountPoint, m_MiddleMountPoint, m_BottomMountPoint;
    std::vector<Ref<Object>> m_VisibleMountPoints; // hidden together with the model
    float m_StealthAlpha = 0.2f, m_SmoothTotalTime = 1;
    Ref<Object> PlayerModel; // object whose renderers are the model's; none: the controller's own
    engine::Color BlinkColor{255, 255, 255};
    float BlinkIntensity = 2, BlinkTime = 0.2f;
    float DissolveClipStart = 2, DissolveClipEnd = 0, DissolveTime = 0.2f;
    Ref<AudioSourceInfo> PickAudio, DiscardAudio, KillAudio, CureAudio;

    // effect_controller.cpp: binding to an entity. A model from a pool is bound again for each entity that it shows.
    // `canvas`: the panel above it, which fades with the model.
    void Init(lockstep::EntityHandle entity, engine::Group* canvas = nullptr);
    void AddEvent();
    void RemoveEvent();
    EntityViewBase* EntityView() const { return m_entityView.Get(); } // null: not bound
    void OnUpdateCamera(sim::Frame& frame);                 // updates the glow, which depends on the followed entity
    Object* GetMountPoint(EffectMountPoint position) const; // null: the model has none
    Object* GetMountPoint(const EffectAssetData& record) const;

    EffectPlayResult PlayEffect(Object* object, std::function<void()> onEnd = {});
    void ShowEffect(Object* object); // hides parts tagged "Effect" if the model's alpha is 0.5 or less
    void StopEffect(Object* object);
    void PlayEffectAudio(Object* object);
    void ResetEffects();
    void ResetAudios();

    // effect_controller_inst.cpp: effects of its entity. followType 1: attached to the mount point, else placed in the
    // world. AddEffectSync and AutoEffectSync always place the effect in the world.
    void AddEffectAsync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                        lockstep::EntityHandle target);
    common::Task<EffectInstRef> AddEffectObjAsync(lockstep::EntityHandle entity, EffectInst inst, int followType,
                                                  lockstep::EntityHandle target);
    // As AddEffectAsync, but the effect ends by itself.
    void AutoEffectAsync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                         lockstep::EntityHandle target);
    Object* AddEffectSync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                          lockstep::EntityHandle target);
    Object* AutoEffectSync(lockstep::EntityHandle entity, const EffectInst& inst, int followType,
                           lockstep::EntityHandle target);
    void RemoveEffect(lockstep::EntityHandle entity, const EffectInst& inst, int followType = 0,
                      lockstep::EntityHandle target = {});
    Object* GetEffectObj(const EffectInst& inst) const;
    static common::Task<> PreloadEffectInstAsync(int effectId, int skinId, int count);
    static Object& ObjCache(); // parent of the effects in the world and of idle ones

    EffectInstRef& PushEffectInstRef(EffectInstRef ref, const EffectAssetData& record);
    bool SetEffectInstRef(const EffectAssetData& record, const EffectInstRef& ref);
    EffectInstRef GetEffectInstRef(const EffectAssetData& record, const EffectInst& inst) const; // empty: none
    // Removes the effect from the list; one that is still loading is only marked, and removed once it is loaded.
    // Returns its index; -1: none.
    int PopEffectInstRef(const EffectAssetData& record, const EffectInst& inst, EffectInstRef& out);

    // effect_controller_states.cpp: how the whole model is drawn.
    void ShowPlayerModel(float alpha);
    void HidePlayerModel();
    void SetMountPointVisible(bool visible);
    void SetTransparent(float alpha);
    void SetStealthAlpha(float alpha, bool immediate);
    void ShowThroughRoofs(bool isOn);
    float RealAlpha() const { return m_RealAlpha; } // 0: hidden
    void OnEnterBlink(engine::Color color, float intensity, float seconds, uint8_t priority);
    void OnLeaveBlink();
    void OnEnterDissolve();
    void OnLeaveDissolve();
    void SetGlow(bool enable, const engine::Color* color = nullptr); // null: the material's own colour
    // Shows the entity's face on the object that it leaves behind.
    void OnEnterDeath(lockstep::EntityHandle entity, Object* effect);
    engine::TexturePtr FaceOf(lockstep::EntityHandle entity) const; // null: it has none; drawn on first use
    void EnterSpecialEffect(const EffectAssetData& record, lockstep::EntityHandle entity, lockstep::EntityHandle target,
                            Object* effect);
    void LeaveSpecialEffect(const EffectAssetData& record, lockstep::EntityHandle entity, lockstep::EntityHandle target,
                            Object* effect);
    void CheckRendersAndMaterials();
    bool IsDirty = true;                                                     // its renderers have changed
    uint8_t BlinkPriority = 0;                                               // blinks with a lower priority are ignored
    const engine::PropertyBlock& Properties() const { return m_Properties; } // shared by all its renderers

    void OnAwake() override { AddEvent(); }
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override { RemoveEvent(); }
    void OnFrame() override;
    void OnGameDestroyed(SimGame& game) override;

  private:
    void InitView();
    void PlayEnableEffect();
    bool IsOwn(lockstep::EntityHandle entity) const;

    struct Showing { // the parameters of one playing effect
        EffectInst Inst;
        int FollowType = 0;
        lockstep::EntityHandle Entity, Target;
        int Number = 0;
    };
    common::Task<EffectInstRef> LoadEffectPoolItemRefAsync(Showing showing);
    EffectInstRef LoadEffectInstRefSync(Showing& showing);
    EffectPlayResult Begin(const Showing& showing, const EffectInstRef& ref, bool endsItself);
    common::Task<> AutoEffectObjAsync(Showing showing);
    void End(const Showing& showing);
    void SetEffectPosition(Object& object, const EffectAssetData& record, const Showing& showing);
    EffectInstRef* Find(const EffectAssetData& record, int number);

    void CheckStealth();
    void UpdateAlpha();
    void CheckBlink();
    void CheckDissolve();
    void ShowBlink();
    void SetDissolve(int enable, float clip);
    void OnEnterLink(const EffectAssetData& record, lockstep::EntityHandle target, Object* effect);
    void OnLeaveLink(Object* effect);
    void OnEnterUIFollow(const EffectAssetData& record, Object* effect);
    template <class Fn>
    void EachMaterial(const Fn& call);

    Ref<EntityViewBase> m_entityView;
    Ref<engine::Group> m_playerCanvasGroup;
    bool m_isInitEvent = false;
    common::OrderedMap<int32_t, EffectInstRefArray> m_DictEffectInstRefs; // by the effect's id
    FadingEffects m_fading;                                               // effects that have ended and fade out

    std::vector<Ref<engine::Renderer>> m_renderers;
    engine::PropertyBlock m_Properties;
    float m_SmoothLeftTime = 0, m_ExpectAlpha = 1, m_RealAlpha = 1;
    bool m_showsThroughRoofs = false;
    engine::Color m_CurBlinkColor{255, 255, 255};
    float m_CurBlinkIntensity = 0.01f, m_CurBlinkIntensitySpeed = 0, m_CurBlinkTotalTime = 0.1f;
    double m_DissolveEndTime = -1;
    glm::vec4 m_originGlowColor{0};
};

} // namespace client
