#pragma once
#include "client/framework/battle_panel.h"
#include "client/hud/ui_player_info.h"
#include "common/event.h"
#include "engine/animation/tween.h"
#include "lockstep/math/vector.h"

// The panel over the followed player: the own hero, or whoever is watched. There is one; the view of that hero binds it
// and tells it where to float:
//     UIMainPlayerInfo::Init(*entityView);      UIMainPlayerInfo::Instance->UpdatePos(position, height);
namespace client {

class UIMainPlayerInfo : public UIPlayerInfo, public BattlePanel<UIMainPlayerInfo> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Info/MainPlayerInfo.prefab",
                                *Layer = UIPlayerInfo::Layer;
    static inline Ref<UIMainPlayerInfo> Instance;
    static void Init(EntityViewBase& view); // of the followed player, at every view update
    // At each view update while it shows: whose it is.
    static inline common::Event<sim::Frame&, lockstep::EntityHandle> OnShown;

    float armorTipShowTime = 4;                              // seconds
    float fruitMaxDuration = 0.4f, fruitMaxInterval = 0.05f; // of the flash when a fruit doesn't fit
    Ref<engine::Animation> reloadAn;
    Ref<Object> battleNode, armorTipNode;

    // The marker of the weapon: beside the hero, or where he aims.
    float bulletAmountRadio = 30, bulletRangeRatio = 10;                               // how fast it fills and moves
    float showReloadTipRatioWithBattle = 0.5f, showReloadTipRatioWithOutBattle = 0.5f; // of the clip
    float bulletPosRadio = 0.5f;                                                       // of the range
    float bulletPosY = 1.5f;
    glm::vec3 bulletBasePos{85, -85, 0};
    glm::vec2 bulletBeside{0}; // from there on the screen, so that whom he aims at stays in sight
    glm::vec2 bulletExtraOffset{0};
    bool bulletUseRay = true; // not beyond the first enemy
    Ref<Object> bulletNode, bulletValNode, bulletTipNode;
    Ref<engine::Text> bulletValText;
    Ref<engine::Image> bulletValImg;

    void InitView(EntityViewBase& view);
    void UpdatePos(glm::vec3 position, float height);

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnLateFrame() override;

  private:
    void Listen();
    void UpdateArmor(const sim::Frame& frame); // tells when the last of it has gone
    void UpdateStatus(sim::Frame& frame, const sim::CombatFsm& fsm);
    void FlashFruit();

    // ui_main_player_bullet.cpp
    struct BulletMark {
        bool ShowsNode = false, ShowsValue = false;
        float Replenish = 0; // bullets, with a fraction
    };
    void UpdateBullet(sim::Frame& frame);
    BulletMark ChooseBulletMark(sim::Frame& frame);
    bool UpdateBullet(); // places it; true: it did
    void UpdateBulletNum();
    void RestBullet();
    void PutBullet(glm::vec2 at);
    lockstep::FixedVector2 AimDirection(sim::Frame& frame, lockstep::EntityHandle entity) const;
    int32_t m_bulletNum = -1; // as last shown; -1: none
    float m_bulletFill = 1;
    float m_distance = 0, m_lastDistance = 0; // of the marker along the aim

    int32_t m_armor = 0;
    float m_armorTipTime = 0; // left
    engine::Tween m_fruitTween;
};

} // namespace client
