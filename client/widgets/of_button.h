#pragma once
#include <functional>

#include "common/event.h"
#include "engine/scene/component.h"

namespace engine {
struct Button;
class Object;
} // namespace engine
namespace client {

// An on/off switch with an object for each state. Initially on.
class OfButton : public engine::Component {
  public:
    engine::Ref<engine::Object> onNode, offNode;

    void Init();
    bool IsOn() const { return m_isOn; }
    void SetValue(bool isOn); // notifies the listeners if the value changes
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
