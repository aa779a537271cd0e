#pragma once
#include "client/framework/view.h"
#include "engine/script/script.h"

namespace client {

// A view written in Lua: a table with AssetPath and ViewStyle, and optionally the functions OnEnter(self, uiObj),
// OnPause, OnResume, OnUpdate and OnExit.
class UILuaView : public IView {
  public:
    explicit UILuaView(engine::ScriptValue table); // ArgumentError: AssetPath or ViewStyle is missing

    engine::Object* UIObj() const override { return m_uiObj.Get(); }
    std::string AssetPath() const override { return m_assetPath; }
    client::Priority Priority() const override { return m_priority; }
    client::ViewStyle ViewStyle() const override { return m_viewStyle; }
    void OnEnter(engine::Object& uiObj) override;
    void OnPause() override { Call(m_pause); }
    void OnResume() override { Call(m_resume); }
    void OnExit() override;
    void OnUpdate() override { Call(m_update); }

    const engine::ScriptValue& Table() const { return m_table; }
    const std::string& Name() const { return m_name; }

  private:
    void Call(const engine::ScriptValue& function) const {
        if (function) function(m_table);
    }

    engine::Ref<engine::Object> m_uiObj;
    engine::ScriptValue m_table;
    std::string m_name, m_assetPath;
    client::Priority m_priority;
    client::ViewStyle m_viewStyle;
    engine::ScriptValue m_update, m_enter, m_pause, m_resume, m_exit;
};

} // namespace client
