// The engine functions available to scripts.
#include "common/format.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/assets/assets.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/random.h"
#include "engine/scene/scene.h"
#include "engine/script/bind.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

static Component* GetComponent(Object& object, const ClassInfo* type) { return type ? object.Get(*type) : nullptr; }
static Component* GetBelow(Object& object, const ClassInfo* type, bool inactiveToo) {
    return type ? object.GetBelow(*type, inactiveToo ? Which::All : Which::Active) : nullptr;
}
static Component* AddComponent(Object& object, const ClassInfo* type) {
    if (!type) throw ScriptError("expected a component class");
    if (!object.Rect && type->IsA(ClassOf<Graphic>))
        throw ScriptError(common::Format("only an interface object can have a {0}", type->Name));
    return &object.Add(*type);
}
static Object* ChildAt(Object& object, int index) { // index from 0
    return index >= 0 && size_t(index) < object.Children().size() ? object.Children()[index] : nullptr;
}
static int ChildCount(Object& object) { return int(object.Children().size()); }
static void SetParent(Object& object, Object* parent, bool keepWorld) {
    object.SetParent(parent, keepWorld ? Keep::World : Keep::Local);
}
static Object* Make(Object& original, Object* parent) { return &Instantiate(original, parent); }
static Object* MakeByKey(const std::string& key, Object* parent) { return &Instantiate(Load<Object>(key), parent); }

SCRIPT_TYPE(Object)
    .Function("Get", &GetComponent)
    .Function("GetBelow", &GetBelow)
    .Function("Add", &AddComponent)
    .Function("ChildAt", &ChildAt)
    .Function("SetParent", &SetParent)
    .Property("ChildCount", &ChildCount)
    .Property("Angles", &Object::Angles, &Object::SetAngles)
    .Property("WorldPosition", &Object::WorldPosition, &Object::SetWorldPosition);

static Object* FindInScene(const std::string& name) { return Scene::Find(name); }
static void LoadScene(const std::string& name) { Scene::Load(name); }
SCRIPT_NAMESPACE(Scene)
    .Properties(SCRIPT_MEMBERS(Scene, ActiveName))
    .Function("Find", &FindInScene)
    .Function("Load", &LoadScene)
    .Function("Instantiate", &Make)
    .Function("Make", &MakeByKey);

static void Quit() {
    if (Application* app = Application::Current()) app->Quit();
}
SCRIPT_NAMESPACE(Application)
    .Property("Version", &Device::AppVersion)
    .Function("OpenUrl", &Device::OpenUrl)
    .Function("Quit", &Quit);
SCRIPT_NAMESPACE(Screen).Properties(SCRIPT_MEMBERS(Screen, Width, Height, SafeArea));
SCRIPT_NAMESPACE(Pointers).Properties(SCRIPT_MEMBERS(Pointers, SinceLastPress));

SCRIPT_NAMESPACE(Time)
    .Properties(SCRIPT_MEMBERS(Time, Delta, UnscaledDelta, Now, Frame))
    .Property("Scale", &Time::Scale, &Time::SetScale);

static void Info(const std::string& text) { common::SimLog::Info("{0}", text); }
static void Warn(const std::string& text) { common::SimLog::Warn("{0}", text); }
static void Error(const std::string& text) { common::SimLog::Error("{0}", text); }
SCRIPT_NAMESPACE(Log).Function("Info", &Info).Function("Warn", &Warn).Function("Error", &Error);

// Usage: local awaiter = task:GetAwaiter()   awaiter:OnCompleted(function() print(awaiter:GetResult()) end).
static ScriptTask& GetAwaiter(ScriptTask& task) { return task; }
static int GetResult(lua_State* lua) { return detail::SelfAt<ScriptTask>(lua).Push(lua); }
SCRIPT_TYPE(ScriptTask)
    .Function("GetAwaiter", &GetAwaiter)
    .Property("IsCompleted", &ScriptTask::IsDone)
    .Function("OnCompleted", &ScriptTask::OnDone)
    .Raw("GetResult", &GetResult);

// Further members of objects and components.
COMPONENT(Object, Object, Name, Tag, Layer, Position, Scale, IsActive, IsActiveInScene, SetActive, Destroy, Parent,
          Find, FindBelow, Path, SiblingIndex, SetSiblingIndex)
COMPONENT(Component, Component, Owner, IsEnabled, SetEnabled, IsLive, Destroy)

} // namespace engine
