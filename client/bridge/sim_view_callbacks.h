#pragma once
#include "engine/scene/component.h"

// Base of components that follow the running battle: they are called while they are live, in a fixed order.
//     struct Clock : SimViewCallbacks { void OnUpdateView(sim::Frame& frame) override { ... } };
namespace lockstep {
class SimGame;
}
namespace sim {
class Frame;
}
namespace client {

using namespace engine;
using lockstep::SimGame;

class SimViewCallbacks : public Component {
  public:
    virtual void OnGameStart(SimGame&) {}
    virtual void OnGameResync(SimGame&) {} // the battle jumped to a snapshot
    // Once a frame, after the due ticks, also when none was due: with the last tick that all agree on.
    virtual void OnUpdateView(sim::Frame&) {}
    virtual void OnGameDestroyed(SimGame&) {} // before the battle's frames go

    // Lower ones are called first; equal ones in the order in which they became live.
    virtual int ViewOrder() const { return 0; }
    static constexpr int SyncOrder = -1000, CameraOrder = -100;

    ~SimViewCallbacks() override;

  protected:
    void OnEnable() override; // whoever overrides these calls them first
    void OnDisable() override;
};

} // namespace client
