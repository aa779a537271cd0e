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

// One of several buttons of which one is chosen, such as tabs. The first of a group begins as the chosen one.
class DuvSelectButton : public engine::Component {
  public:
    using Action = std::function<void(const std::string&)>;

    std::string type;                                     // its group; empty: none, and it takes no clicks
    engine::Ref<engine::Object> m_selectNode;             // shows while it is chosen; none: the child "SelectNode"
    std::vector<engine::Ref<engine::Object>> selectNodes; // so do these
    std::string bindingString;                            // what it stands for
    engine::UIEvent<> bindEvent;                          // it is chosen

    static std::map<std::string, std::vector<engine::Ref<DuvSelectButton>>>& Dict(); // by group, as they came

    void SetSelect(bool isForce) { UpdateSelect(isForce); } // forced: the actions run again
    void UpdateSelect(bool isForce);
    void UpdateState(bool isSelect, bool isForce);
    void UpdateSelectAction();
    void UpdateSelectNodes();
    bool CheckSelect(const std::string& str); // chooses it if it stands for that; the others of the group stay
    bool IsSelect() const { return m_isSelect; }
    void AddSelectNode(engine::Object* node);
    void RemoveSelectNode(engine::Object* node);
    int AddClickEvent(Action action); // its number; at once when it is chosen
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
