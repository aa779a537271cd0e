#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "lockstep/frame/handles.h"

namespace sim {
class Frame;
enum class HarmSource : int32_t;
} // namespace sim
namespace client {

struct RoomData;

// Sends analytics events about the player's actions in an offline battle, and about latency. Removes itself in online
// battles.
class UILogControl : public SimViewCallbacks {
  public:
    static inline engine::Ref<UILogControl> Instance;

    float movePointInterval = 2; // seconds between two logged positions
    int32_t movePointType = 0;   // 0: positions aren't logged

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void OnHarm(lockstep::EntityHandle source, lockstep::EntityHandle target, sim::HarmSource by, int32_t val);
    void OnKill(lockstep::EntityHandle victim, lockstep::EntityHandle killer, sim::HarmSource by);
    void LogMovePoint();
    float m_movePointInterval = 0, m_pingTime = 0;
};

} // namespace client
