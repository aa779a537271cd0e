#include "client/widgets/duv_select_button.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"

namespace client {

COMPONENT(DuvSelectButton, engine::Component, type, m_selectNode, selectNodes, bindingString, bindEvent, SetSelect,
          CheckSelect, IsSelect, AddSelectNode, RemoveSelectNode, AddClickEvent, RemoveClickEvent, SetBindingString)

using Group = std::vector<engine::Ref<DuvSelectButton>>;

std::map<std::string, Group>& DuvSelectButton::Dict() {
    static std::map<std::string, Group> groups;
    return groups;
}

void DuvSelectButton::OnAwake() {
    m_btn = Owner().Get<engine::Button>();
    if (type.empty()) return;
    Group& group = Dict()[type];
    group.push_back(this);
    m_isSelect = group.size() == 1;
    UpdateSelectAction();
    UpdateSelectNodes();
    if (m_btn) m_btn->onClick.Handlers.Add([this] { OnClick(); }, this);
}

void DuvSelectButton::OnDestroy() {
    if (type.empty()) return;
    if (auto found = Dict().find(type); found != Dict().end()) {
        std::erase(found->second, this);
        if (found->second.empty()) Dict().erase(found);
    }
    if (m_btn) m_btn->onClick.Handlers.RemoveOwner(this);
}

void DuvSelectButton::UpdateSelect(bool isForce) {
    auto found = Dict().find(type);
    if (found == Dict().end()) return;
    for (const auto& each : Group(found->second)) // copied: an action may create or destroy buttons
        if (each) each->UpdateState(each == this, isForce);
}
void DuvSelectButton::UpdateState(bool isSelect, bool isForce) {
    if (!isForce && m_isSelect == isSelect) return;
    m_isSelect = isSelect;
    UpdateSelectAction();
    UpdateSelectNodes();
}
bool DuvSelectButton::CheckSelect(const std::string& str) {
    UpdateState(bindingString == str, true);
    return m_isSelect;
}

void DuvSelectButton::UpdateSelectAction() {
    if (!m_isSelect) return;
    for (const auto& [number, action] : std::vector(m_clickActions))
        if (action) action(bindingString);
    bindEvent.Raise();
}

engine::Object* DuvSelectButton::SelectNode() const {
    return m_selectNode ? m_selectNode.Get() : Owner().Find("SelectNode");
}
void DuvSelectButton::UpdateSelectNodes() {
    SetShown(SelectNode(), m_isSelect);
    for (const auto& node : selectNodes) SetShown(node, m_isSelect);
}
void DuvSelectButton::AddSelectNode(engine::Object* node) {
    if (std::ranges::find(selectNodes, node) == selectNodes.end()) selectNodes.push_back(node);
    UpdateSelectNodes();
}
void DuvSelectButton::RemoveSelectNode(engine::Object* node) { std::erase(selectNodes, node); }

int DuvSelectButton::AddClickEvent(Action action) {
    m_clickActions.emplace_back(++m_lastNumber, action);
    const int number = m_lastNumber;
    if (action && m_isSelect) action(bindingString);
    return number;
}
void DuvSelectButton::RemoveClickEvent(int number) {
    std::erase_if(m_clickActions, [number](const auto& each) { return each.first == number; });
}

} // namespace client
