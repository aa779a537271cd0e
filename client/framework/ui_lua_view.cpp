#include "client/framework/ui_lua_view.h"

#include "client/framework/logger_manager.h"
#include "client/framework/ui_manager.h"
#include "engine/reflect/register.h"
#include "engine/script/bind.h"

namespace client {

template <class T>
static std::optional<T> Member(const engine::ScriptValue& table, std::string_view name) {
    engine::ScriptValue value = table[name];
    if (value.IsNil()) return {};
    return value.TryAs<T>();
}

UILuaView::UILuaView(engine::ScriptValue table) : m_table(std::move(table)) {
    m_name = Member<std::string>(m_table, "__cname").value_or("");
    auto path = Member<std::string>(m_table, "AssetPath");
    if (!path) throw common::ArgumentError("UI name->" + m_name + " need init 'AssetPath' member!");
    m_assetPath = *path;
    auto style = Member<int>(m_table, "ViewStyle");
    if (!style) throw common::ArgumentError("UI name->" + m_name + " need init 'ViewStyle' member!");
    m_viewStyle = client::ViewStyle(*style);
    m_priority = client::Priority(Member<int>(m_table, "Priority").value_or(int(client::Priority::NORMAL)));
    m_enter = m_table["OnEnter"];
    m_pause = m_table["OnPause"];
    m_resume = m_table["OnResume"];
    m_exit = m_table["OnExit"];
    m_update = m_table["OnUpdate"];
}

void UILuaView::OnEnter(engine::Object& uiObj) {
    m_uiObj = &uiObj;
    if (m_enter) m_enter(m_table, m_uiObj);
}

void UILuaView::OnExit() {
    try {
        Call(m_exit);
    } catch (const std::exception& error) { // the view closes anyway
        LoggerManager::UError("UILuaView: " + m_name + ", OnExit error: " + error.what());
    }
    m_update = m_enter = m_pause = m_resume = m_exit = {};
}

// UILuaView(table):Open "UIRoot" works like Manager.UI:OpenUI(table, "UIRoot"), for scripts that keep the view.
SCRIPT_TYPE(UILuaView)
    .Properties(SCRIPT_MEMBERS(UILuaView, UIObj, Table, Name, AssetPath, Priority, ViewStyle))
    .Constructor<engine::ScriptValue>()
    .Function(
        "Open",
        +[](std::shared_ptr<UILuaView> view, const std::string& root) { UIManager::Instance().OpenUI(view, root); })
    .Function("Close", +[](UILuaView& view) { UIManager::Instance().CloseUI(&view); });

} // namespace client
