#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/game_event.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

namespace client {

class AudioSourceInfo;
class EffectController;

// Shows a progress ring at each casting, a channelled area of the simulation.
class CastingControl : public SimViewCallbacks {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/CastingControl.prefab";
    static void Show();
    static void Hide();
    void OnAwake() override;
    void OnEnable() override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;
};

// Component of a map object that the simulation can remove: plays an explosion when it does.
class UIEntityRemoveView : public engine::Component {
  public:
    engine::Ref<engine::Object> blastAn; // with an Animation
    engine::Ref<AudioSourceInfo> blastAudio;
    int32_t effectId = 0;

    void OnDisableMapEntity(const GameEvent::Args& args); // args: the removed entity's handle
    void OnEnable() override;
    void OnDisable() override;

  private:
    bool IsTime() const;
    lockstep::EntityHandle m_entityRef;
    engine::Ref<EffectController> m_effectController;
};

struct RemoveOnPlay : engine::Component { // for objects that are needed only for editing the map
    void OnAwake() override { Owner().Destroy(); }
};

} // namespace client
