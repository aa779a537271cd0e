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

// What the panel asks of a weapon slot; the slot's component also derives from this.
struct WeaponItemView {
    virtual void UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity, int index, int inHand) = 0; // 0 to 2
    virtual void PlaySwitchAn() = 0;

  protected:
    ~WeaponItemView() = default;
};

// The hero's own gun and both weapon slots, the bullet bag with what it gains and loses, and the button that ends a
// special state.
class UIEquipmentControl : public SimViewCallbacks {
  public:
    static inline Ref<UIEquipmentControl> Instance;
    static constexpr const char *CF33C0B = "#f33c0b", *C1CC87B = "#1CC87B"; // an empty bag, and one with bullets

    Ref<engine::Canvas> weaponCanvas;
    float upgradeTime = 3;       // seconds between two upgrades of weapons, for both slots together
    int64_t lastUpgradeTime = 0; // as PassedTime
    Ref<Object> weapon1, weapon2, weapon1GaNode, weapon2GaNode; // the slots, and what holds them
    Ref<Object> weapon0;                                        // the hero's own gun; hidden for fists
    Ref<Object> bulletBagNode, outPeculiarBtnNode;
    Ref<engine::Text> bulletBagText, bulletBagChangeText;
    engine::Color bulletBagChangeColor1, bulletBagChangeColor2; // a gain, a loss
    std::vector<Ref<engine::Group>> canvasGroups;               // fainter while the character is busy
    float canvasAlpha = 0.7f;

    static void SetWeaponLayer(bool isShown); // above everything else
    void OnClickOutPeculiarBtn();
    void ShowBulletBagChange(int change); // 0: none

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnLateFrame() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void MarkInHand(sim::Frame& frame, lockstep::EntityHandle entity);
    int m_inHand = 0; // the slot that is marked
    int m_bulletBagNum = -1;
    float m_tempTime = 0;
    bool m_isTm = false;
};

} // namespace client
