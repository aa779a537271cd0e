#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/framework/singleton.h"
#include "client/framework/view.h"
#include "common/ordered_map.h"
#include "engine/script/script.h"

namespace client {

// The main UI node with its cameras and named roots, and the stack of open views under each root.
//     UIManager::Instance().OpenUI(view, "UIRoot");
class UIManager : public UGlobalSingleton<UIManager> {
  public:
    void OpenUI(std::shared_ptr<IView> view, const std::string& rootName);
    void OpenUI(engine::ScriptValue table, const std::string& rootName); // a view written in Lua
    void CloseUI(const IView* view);
    void CloseUI(const engine::ScriptValue& table);
    void CloseAllUI();
    void ResetGame(); // closes all views and returns to the login

    // Plain objects, outside the view stacks.
    void Open(engine::Object* object, const std::string& rootName);
    void Close(engine::Object* object);
    void AddToUICameraFocus(engine::Object* object, float x, float y, float z);

    // Preloads the dialogs and overlays that all scenes share.
    void LoadCommon(); // defined in setup/ui_common.cpp

    // The default background of "UIRoot", shown until a view takes its place.
    void DestroyRootDefaultBackground();
    void SwitchRootDefaultBackground(bool isShown);
    float GetUIRootWidth();
    // Keeps a panel clear of the screen's notch.
    void SetAnchorsOffset(engine::Object* obj, bool isForce, float offset, engine::Object* background = nullptr,
                          float bgOffset = 0);

    using ViewList = std::vector<std::shared_ptr<IView>>; // the last one is the top
    ViewList& GetMList(const std::string& rootName);
    engine::Object* Root(std::string_view name) const; // "UIRoot", "UIGame/UIGameInfo50"; null: none

    engine::Object* MainUINode() const { return m_mainUINode.Get(); }
    engine::Object* MainCameraObj() const { return m_mainCameraObj.Get(); }
    engine::Object* UICameraObj() const { return m_uiCameraObj.Get(); }
    engine::Object* UICameraFocus() const { return m_uiCameraFocus.Get(); }
    engine::Object* UIGameInfo50() const { return m_uiGameInfo50.Get(); }

    void Init() override;
    void OnFrame() override;
    void OnQuit() override;

  private:
    void InitUI(const std::shared_ptr<IView>& view, const engine::Object* original, const std::string& rootName);
    void UpdateSiblingIndex(const std::string& rootName);
    void UpdateStyle(const std::string& rootName);

    common::OrderedMap<std::string, ViewList> m_views; // by root
    engine::Ref<engine::Object> m_mainUINode, m_mainCameraObj, m_uiCameraObj, m_uiCameraFocus, m_uiGameInfo50;
};

} // namespace client
