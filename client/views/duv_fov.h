#pragma once
#include <array>
#include <unordered_map>
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/class_info.h"
#include "lockstep/math/vector.h"
#include "sim/model/enums.h"

// What the followed player can't see because something stands in the way: a map of distances around him. Sits beside a
// player's entity view; only the followed one's works.
namespace sim {
class Frame;
struct EnvEntity;
} // namespace sim
namespace client {

class DuvFov : public SimViewCallbacks {
  public:
    static constexpr int MaxObstacleCount = 32, MaxSampleCount = 1080;

    float correct = 0.1f; // an entity hides only when both points so far beside it do
    sim::StealthType stealthType = sim::StealthType::Default;
    sim::PeculiarType peculiarType = sim::PeculiarType::Ignore;

    float FovRange() const;
    // Where sight ends, in units: a third of a degree each, from -180 degrees on, from X towards Z.
    const std::array<float, MaxSampleCount>& PolarMap() const { return m_PolarMap; }
    int BlindSpotBoxCount() const;
    int BlindSpotCylinderCount() const;
    const std::unordered_map<lockstep::EntityHandle, sim::EnvEntity>& EntityLookup() const; // enemies in range
    const std::unordered_map<int, bool>& PropLookup() const;                                // prop nodes: in view

    // Hidden from the followed player. False while the darkness is switched off.
    bool InBlindSpot(float x, float z, float range, bool showLog = false) const;
    bool InBlindSpot(lockstep::EntityHandle target) const;
    bool IsPropInFov(int nodeId) const;

    bool IsEntityValid() const;
    bool IsCameraFollow() const;
    bool IsTeammate(sim::Frame& frame) const;
    bool IsFovValid(sim::Frame& frame) const { return IsCameraFollow() || IsTeammate(frame); }

  private:
    std::array<float, MaxSampleCount> m_PolarMap{};
};

} // namespace client
