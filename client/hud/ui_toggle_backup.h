#pragma once
#include "engine/scene/object.h"

namespace engine {
struct Image;
struct Sprite;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

// A toggle button that shows a node while it is on. Of two linked toggles at most one is on.
class UIToggleBackup : public engine::Component {
  public:
    Ref<Object> BackupNode;
    Ref<UIToggleBackup> AnotherToggle;
    bool isOn = false;

    void OnClick();
    void OnAwake() override;

  private:
    Ref<engine::Image> m_image;
    const engine::Sprite *m_on = nullptr, *m_off = nullptr;
};

} // namespace client
