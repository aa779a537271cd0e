#include "lockstep/frame/core_systems.h"

#include "lockstep/assets/entity_template.h"
#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "lockstep/physics/physics.h"

namespace lockstep {
namespace {

// Does nothing per tick: filters cull entities by the prediction area. Disabling this system resets the area, which
// turns culling off.
class CullingSystem3D : public SystemBase {
  public:
    CullingSystem3D() : SystemBase("CullingSystem3D") {}
    void OnDisabled(FrameCore& frame) override { frame.Context().PredictionRadius = 0; }
};

class PhysicsSystem3D : public SystemBase {
  public:
    PhysicsSystem3D() : SystemBase("PhysicsSystem3D") {}
    void Run(FrameCore& frame) override { frame.Context().Physics().Step(frame); }
};

class NavigationSystem : public SystemBase {
  public:
    NavigationSystem() : SystemBase("NavigationSystem") {}
    void Run(FrameCore& frame) override { frame.Context().Navigation().Step(frame); }
};

class EntityTemplateSystem : public SystemBase {
  public:
    EntityTemplateSystem() : SystemBase("EntityTemplateSystem") {}
    void Run(FrameCore& frame) override {
        const SimMap* map = frame.Map();
        if (!map || frame.Core().MapLoaded) return;
        frame.Core().MapLoaded = 1;
        std::vector<EntityHandle> made;
        for (size_t i = 0; i < map->Entities.size(); ++i) made.push_back(frame.Create());
        for (size_t i = 0; i < made.size(); ++i) {
            const MapEntity& entity = map->Entities[i];
            frame.Set(made[i], MapEntityLink{int32_t(i) + 1});
            frame.Set(made[i], Pose3D{entity.Position, FixedQuaternion::Euler(entity.Rotation)});
            if (const EntityTemplate* kind = map->EntityTemplateAt(int(i))) kind->Materialize(frame, made[i], {&made});
            frame.Raise(&SignalHandlers::EntityMaterialized, made[i]);
        }
        frame.Raise(&SignalHandlers::MapChanged);
    }
};

class PlayerConnectionSystem : public SystemBase {
  public:
    PlayerConnectionSystem() : SystemBase("PlayerConnectionSystem") {}
    void Run(FrameCore& frame) override {
        BitSet22& last = frame.Core().PlayerLastConnectionState;
        for (int player = 0; player < frame.PlayerCount() && player < BitSet22::Length; ++player) {
            bool connected = frame.IsPlayerConnected(player);
            if (connected == last.IsSet(player)) continue;
            connected ? last.Set(player) : last.Clear(player);
            frame.Raise(connected ? &SignalHandlers::PlayerConnected : &SignalHandlers::PlayerDisconnected,
                        PlayerSlot(player));
        }
    }
};

} // namespace

std::unique_ptr<SystemBase> CreateCullingSystem3D() { return std::make_unique<CullingSystem3D>(); }
std::unique_ptr<SystemBase> CreatePhysicsSystem3D() { return std::make_unique<PhysicsSystem3D>(); }
std::unique_ptr<SystemBase> CreateNavigationSystem() { return std::make_unique<NavigationSystem>(); }
std::unique_ptr<SystemBase> CreateEntityTemplateSystem() { return std::make_unique<EntityTemplateSystem>(); }
std::unique_ptr<SystemBase> CreatePlayerConnectionSystem() { return std::make_unique<PlayerConnectionSystem>(); }

} // namespace lockstep
