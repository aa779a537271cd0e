#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "engine/scene/ui_event.h"

namespace engine {
struct Button;
}
namespace client {

// A button of a group in which exactly one is selected, such as tabs. The first one is selected initially.
class DuvSelectButton : public engine::Component {
  public:
    using Action = std::function<void(const std::string&)>;

    std::string type;                                     // name of its group; empty: not selectable
    engine::Ref<engine::Object> m_selectNode;             // visible while it is selected; unset: the child "SelectNode"
    std::vector<engine::Ref<engine::Object>> selectNodes; // further objects like m_selectNode
    std::string bindingString;                            // the value that it stands for, passed to the actions
    engine::UIEvent<> bindEvent;                          // raised when it is selected

    // All buttons by group, in the order of their creation.
    static std::map<std::string, std::vector<engine::Ref<DuvSelectButton>>>& Dict();

    void SetSelect(bool isForce) { UpdateSelect(isForce); } // forced: runs the actions again
    void UpdateSelect(bool isForce);
    void UpdateState(bool isSelect, bool isForce);
    void UpdateSelectAction();
    void UpdateSelectNodes();
    bool CheckSelect(const std::string& str); // selects it if it has this value; the rest of its group isn't updated
    bool IsSelect() const { return m_isSelect; }
    void AddSelectNode(engine::Object* node);
    void RemoveSelectNode(engine::Object* node);
    int AddClickEvent(Action action); // returns its number; called at once if the button is selected
    void RemoveClickEvent(int number);
    void SetBindingString(std::string str) { bindingString = std::move(str); }
    void OnClick() { UpdateSelect(false); }
    engine::Object* SelectNode() const;

    void OnAwake() override;
    void OnDestroy() override;

  private:
    engine::Ref<engine::Button> m_btn;
    bool m_isSelect = false;
    int m_lastNumber = 0;
    std::vector<std::pair<int, Action>> m_clickActions;
};

} // namespace client
