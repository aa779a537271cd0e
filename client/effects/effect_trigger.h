#pragma once
#include <string>

#include "client/bridge/entity_view_base.h"
#include "common/enum_names.h"
#include "engine/reflect/class_info.h"

// Parts of models that react to their entity.
namespace client {

class ParticleController;

// Plays or ends an effect that the model brings along, when the simulation names it.
class EffectTrigger : public Component {
  public:
    Ref<Object> root, effect; // of the model; what is switched, may be none
    int32_t TriggerID = 0;
    bool BirthEnable = false; // it plays once when the model is first seen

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

// Makes a range's mark as large as the range: fixed, a graph's variable, or how far the weapon shoots.
class EffectScaleController : public Component {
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
