#pragma once
#include "client/input/ui_equipment_control.h"
#include "sim/model/weapon.h"

// A weapon slot of the followed player. A tap switches to its weapon.
namespace engine {
struct Button;
struct Image;
struct Sprite;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class DuvText;
class ImageEffect;
class UINodeItem;

class UIWeaponItem : public engine::Component, public WeaponItemView {
  public:
    Ref<engine::Group> nodeCanvasGroup;
    Ref<UINodeItem> node; // background by weapon level; the fifth one for an empty slot
    Ref<engine::Image> iconImg, bulletFillImg;
    Ref<DuvText> nameText;
    Ref<Object> markImg, bulletNode, scaleRect, upgradeBtnNode;
    Ref<engine::Text> numText, totalNumText, upgradePrice;
    Ref<ImageEffect> switchAn;
    engine::Color tempColor{255, 0, 0, 255}; // icon colour when few bullets are left
    float redBulletRadio = 0.1f;             // share of the clip that counts as few bullets
    int32_t redBulletNum = 1;                // number of bullets that always counts as few
    float notMarkAlpha = 0.5f;               // opacity while another weapon is in hand
    float bulletAmountRadio = 15;            // smoothing rate of the bullet bar, per second

    void UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity, int index, int inHand) override;
    void PlaySwitchAn() override;
    void OnClick();
    void OnClickUpgradeBtn();

    void OnAwake() override;
    void OnLateFrame() override;

  private:
    void ShowEmpty();
    void ShowWeapon(sim::Frame& frame, int inHand);
    void ShowBullets(sim::Frame& frame);
    void SetMark(bool isInHand, float alpha);
    sim::Frame* ActiveFrame() const; // null: taps are ignored now

    Ref<engine::Button> m_button;
    int m_index = 0;
    lockstep::EntityHandle m_entity;
    sim::WeaponInst m_weapon;
    bool m_isEmpty = true, m_isRed = false;
    int32_t m_shownId = 0, m_bulletNum = -1, m_maxBulletNum = -1;
    float m_bulletTargetFillAmount = 0;
};

} // namespace client
