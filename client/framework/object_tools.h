#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "common/value.h"
#include "engine/reflect/class_info.h"

namespace engine {
class Object;
class Component;
} // namespace engine
// Finds and creates scene objects by name or asset key, for views and scripts.
namespace client::ObjectTools {
using engine::Object;

void RemoveGameObject(Object* object);
// The first object of that name below the root, direct children first. Without a root, searches the whole scene.
Object* FindTransform(const Object* root, std::string_view name);
Object* FindGameObject(const Object* root, std::string_view name);
engine::Component* AddComponent(Object& object, const engine::ClassInfo& type); // the existing one, or a new one
engine::Component* GetComponent(const Object& object, const engine::ClassInfo& type);
std::string Replace(std::string text, std::string_view old, std::string_view with);

// A new instance at the parent's position. Null: no such asset.
Object* AddGameObject(const std::string& key, Object* parent = nullptr, bool notDestroy = false);
Object* AddGameObject(const Object* original, Object* parent = nullptr, bool notDestroy = false);
// AddGameObject below a root of the main UI node: "UITop", "UILoading", "UIGame45", ...
Object* AddUIGameObject(const std::string& key, std::string_view rootName = "", bool notDestroy = false);
Object* AddUIGameObject(const Object* original, std::string_view rootName = "", bool notDestroy = false);

} // namespace client::ObjectTools
