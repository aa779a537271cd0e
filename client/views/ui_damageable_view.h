#pragma once
#include "client/bridge/battle_state.h"
#include "client/hud/ui_damageable_info.h"

namespace client {

using engine::Ref;

// Shows an info panel above a destructible object while the object is visible.
class UIDamageableView : public engine::Component {
  public:
    glm::vec3 offset{0};
    float leftCorrect = 0, upCcorrect = 0;
    bool showUI = true, showHealth = true, showShootText = true;
    static inline bool& IsVisibleGlobal = BattleState::BarsShow; // false: hides all panels

    void OnAwake() override;
    void OnFrame() override;
    void OnLateFrame() override;
    void OnDisable() override;

  private:
    bool IsVisible() const;
    Ref<CameraVisibility> m_visibility;
    Ref<EntityViewBase> m_view;
    std::vector<Ref<engine::Component>> m_parts; // paused while the object isn't visible
    UIDamageableInfo::Item m_info;
    bool m_wasVisible = false;
};

} // namespace client
