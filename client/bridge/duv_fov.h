#pragma once
#include <array>
#include <unordered_map>
#include <vector>

#include "client/bridge/blind_spots.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"
#include "common/ordered_map.h"
#include "engine/reflect/class_info.h"
#include "sim/model/env_info.h"
#include "sim/model/perception.h"

// The followed player's field of view: the distance to the nearest obstacle in each direction. Part of each player's
// entity view; only the followed player's is updated, and only while the fog of war is on.
namespace sim {
class Frame;
}
namespace client {

using engine::Ref;

class DuvFov : public SimViewCallbacks {
  public:
    static constexpr int MaxObstacleCount = 32, MaxCylinderCount = 8, MaxSampleCount = BlindSpotJobUtils::Bins;

    static inline auto& IsOn = common::PerGame<bool>(); // the fog of war

    float correct = 0.1f; // units to each side of an entity: it is hidden only if both points are
    sim::StealthType stealthType = sim::StealthType::Default;
    sim::PeculiarType peculiarType = sim::PeculiarType::Ignore;

    float FovRange() const { return 10; }
    // The distance at which the view is blocked, for each third of a degree, from -180 degrees, from X towards Z.
    const std::array<float, MaxSampleCount>& PolarMap() const { return m_polarMap; }
    int BlindSpotBoxCount() const { return int(m_boxes.size()); }
    int BlindSpotCylinderCount() const { return int(m_cylinders.size()); }
    int BlindSpotsCount() const { return std::min(int(m_obstacles.size()), MaxObstacleCount); }
    const std::unordered_map<lockstep::EntityHandle, sim::EnvEntity>& EntityLookup() const { return m_entityLookup; }
    // Whether each prop node is in view.
    const std::unordered_map<int, bool>& PropLookup() const { return m_propLookup; }

    // Whether obstacles hide a point or an entity from the followed player. False while the fog of war is off.
    bool InBlindSpot(float x, float z, float range, bool showLog = false) const;
    bool InBlindSpot(lockstep::EntityHandle target) const;
    bool IsPropInFov(int nodeId) const;

    bool IsEntityValid() const { return bool(Entity()); }
    bool IsCameraFollow() const;
    bool IsTeammate(sim::Frame& frame) const;
    bool IsFovValid(sim::Frame& frame) const { return IsCameraFollow() || IsTeammate(frame); }

    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    lockstep::EntityHandle Entity() const { return m_view ? m_view->EntityHandle : lockstep::EntityHandle(); }
    void InitInput();
    void UpdateMainFov(sim::Frame& frame);
    void UpdateFovObstacleList(sim::Frame& frame);
    void SendFovObstacleQuery(const sim::Frame& frame);
    void UpdateBlindSpotList();
    void UpdateEnvEntityLookup();
    bool IsHidden(glm::vec2 point, bool showLog) const;

    Ref<EntityViewBase> m_view;
    int m_inputIndex = -1; // the player's slot; -1: none
    std::vector<sim::QFovObstacle> m_obstacles, m_boxList;
    std::vector<BlindSpotBox> m_boxes;
    std::vector<BlindSpotCylinder> m_cylinders;
    std::array<float, MaxSampleCount> m_polarMap{};
    glm::vec3 m_mapFrom{0}; // the position for which m_polarMap was computed
    std::vector<sim::EnvEntity> m_enemies;
    std::unordered_map<lockstep::EntityHandle, sim::EnvEntity> m_entityLookup;
    std::vector<int32_t> m_propNodes;
    std::vector<lockstep::Bool32> m_propFovs;
    std::unordered_map<int, bool> m_propLookup;
    bool m_isBlindSpotDirty = true, m_isMapDirty = true, m_isEntityLookupDirty = true;
    int m_lastSendFrame = -1;
    float m_lastSyncTime = 0;
};

} // namespace client
