#pragma once
#include <vector>

#include "client/input/stick_control.h"
#include "common/lifetimes.h"

// The buttons beside the attack stick: one reloads the weapon in hand, the other switches to the next weapon and shows
// its icon.
namespace engine {
struct Button;
struct Image;
} // namespace engine
namespace sim {
struct WeaponContainer;
}
namespace client {

class WeaponButtons : public StickControl {
  public:
    // Set by the panel over the hero; highlights the reload button.
    static inline auto& IsShortOfBullets = common::PerBattle<bool>();

    Ref<engine::Button> reloadBtn;
    Ref<Object> tipReloadNode, textTipReloadNode, reloadBlackImg, switchBtn;
    Ref<engine::Image> switchWeaponImg;
    Ref<engine::Group> canvasGroup;
    std::vector<Ref<engine::Group>> switchCanvasGroups; // dimmed while the character aims, fires or throws
    float canvasAlpha = 0.7f;
    float switchTime = 1; // seconds between two weapon switches

    bool CanReload() const { return m_canReload; } // the gun in hand isn't full, and the bag isn't empty
    void OnClickReloadBullet();
    void OnSwitchWeapon();

    void OnAwake() override;
    void OnDestroy() override;

  protected:
    void UpdateButtons(sim::Frame& frame);

  private:
    void Dim(bool isDimmed);
    void CheckWeapon(sim::Frame& frame, const sim::WeaponContainer& hands);
    void UpdateReload(bool isAiming);
    void UpdateSwitchIcon(sim::Frame& frame, lockstep::EntityHandle entity);

    bool m_hasClip = false, m_canReload = false, m_canSwitch = false, m_isDimmed = false;
    int m_switchWeaponId = 0;     // weapon whose icon is shown
    int64_t m_lastSwitchTime = 0; // ms, as TimeUtils::PassedTime
};

} // namespace client
