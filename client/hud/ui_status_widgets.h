#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Small parts of the battle's display that can be used in any layout.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

struct UIOnlineView : engine::Component { // shows its node only in online battles
    Ref<Object> node;
    void OnEnable() override;
};

// The number of living players, and of the player's kills.
class UIPlayerNumInfo : public SimViewCallbacks {
  public:
    Ref<Object> node;
    Ref<engine::Text> killNumText, liveNumText;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    int32_t m_displayAvatarNum = -1, m_displayKillCount = -1;
};

// The countdown that an entity's state graphs have started.
struct UIProgressItem : engine::Component {
    Ref<engine::Image> fillImg;
    void UpdateData(sim::Frame& frame, lockstep::EntityHandle entity);
};

} // namespace client
