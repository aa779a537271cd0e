#include "client/views/mode_marks.h"

#include <algorithm>

#include "client/framework/duv_scene_manager.h"
#include "engine/reflect/register.h"
#include "sim/tables/birth_config.h"

namespace client {

COMPONENT(UIGameModel, engine::Component, showList, hideList)
COMPONENT(UIMapNode, engine::Component, showList, hideList)

static std::vector<engine::Ref<UIGameModel>> s_modeMarks;
static std::vector<engine::Ref<UIMapNode>> s_sceneMarks;

template <class Key>
static void Show(engine::Object& object, const std::vector<Key>& shown, const std::vector<Key>& hidden,
                 const Key& now) {
    const bool shows = std::ranges::count(shown, now) > 0 || std::ranges::count(hidden, now) == 0;
    if (object.IsActive() != shows) object.SetActive(shows);
}
template <class Mark> // newest first; a check may change the list
static void CheckAll(std::vector<engine::Ref<Mark>>& marks) {
    for (size_t i = marks.size(); i-- > 0;)
        if (i < marks.size() && marks[i]) marks[i]->CheckNode();
}
template <class Mark>
static void Remove(std::vector<engine::Ref<Mark>>& marks, const Mark* gone) {
    std::erase_if(marks, [gone](const auto& mark) { return !mark || mark == gone; });
}

void UIGameModel::CheckNode() { Show(Owner(), showList, hideList, *sim::BirthConfig::GameModel1); }
void UIGameModel::CheckAllNodes() { CheckAll(s_modeMarks); }
void UIGameModel::OnAwake() {
    s_modeMarks.emplace_back(this);
    CheckNode();
}
void UIGameModel::OnDestroy() { Remove(s_modeMarks, this); }

void UIMapNode::CheckNode() { Show(Owner(), showList, hideList, DuvSceneManager::Instance().CurrentSceneName()); }
void UIMapNode::CheckAllNodes() { CheckAll(s_sceneMarks); }
void UIMapNode::OnAwake() {
    s_sceneMarks.emplace_back(this);
    CheckNode();
}
void UIMapNode::OnDestroy() { Remove(s_sceneMarks, this); }

} // namespace client
