#pragma once
#include <string>

#include "client/bridge/entity_view_base.h"
#include "common/enum_names.h"
#include "engine/reflect/class_info.h"

// Components of models that react to events of their entity.
namespace client {

using engine::Object, engine::Ref;

class ParticleController;

// Plays or stops an effect of the model when the simulation triggers its id.
class EffectTrigger : public engine::Component {
  public:
    Ref<Object> root, effect; // the model's root; the object to activate, optional
    int32_t TriggerID = 0;
    bool BirthEnable = false; // plays once when the model is first enabled

    EntityViewBase* View();
    void PlayEffect();
    void StopEffect();
    void OnEnable() override;
    void OnDisable() override;

  private:
    Ref<ParticleController> m_EffCtrl;
    Ref<EntityViewBase> m_View;
    bool m_birthPlayed = false;
};

enum class ScaleSource : int32_t { FixedValue, Key, Weapon };
ENUM_NAMES(ScaleSource, FixedValue, Key, Weapon)

// Scales a range marker to the size of the range: a fixed value, a graph's variable or the weapon's range.
class EffectScaleController : public engine::Component {
  public:
    ScaleSource m_ScaleSource = ScaleSource::FixedValue;
    float m_FixedScale = 1;
    std::string m_KeyName;

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

  private:
    Ref<EntityViewBase> m_EntityView;
    bool m_IsDirty = true;
    int m_LastUpdateFrame = -1, m_Key = -1;
};

} // namespace client
