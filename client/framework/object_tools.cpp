#include "client/framework/object_tools.h"

#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/framework/time_utils.h"
#include "client/framework/ui_manager.h"
#include "engine/script/bind.h"
#include "engine/ui/rectangle.h"

namespace client {

namespace ObjectTools {

void RemoveGameObject(Object* object) {
    if (object) object->Destroy();
}
Object* FindTransform(const Object* root, std::string_view name) {
    return root ? FindChild(root, name, true) : engine::Scene::Find(name);
}
Object* FindGameObject(const Object* root, std::string_view name) { return FindTransform(root, name); }

engine::Component* AddComponent(Object& object, const engine::ClassInfo& type) {
    engine::Component* found = object.Get(type);
    return found ? found : &object.Add(type);
}
engine::Component* GetComponent(const Object& object, const engine::ClassInfo& type) { return object.Get(type); }

std::string Replace(std::string text, std::string_view old, std::string_view with) {
    if (old.empty()) throw common::ArgumentError("old");
    for (size_t at = 0; (at = text.find(old, at)) != text.npos; at += with.size()) text.replace(at, old.size(), with);
    return text;
}

Object* AddGameObject(const Object* original, Object* parent, bool notDestroy) {
    if (!original) return nullptr;
    Object& made = engine::Instantiate(*original, parent);
    if (notDestroy && !made.Parent()) engine::KeepOverLoads(made); // a child object lives as long as its parent
    made.Position = glm::vec3(0);
    made.Rotation = glm::quat(1, 0, 0, 0);
    made.Scale = glm::vec3(1);
    return &made;
}
Object* AddGameObject(const std::string& key, Object* parent, bool notDestroy) {
    return AddGameObject(ResManager::Instance().LoadAssetSync<Object>(key), parent, notDestroy);
}

static Object* UIRoot(std::string_view name) {
    return name.empty() ? nullptr : FindTransform(UIManager::Instance().MainUINode(), name);
}
Object* AddUIGameObject(const std::string& key, std::string_view rootName, bool notDestroy) {
    return AddGameObject(key, UIRoot(rootName), notDestroy);
}
Object* AddUIGameObject(const Object* original, std::string_view rootName, bool notDestroy) {
    return AddGameObject(original, rootName.empty() ? UIManager::Instance().MainUINode() : UIRoot(rootName),
                         notDestroy);
}

} // namespace ObjectTools

// For scripts.
static engine::Component* AddComponent(engine::Object& object, const engine::ClassInfo* type) {
    return type ? ObjectTools::AddComponent(object, *type) : nullptr;
}
static engine::Component* GetComponent(engine::Object& object, const engine::ClassInfo* type) {
    return type ? ObjectTools::GetComponent(object, *type) : nullptr;
}
// From an asset key or a template object.
static engine::Object* AddGameObject(const engine::ScriptValue& what, engine::Object* parent, bool notDestroy) {
    if (what.IsText()) return ObjectTools::AddGameObject(what.As<std::string>(), parent, notDestroy);
    return ObjectTools::AddGameObject(what.As<engine::Ref<engine::Object>>().Get(), parent, notDestroy);
}
static engine::Object* AddUIGameObject(const engine::ScriptValue& what, const std::string& rootName, bool notDestroy) {
    if (what.IsText()) return ObjectTools::AddUIGameObject(what.As<std::string>(), rootName, notDestroy);
    return ObjectTools::AddUIGameObject(what.As<engine::Ref<engine::Object>>().Get(), rootName, notDestroy);
}
static int NewTable(lua_State* lua) {
    lua_newtable(lua);
    return 1;
}
static int KeysOf(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    lua_newtable(lua);
    int count = 0;
    for (lua_pushnil(lua); lua_next(lua, 1); lua_pop(lua, 1)) {
        lua_pushvalue(lua, -2);
        lua_rawseti(lua, 2, ++count);
    }
    return 1;
}
static void AwaitForMs(int32_t ms, std::function<void()> action) { TimeUtils::DelayDo(std::move(action), ms); }
SCRIPT_NAMESPACE(ObjectTools)
    .Functions(SCRIPT_MEMBERS(ObjectTools, FindTransform, Replace, FindGameObject, RemoveGameObject))
    .Function("AwaitForMs", &AwaitForMs)
    .Function("SetHeight", &engine::SetHeight)
    .Function("AddGameObject", &AddGameObject)
    .Function("AddUIGameObject", &AddUIGameObject)
    .Raw("NewList", &NewTable)
    .Raw("NewDict", &NewTable)
    .Raw("DictKeys", &KeysOf)
    .Function("AddComponent", &AddComponent)
    .Function("GetComponent", &GetComponent);

} // namespace client
