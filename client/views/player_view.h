#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_controller.h"
#include "client/effects/visibility.h"
#include "client/views/player_ac_updater.h"
#include "client/views/player_model.h"
#include "client/views/weapon_view.h"
#include "engine/scene/component_task.h"

// Component beside the entity view of a player's character: shows the skin's model, the ring on the ground and the info
// panel, and updates them from the simulation.
namespace engine {
struct Skeleton;
}
namespace client {

using engine::Object, engine::Ref;

class UIOtherPlayerInfo;

class PlayerView : public SimViewCallbacks, public HandPoints {
  public:
    static inline std::vector<PlayerView*> Views;              // all enabled ones
    static PlayerView* GetView(lockstep::EntityHandle entity); // null: none
    static bool IsShowInfo(sim::Frame& frame);                 // whether other players' panels are visible

    // Settings of the template.
    float yOffset = 2.3f, yOffset2 = 0; // the panel's height is their sum
    float maxTransferHeight = 3;        // of the arc when the character is thrown through the air
    // Ticks from death until the body disappears, and until the death mark appears.
    int deathDelayTime = 120, deathDelayShowTime = 10;
    Ref<Object> modelParent;
    Ref<engine::ModelRenderer> ring;
    Ref<Object> m_AimTarget; // visible while the player aims at the character, unless that would reveal it

    WeaponView* Weapon() const { return m_weapon.Get(); } // null: no model is loaded
    PlayerModel* Model() const { return m_playerModel.Get(); }
    client::PlayerAcUpdater* PlayerAcUpdater() const { return m_acUpdater.Get(); }
    client::CameraVisibility* CameraVisibility() const { return m_cameraVisibility.Get(); }
    Object* LeftMountPoint() const override { return m_weapon ? m_weapon->LeftMountPoint() : nullptr; }
    Object* RightMountPoint() const override { return m_weapon ? m_weapon->RightMountPoint() : nullptr; }

    void OnEnable() override;
    void OnDisable() override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;
    void OnLateFrame() override;

  private:
    lockstep::EntityHandle Entity() const;
    engine::ComponentTask<> InitView(lockstep::EntityHandle entity, int32_t skinId);
    void TakeModel(Object& model, int32_t skinId);
    void DropModel();
    void NotifyInstantiated(sim::Frame& frame);
    void ShowInfo(sim::Frame& frame);
    void ShowSide(sim::Frame& frame);
    void ShowOldEffects(sim::Frame& frame);
    void UpdateModel(sim::Frame& frame);
    bool IsUndisguised() const;
    float TransferHeight(sim::Frame& frame) const;

    bool m_isInit = false, m_isLinkInit = false, m_waitsForRunner = false;
    // Number of the latest loading. A model that was loaded for an earlier one is returned to its pool.
    int m_loading = 0;
    int32_t m_lastSkinId = 0;
    std::string m_modelKey; // of the current model
    Ref<Object> m_model;
    Ref<PlayerModel> m_playerModel;
    Ref<WeaponView> m_weapon;
    Ref<client::PlayerAcUpdater> m_acUpdater;
    Ref<engine::Skeleton> m_skeleton;
    Ref<client::CameraVisibility> m_cameraVisibility;
    Ref<UIOtherPlayerInfo> m_playerInfo;
    bool m_isLying = false;
    bool m_isOldKnown = false;
    std::vector<int32_t> m_oldEffects; // lasting effects whose start event was missed
};

} // namespace client
