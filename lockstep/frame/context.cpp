#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/frame.h"
#include "lockstep/nav/navigation.h"
#include "lockstep/physics/physics.h"

namespace lockstep {

FrameSharedContext::FrameSharedContext(Settings settings)
    : m_settings(std::move(settings)),
      m_slices(m_settings.Session.Threads, m_settings.Session.MinParallelMicros),
      m_events(std::move(m_settings.Events)) {
    m_commands.Add(std::make_unique<SimDebugCommand>());
    m_commands.Add(std::make_unique<GroupedCommand>(&m_commands));
    int capacity = m_settings.Simulation ? m_settings.Simulation->EntityCapacity : 2048;
    m_physics = std::make_unique<PhysicsEngine3D>(m_settings.Map, m_slices.Threads(), capacity);
    m_navigation = std::make_unique<NavEngine>(m_settings.Map);
    int index = 0;
    for (const auto& system : m_settings.Systems) {
        system->RuntimeIndex = index++;
        for (const auto& [type, handler] : system->Signals.Added) m_added[type].push_back({system.get(), &handler});
        for (const auto& [type, handler] : system->Signals.Removed) m_removed[type].push_back({system.get(), &handler});
    }
}

FrameSharedContext::~FrameSharedContext() = default;

} // namespace lockstep
