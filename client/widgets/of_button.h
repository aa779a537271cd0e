#pragma once
#include <functional>

#include "common/event.h"
#include "engine/scene/component.h"

namespace engine {
struct Button;
class Object;
} // namespace engine
namespace client {

// A switch with a picture for on and one for off. A new one is on.
class OfButton : public engine::Component {
  public:
    engine::Ref<engine::Object> onNode, offNode;

    void Init();
    bool IsOn() const { return m_isOn; }
    void SetValue(bool isOn); // tells the listeners when it changes
    void AddListener(std::function<void(bool)> action);
    void OnClick() { SetValue(!m_isOn); }

    void OnAwake() override { Init(); }
    void OnDestroy() override;

  private:
    void ShowState();
    engine::Ref<engine::Button> m_btn;
    bool m_isInit = false, m_isOn = true;
    common::Event<bool> m_onValueChanged;
};

} // namespace client
