#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Small parts of the battle's display that every layout may use.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

struct UIOnlineView : Component { // for online battles only
    Ref<Object> node;
    void OnEnable() override;
};

// How many still live, and how many the player has taken out.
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
struct UIProgressItem : Component {
    Ref<engine::Image> fillImg;
    void UpdateData(sim::Frame& frame, lockstep::EntityHandle entity);
};

} // namespace client
