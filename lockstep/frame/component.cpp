#include "lockstep/frame/component.h"

#include <mutex>

#include "lockstep/assets/value_template.h"
#include "lockstep/frame/components.h"

namespace lockstep {
namespace {

ComponentRegistry& Instance() {
    static ComponentRegistry registry;
    return registry;
}

} // namespace

void ComponentRegistry::Initialize(void (*registerGame)(ComponentRegistry&)) {
    static std::once_flag once;
    std::call_once(once, [&] {
        ComponentRegistry& r = Instance();
        r.Add<Pose3D>();
        r.Add<PhysicsCollider3D>();
        r.Add<EntityView>();
        r.Add<MapEntityLink>();
        r.Add<PathfinderComponent>();
        r.Add<SteeringComponent>();
        r.Add<AvoidanceComponent>();
        r.m_types.resize(FirstGameComponent);
        if (registerGame) registerGame(r);
    });
}

const ComponentRegistry& ComponentRegistry::Get() { return Instance(); }

void ComponentRegistry::AddType(int id, const ComponentType& type) {
    if (id != Count() || Count() == MaxComponentTypes)
        throw common::InvalidOperationError("component " + std::string(type.Name) + " is registered out of order");
    m_types.push_back(type);
}

int ComponentRegistry::Find(std::string_view name) const {
    for (int i = 1; i < Count(); ++i)
        if (m_types[size_t(i)].Name == name) return i;
    return 0;
}

} // namespace lockstep
