#pragma once
#include <array>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "engine/script/script.h"

namespace client {

// Gives a scene object the behaviour of a script's table: its functions Awake, OnEnable, Start, Update, LateUpdate,
// FixedUpdate, OnDisable, OnDestroy and OnApplicationQuit are called with the table. An object may carry several, told
// apart by their names.
class LuaBehaviour : public engine::Component {
  public:
    std::string tableName;
    engine::ScriptValue LuaTable;

    // Each gives the table, or nothing.
    static engine::ScriptValue Add(engine::Object* object, engine::ScriptValue table, const std::string& className);
    static engine::ScriptValue Set(engine::Object* object, engine::ScriptValue table, const std::string& tableName);
    static engine::ScriptValue Get(engine::Object* object, const std::string& tableName);
    static LuaBehaviour* GetLuaMonoComponent(engine::Object* object, const std::string& tableName);
    static std::vector<engine::ScriptValue> ExecutionMethod(engine::Object* object, const std::string& tableName,
                                                            const std::string& function, engine::ScriptValue arguments);
    void ClearCall(); // the table's functions are called no more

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
