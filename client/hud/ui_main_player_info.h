#pragma once
#include "client/framework/battle_panel.h"
#include "client/hud/ui_player_info.h"
#include "common/event.h"
#include "engine/animation/tween.h"
#include "lockstep/math/vector.h"

// The panel over the followed player: the player's own hero or a watched one. There is only one. The hero's view binds
// it and sets its position:
//     UIMainPlayerInfo::Init(*entityView);      UIMainPlayerInfo::Instance->UpdatePos(position, height);
namespace client {

using engine::Object, engine::Ref;

class UIMainPlayerInfo : public UIPlayerInfo, public BattlePanel<UIMainPlayerInfo> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Info/MainPlayerInfo.prefab",
                                *Layer = UIPlayerInfo::Layer;
    static inline Ref<UIMainPlayerInfo> Instance;
    static void Init(EntityViewBase& view); // called by the followed player's view at each view update
    // Raised at each view update while the panel shows, with the followed entity.
    static inline common::Event<sim::Frame&, lockstep::EntityHandle> OnShown;

    float armorTipShowTime = 4;                              // seconds
    float fruitMaxDuration = 0.4f, fruitMaxInterval = 0.05f; // seconds; flash of the fruit counts if no more fruit fits
    Ref<engine::Animation> reloadAn;
    Ref<Object> battleNode, armorTipNode;

    // The weapon marker: beside the hero, or in the aim direction.
    float bulletAmountRadio = 30, bulletRangeRatio = 10; // smoothing rates of its fill level and position, per second
    // Share of the clip below which the reload hint shows.
    float showReloadTipRatioWithBattle = 0.5f, showReloadTipRatioWithOutBattle = 0.5f;
    float bulletPosRadio = 0.5f; // distance along the aim, as a share of the weapon's range
    float bulletPosY = 1.5f;
    glm::vec3 bulletBasePos{85, -85, 0};
    glm::vec2 bulletBeside{0}; // offset on the screen, so that the marker doesn't cover the target
    glm::vec2 bulletExtraOffset{0};
    bool bulletUseRay = true; // limits the distance to the first enemy in the aim direction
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
    void UpdateArmor(const sim::Frame& frame); // shows a tip when the armour is used up
    void UpdateStatus(sim::Frame& frame, const sim::CombatFsm& fsm);
    void FlashFruit();

    // ui_main_player_bullet.cpp
    struct BulletMark {
        bool ShowsNode = false, ShowsValue = false;
        float Replenish = 0; // bullets after the next refill step, with a fraction
    };
    void UpdateBullet(sim::Frame& frame);
    BulletMark ChooseBulletMark(sim::Frame& frame);
    bool UpdateBullet(); // places the marker; false: it is hidden
    void UpdateBulletNum();
    void ResetBullet();
    void PutBullet(glm::vec2 at);
    lockstep::FixedVector2 AimDirection(sim::Frame& frame, lockstep::EntityHandle entity) const;
    int32_t m_bulletNum = -1; // as displayed; -1: none
    float m_bulletFill = 1;
    float m_distance = 0, m_lastDistance = 0; // of the marker from the hero, along the aim

    int32_t m_armor = 0;
    float m_armorTipTime = 0; // seconds left
    engine::Tween m_fruitTween;
};

} // namespace client
