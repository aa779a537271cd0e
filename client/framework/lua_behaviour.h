#pragma once
#include <array>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "engine/script/script.h"

namespace client {

// Attaches a script's table to a scene object: the table's functions Awake, OnEnable, Start, Update, LateUpdate,
// FixedUpdate, OnDisable, OnDestroy and OnApplicationQuit are called with the table. An object may have several,
// distinguished by name.
class LuaBehaviour : public engine::Component {
  public:
    std::string tableName;
    engine::ScriptValue LuaTable;

    // These return the table, or nil.
    static engine::ScriptValue Add(engine::Object* object, engine::ScriptValue table, const std::string& className);
    static engine::ScriptValue Set(engine::Object* object, engine::ScriptValue table, const std::string& tableName);
    static engine::ScriptValue Get(engine::Object* object, const std::string& tableName);
    static LuaBehaviour* GetLuaMonoComponent(engine::Object* object, const std::string& tableName);
    static std::vector<engine::ScriptValue> ExecutionMethod(engine::Object* object, const std::string& tableName,
                                                            const std::string& function, engine::ScriptValue arguments);
    void ClearCall(); // stops calling the table's functions

    void OnEnable() override { Forward(Enabled); }
    void OnFixedStep() override { Forward(FixedUpdate); }
    void OnFrame() override { Forward(Update); }
    void OnLateFrame() override { Forward(LateUpdate); }
    void OnDisable() override { Forward(Disabled); }
    void OnDestroy() override;
    void OnQuit() override;

  private:
    enum Function { Update, FixedUpdate, LateUpdate, Enabled, Disabled, Destroyed, ApplicationQuit, Count };
    void InitLuaFunction(engine::ScriptValue table, const std::string& name);
    void Forward(Function function);
    void ForwardLast(Function function);

    std::array<engine::ScriptValue, Count> m_functions;
    bool m_isInit = false;
};

} // namespace client
