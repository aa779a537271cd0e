#include "client/framework/ui_manager.h"

#include <algorithm>

#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_lua_view.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/script/bind.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(UIManager, engine::Component)

constexpr const char* MainUINodePath = "Prefabs/UI/MainUINode";

void UIManager::Init() {
    m_views.Clear();
    Object& node = engine::Instantiate(engine::Template(MainUINodePath));
    node.Name = "MainUINode";
    m_mainUINode = &node;
    m_mainCameraObj = FindChild(&node, "MainCamera", true);
    m_uiCameraObj = FindChild(&node, "UICamera", true);
    m_uiCameraFocus = FindChild(&node, "UICameraFocus", true);
    m_uiGameInfo50 = FindChild(&node, "UIGame/UIGameInfo50", true);
    engine::KeepOverLoads(node);
}

engine::Object* UIManager::Root(std::string_view name) const {
    return m_mainUINode ? m_mainUINode->Find(name) : nullptr;
}
UIManager::ViewList& UIManager::GetMList(const std::string& rootName) { return m_views.GetOrAdd(rootName); }

// --- Opening

void UIManager::OpenUI(engine::ScriptValue table, const std::string& rootName) {
    if (table) OpenUI(std::make_shared<UILuaView>(std::move(table)), rootName);
}

void UIManager::OpenUI(std::shared_ptr<IView> view, const std::string& rootName) {
    if (!view) return;
    if (const Object* original = view->UIObj()) {
        InitUI(view, original, rootName);
        return;
    }
    const std::string path = view->AssetPath();
    const IView* owner = view.get();
    auto open = [self = engine::Ref<UIManager>(this), view = std::move(view), rootName](const Object* original) {
        if (self) self->InitUI(view, original, rootName); // the game may have ended by then
    };
    ResManager::Instance().LoadAssetAsync<Object>(path, std::move(open), owner);
}

void UIManager::InitUI(const std::shared_ptr<IView>& view, const Object* original, const std::string& rootName) {
    if (!original) throw common::ArgumentError("There is no view \"" + view->AssetPath() + "\".");
    Object* root = Root(rootName);
    if (!root) throw common::ArgumentError("There is no UI root \"" + rootName + "\".");
    Object& made = engine::Instantiate(*original, root);
    made.Position = glm::vec3(0);
    made.Rotation = glm::quat(1, 0, 0, 0);
    made.Scale = glm::vec3(1);
    try {
        view->OnEnter(made);
    } catch (...) { // not in the list yet: CloseUI couldn't destroy it
        made.Destroy();
        ResManager::Instance().ReleaseAsset(view.get());
        throw;
    }
    if (ViewList& before = GetMList(rootName); !before.empty()) std::shared_ptr(before.back())->OnPause();
    // Looked up again after each callback, since views may open and close others.
    ViewList& list = GetMList(rootName);
    list.push_back(view);
    std::ranges::stable_sort(list, {}, [](const auto& each) { return each->Priority(); });
    UpdateSiblingIndex(rootName);
    UpdateStyle(rootName);
    view->OnResume();
}

void UIManager::UpdateSiblingIndex(const std::string& rootName) {
    int index = 0;
    for (const auto& view : GetMList(rootName)) {
        if (Object* object = view->UIObj()) object->SetSiblingIndex(index);
        ++index;
    }
}

// Shows the topmost views, down to the first one that covers those below.
void UIManager::UpdateStyle(const std::string& rootName) {
    bool isCovered = false;
    for (const auto& view : ViewList(GetMList(rootName).rbegin(), GetMList(rootName).rend())) {
        if (Object* object = view->UIObj()) object->SetActive(!isCovered);
        isCovered |= view->ViewStyle() != client::ViewStyle::NORMAL;
    }
}

// --- Closing

void UIManager::CloseUI(const IView* view) {
    for (auto [rootName, list] : m_views) {
        auto at = std::ranges::find(list, view, [](const auto& each) { return each.get(); });
        if (at == list.end()) continue;
        std::shared_ptr<IView> closed = *at;
        std::string name = rootName;
        closed->OnExit();
        std::erase(GetMList(name), closed);
        if (Object* object = closed->UIObj()) object->Destroy();
        ResManager::Instance().ReleaseAsset(closed.get());
        UpdateStyle(name);
        if (ViewList& left = GetMList(name); !left.empty()) std::shared_ptr(left.back())->OnResume();
        return;
    }
}

void UIManager::CloseUI(const engine::ScriptValue& table) {
    const IView* found = nullptr;
    for (auto [rootName, list] : m_views)
        for (const auto& each : list)
            if (auto* view = dynamic_cast<const UILuaView*>(each.get()); view && view->Table() == table) {
                found = view;
                break;
            }
    CloseUI(found);
}

void UIManager::CloseAllUI() {
    std::vector<std::string> roots;
    for (auto [rootName, list] : m_views) roots.push_back(rootName);
    for (const std::string& name : roots)
        while (!GetMList(name).empty()) CloseUI(GetMList(name).back().get());
    m_views.Clear();
}

void UIManager::ResetGame() {
    CloseAllUI();
    DuvSceneManager::Instance().LoadScene("Login");
}

void UIManager::OnFrame() {
    std::vector<std::shared_ptr<IView>> open; // a copy: views may open and close others
    for (auto [rootName, list] : m_views) open.insert(open.end(), list.begin(), list.end());
    const auto isClosed = [this](const std::shared_ptr<IView>& view) {
        for (auto [rootName, list] : m_views)
            if (std::ranges::find(list, view) != list.end()) return false;
        return true;
    };
    for (const auto& view : open) {
        if (isClosed(view)) continue;
        try {
            view->OnUpdate();
        } catch (const std::exception& error) { // the other views are updated, too
            common::SimLog::Exception(error);
        }
    }
}

void UIManager::OnQuit() {
    CloseAllUI();
    UGlobalSingleton::OnQuit();
}

// --- Plain objects

void UIManager::Open(Object* object, const std::string& rootName) {
    if (object) object->SetParent(Root(rootName));
}
void UIManager::Close(Object* object) {
    if (object) object->Destroy();
}
void UIManager::AddToUICameraFocus(Object* object, float x, float y, float z) {
    if (!object) return;
    object->SetParent(UICameraFocus());
    object->Position = {x, y, z};
}

void UIManager::DestroyRootDefaultBackground() {
    if (Object* background = Root("UIRoot/DefaultBackground")) background->Destroy();
}
void UIManager::SwitchRootDefaultBackground(bool isShown) {
    if (Object* background = Root("UIRoot/DefaultBackground")) background->SetActive(isShown);
}
float UIManager::GetUIRootWidth() {
    Object* root = Root("UIRoot");
    return root ? engine::SizeOf(*root).x : 0;
}

void UIManager::SetAnchorsOffset(Object* obj, bool isForce, float offset, Object* background, float bgOffset) {
    glm::vec4 safe = engine::Screen::SafeArea(); // x, y, width, height
    if (!obj || !obj->Rect || safe.x <= 0) return;
    float ratio = safe.x / safe.z * 0.5f;
    bool isLeft = engine::Screen::IsLandscapeLeft();
    float left = isForce && isLeft ? ratio : offset;
    float right = isForce && !isLeft ? ratio : offset;
    if (background && background->Rect) background->Rect->SizeDelta.x += safe.z * (left + bgOffset) * 0.5f;
    obj->Rect->AnchorMin.x += left;
    obj->Rect->AnchorMax.x -= right;
}

static void OpenUI(UIManager& ui, engine::ScriptValue view, const std::string& root) {
    ui.OpenUI(std::move(view), root);
}
static void CloseUI(UIManager& ui, engine::ScriptValue view) { ui.CloseUI(view); }
SCRIPT_TYPE(UIManager)
    .Properties(SCRIPT_MEMBERS(UIManager, MainUINode, UICameraFocus, MainCameraObj, UICameraObj, UIGameInfo50))
    .Functions(SCRIPT_MEMBERS(UIManager, CloseAllUI, ResetGame, AddToUICameraFocus, GetUIRootWidth, SetAnchorsOffset,
                              Open, Close))
    .Function("OpenUI", &OpenUI)
    .Function("CloseUI", &CloseUI);

} // namespace client
