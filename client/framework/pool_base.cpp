#include "client/framework/pool_base.h"

namespace client {

engine::Object& PoolRoot(const std::string& name) {
    if (engine::Object* found = engine::Scene::Find(name)) return *found;
    engine::Object& root = engine::NewObject(name);
    engine::KeepOverLoads(root);
    return root;
}

} // namespace client
