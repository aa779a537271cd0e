#include "client/framework/singleton.h"

#include "engine/app/application.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

namespace client {

static engine::Ref<engine::Object> s_global;

engine::Object& GlobalGameObject() {
    if (s_global) return *s_global;
    s_global = engine::Scene::Find("UGlobalGameObject");
    if (!s_global) {
        s_global = &engine::NewObject("UGlobalGameObject");
        engine::KeepOverLoads(*s_global);
    }
    return *s_global;
}

engine::Component& AddSingleton(const engine::ClassInfo& type) { return GlobalGameObject().Add(type); }

bool CanMakeSingletons() {
    const engine::Application* app = engine::Application::Current();
    return s_global || !app || !app->IsQuitting();
}

} // namespace client
