#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_controller.h"
#include "client/effects/visibility.h"
#include "client/views/player_ac_updater.h"
#include "client/views/player_model.h"
#include "client/views/weapon_view.h"
#include "engine/scene/component_task.h"

// Beside the entity view of a character that somebody plays: shows the model of his skin, the ring under him and the
// panel over him, and keeps them in step with the simulation.
namespace engine {
struct Skeleton;
}
namespace client {

class UIOtherPlayerInfo;

class PlayerView : public SimViewCallbacks, public HandPoints {
  public:
    static inline std::vector<PlayerView*> Views;              // the live ones
    static PlayerView* GetView(lockstep::EntityHandle entity); // null: he has none
    static bool IsShowInfo(sim::Frame& frame);                 // panels over the others

    // Of the template.
    float yOffset = 2.3f, yOffset2 = 0;                // of the panel
    float maxTransferHeight = 3;                       // when something throws him through the air
    int deathDelayTime = 120, deathDelayShowTime = 10; // ticks until a dead one is gone, and until his mark shows
    Ref<Object> modelParent;
    Ref<ModelRenderer> ring;
    Ref<Object> m_AimTarget; // shows while a shot would hit him, unless it gave him away

    WeaponView* Weapon() const { return m_weapon.Get(); } // null: no model yet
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
    ComponentTask<> InitView(lockstep::EntityHandle entity, int32_t skinId);
    void TakeModel(Object& model, int32_t skinId);
    void DropModel();
    void TellInstantiated(sim::Frame& frame);
    void ShowInfo(sim::Frame& frame);
    void ShowSide(sim::Frame& frame);
    void ShowOldEffects(sim::Frame& frame);
    void UpdateModel(sim::Frame& frame);
    bool IsSeenAsHimself() const;
    float TransferHeight(sim::Frame& frame) const;

    bool m_isInit = false, m_isLinkInit = false, m_waitsForRunner = false;
    int m_loading = 0; // counts what was begun: a model that comes too late goes back
    int32_t m_lastSkinId = 0;
    std::string m_modelKey; // of the held model
    Ref<Object> m_model;
    Ref<PlayerModel> m_playerModel;
    Ref<WeaponView> m_weapon;
    Ref<client::PlayerAcUpdater> m_acUpdater;
    Ref<Skeleton> m_skeleton;
    Ref<client::CameraVisibility> m_cameraVisibility;
    Ref<UIOtherPlayerInfo> m_playerInfo;
    bool m_isLying = false;
    bool m_isOldKnown = false;
    std::vector<int32_t> m_oldEffects; // that began before this game saw him, or while it heard nothing
};

} // namespace client
