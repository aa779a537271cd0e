#pragma once
#include "engine/scene/component.h"

// Base class of components that receive the running battle's callbacks while they are enabled, in a fixed order.
//     struct Clock : SimViewCallbacks { void OnUpdateView(sim::Frame& frame) override { ... } };
namespace lockstep {
class SimGame;
}
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref, lockstep::SimGame;

class SimViewCallbacks : public engine::Component {
  public:
    virtual void OnGameStart(SimGame&) {}
    virtual void OnGameResync(SimGame&) {} // the battle jumped to a snapshot
    // Called once per rendered frame, whether or not ticks were due, with the verified frame.
    virtual void OnUpdateView(sim::Frame&) {}
    virtual void OnGameDestroyed(SimGame&) {} // before the battle's frames are deleted

    // Lower values are called first; equal ones in the order in which they were enabled.
    virtual int ViewOrder() const { return 0; }
    static constexpr int SyncOrder = -1000, CameraOrder = -100;

    ~SimViewCallbacks() override;

  protected:
    void OnEnable() override; // overrides must call the base class first
    void OnDisable() override;
};

} // namespace client
