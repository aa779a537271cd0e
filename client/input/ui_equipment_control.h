#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"
#include "lockstep/frame/handles.h"

namespace engine {
struct Canvas;
struct Group;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

// The interface of a weapon slot, which the slot's component implements.
struct WeaponItemView {
    // index: 0 for the hero's own gun, 1 or 2 for the slots.
    virtual void UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity, int index, int inHand) = 0;
    virtual void PlaySwitchAn() = 0;

  protected:
    ~WeaponItemView() = default;
};

// The hero's own gun, both weapon slots, the bullet bag with its gains and losses, and the button that ends a special
// state.
class UIEquipmentControl : public SimViewCallbacks {
  public:
    static inline Ref<UIEquipmentControl> Instance;
    // Text colours of an empty bag, and of one with bullets.
    static constexpr const char *CF33C0B = "#f33c0b", *C1CC87B = "#1CC87B";

    Ref<engine::Canvas> weaponCanvas;
    float upgradeTime = 3;       // seconds between two weapon upgrades, for both slots together
    int64_t lastUpgradeTime = 0; // ms, as TimeUtils::PassedTime
    Ref<Object> weapon1, weapon2, weapon1GaNode, weapon2GaNode; // the slots, and their parents
    Ref<Object> weapon0;                                        // the hero's own gun; hidden for fists
    Ref<Object> bulletBagNode, outPeculiarBtnNode;
    Ref<engine::Text> bulletBagText, bulletBagChangeText;
    engine::Color bulletBagChangeColor1, bulletBagChangeColor2; // for a gain; for a loss
    std::vector<Ref<engine::Group>> canvasGroups; // fade to canvasAlpha while the character aims, fires or throws
    float canvasAlpha = 0.7f;

    static void SetWeaponLayer(bool isShown); // isShown: draws the weapons above all other panels
    void OnClickOutPeculiarBtn();
    void ShowBulletBagChange(int change); // 0: hides the text

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnLateFrame() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void MarkInHand(sim::Frame& verified, lockstep::EntityHandle entity);
    int m_inHand = 0; // index of the marked slot
    int m_bulletBagNum = -1;
    float m_tempTime = 0;
    bool m_isTm = false;
};

} // namespace client
