#include "client/bridge/duv_fov.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/commands/ai_control.h"
#include "sim/commands/fov_obstacle.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/env_info_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"

namespace client {

using lockstep::EntityHandle, lockstep::FixedNum;

COMPONENT(DuvFov, SimViewCallbacks, correct, stealthType, peculiarType)

static constexpr FixedNum Range = 10;
static constexpr float ForceSyncInterval = 0.2f; // seconds
static constexpr int SamePlace = 654;            // squared distance as a raw number: about 0.1 units

bool DuvFov::IsCameraFollow() const { return IsEntityValid() && CameraFollow::IsFollow(Entity()); }
bool DuvFov::IsTeammate(sim::Frame& frame) const {
    return IsEntityValid() &&
           sim::SquadUtils::Flag(frame, Entity()) == sim::SquadUtils::Flag(frame, CameraFollow::Followed());
}

void DuvFov::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_view = Owner().Get<EntityViewBase>();
    m_polarMap.fill(BlindSpotJobUtils::Nothing);
    m_isBlindSpotDirty = m_isMapDirty = m_isEntityLookupDirty = true;
    InitInput();
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventBindInput>(this, [this](sim::EventBindInput& event) {
        if (event.Entity != Entity()) return;
        InitInput();
        lockstep::SimEventDispatcher::Unsubscribe<sim::EventBindInput>(this);
    });
    Subscribe<sim::EventBanInteract>(this, [this](sim::EventBanInteract&) { InitInput(); });
}

void DuvFov::OnDisable() {
    m_inputIndex = -1;
    m_polarMap.fill(BlindSpotJobUtils::Nothing);
    m_obstacles.clear();
    m_boxList.clear();
    m_boxes.clear();
    m_cylinders.clear();
    m_enemies.clear();
    m_entityLookup.clear();
    m_propNodes.clear();
    m_propFovs.clear();
    m_propLookup.clear();
    m_lastSendFrame = -1;
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    if (EntityViewUpdaterPool* pool = EntityViewUpdaterPool::Instance()) pool->UnregisterEntityFov(Entity());
    SimViewCallbacks::OnDisable();
}

void DuvFov::InitInput() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    EntityViewUpdaterPool* pool = EntityViewUpdaterPool::Instance();
    if (!frame || !frame->Exists(Entity())) return;
    if (const auto* link = frame->TryGet<sim::InputLink>(Entity())) m_inputIndex = link->Player.Index();
    if (pool) pool->RegisterEntityFov(Entity(), *this);
}

void DuvFov::OnUpdateView(sim::Frame& frame) {
    if (IsOn && IsCameraFollow()) UpdateMainFov(frame);
}

void DuvFov::UpdateMainFov(sim::Frame& frame) {
    UpdateBlindSpotList();
    UpdateEnvEntityLookup();
    m_propLookup.clear();
    for (size_t i = 0; i < std::min(m_propNodes.size(), m_propFovs.size()); ++i)
        m_propLookup[m_propNodes[i]] = m_propFovs[i];
    UpdateFovObstacleList(frame);
    // m_polarMap stays valid while the player stands still.
    const glm::vec3 position = Owner().WorldPosition();
    if (!m_isMapDirty && glm::distance(position, m_mapFrom) < 0.001f) return;
    m_isMapDirty = false;
    m_mapFrom = position;
    BlindSpotJobUtils::ScheduleJob(position, m_boxList, m_boxes, m_cylinders);
    BlindSpotJobUtils::ScheduleConvertToPolarMapJob(position, m_boxes, m_cylinders, m_polarMap);
}

// A view may only read the frame: missing data is requested by a command, like everything a player does.
void DuvFov::UpdateFovObstacleList(sim::Frame& frame) {
    if (!frame.Exists(Entity())) return;
    m_obstacles.clear();
    if (!sim::EnvInfoSystem::GetFovObstacles(frame, Entity(), Range, m_obstacles, false)) {
        SendFovObstacleQuery(frame);
        m_isBlindSpotDirty = m_isEntityLookupDirty = true;
    }
    m_enemies.clear();
    sim::EnvInfoSystem::GetEnvRangeEntities(frame, Entity(), sim::EnvEntityType::Enemy, Range, m_enemies, false,
                                            stealthType, peculiarType, true);
    m_propNodes.clear();
    m_propFovs.clear();
    sim::CommonEx::GetRangeProps(frame, Entity(), Entity(), Range.ToInt(), m_propNodes, nullptr, &m_propFovs,
                                 sim::PropBoxState::All, sim::ECollectPropType::None, false, false);
    if ((m_lastSyncTime -= engine::Time::Delta()) < 0) {
        m_isEntityLookupDirty = true;
        m_lastSyncTime += ForceSyncInterval;
    }
}

void DuvFov::SendFovObstacleQuery(const sim::Frame& frame) {
    if (m_inputIndex < 0 || m_lastSendFrame == frame.Number()) return;
    m_lastSendFrame = frame.Number();
    sim::CommandFovObstacle query;
    query.Range = Range;
    query.StealthType = stealthType;
    query.PeculiarType = peculiarType;
    SimGame& game = *VorlanTools::GetVorlanGame();
    // Queries for other players are sent through the local player's slot.
    const int own = CameraFollow::GetEntityInput(true);
    if (own < 0) return;
    const auto* agent = frame.TryGet<sim::AIAgent>(Entity());
    if (m_inputIndex == own && agent && agent->AIType == sim::AvatarAIType::Unmanaged)
        return game.SendCommand(lockstep::PlayerSlot(own), query);
    sim::CommandAIControl control;
    control.EntityHandleRaw = Entity().Raw();
    control.Command = std::make_unique<sim::CommandFovObstacle>(query);
    game.SendCommand(lockstep::PlayerSlot(own), control);
}

// Several boxes at the same position are treated as a cylinder.
void DuvFov::UpdateBlindSpotList() {
    if (!m_isBlindSpotDirty) return;
    struct Place {
        sim::QFovObstacle Obstacle;
        float Radius = 0; // above 0: a cylinder
        glm::vec2 Center{0};
    };
    std::vector<Place> places;
    for (const sim::QFovObstacle& obstacle : m_obstacles) {
        const float radius = glm::length(ToScene(obstacle.BoxExtents.XZ()));
        auto found = std::find_if(places.begin(), places.end(), [&](const Place& each) {
            return (each.Obstacle.Position - obstacle.Position).SqrLength().Raw <= SamePlace;
        });
        if (found == places.end()) {
            places.push_back({obstacle, 0, glm::vec2(0)});
        } else {
            found->Radius = found->Radius > 0 ? (radius + found->Radius) / 2 : radius;
            found->Center = ToScene(obstacle.Position.XZ());
        }
    }
    m_boxList.clear();
    m_cylinders.clear();
    for (const Place& place : places) {
        if (place.Radius <= 0 && int(m_boxList.size()) < MaxObstacleCount) m_boxList.push_back(place.Obstacle);
        if (place.Radius > 0 && int(m_cylinders.size()) < MaxCylinderCount)
            m_cylinders.push_back({{}, {}, place.Center, place.Radius});
    }
    m_boxes.resize(m_boxList.size());
    m_isMapDirty = true;
    m_isBlindSpotDirty = m_obstacles.empty();
}

void DuvFov::UpdateEnvEntityLookup() {
    if (!m_isEntityLookupDirty) return;
    m_entityLookup.clear();
    for (const sim::EnvEntity& enemy : m_enemies) m_entityLookup[enemy.Entity] = enemy;
    m_isEntityLookupDirty = m_enemies.empty();
}

bool DuvFov::IsHidden(glm::vec2 point, bool showLog) const {
    const glm::vec3 viewer = Owner().WorldPosition();
    const glm::vec2 polar = BlindSpotJobUtils::Cartesian2DToPolar(point - glm::vec2(viewer.x, viewer.z));
    const int bin = int((polar.y + 180) * 3);
    const float depth = m_polarMap[size_t(bin % MaxSampleCount)];
    if (showLog)
        common::SimLog::Error("InBlindSpot once position: {0}, polar: {1}, angle: {2}, depth: {3}", ToSim(point),
                              ToSim(glm::vec2(polar.x, polar.y + 180)), bin, depth);
    return depth < polar.x;
}

bool DuvFov::InBlindSpot(float x, float z, float range, bool showLog) const {
    if (!IsOn) return false;
    const glm::vec3 viewer = Owner().WorldPosition();
    const glm::vec2 point(x, z), offset = point - glm::vec2(viewer.x, viewer.z);
    if (range <= 0 || glm::length(offset) == 0) return IsHidden(point, showLog);
    const glm::vec2 aside = range * glm::vec2(-offset.y, offset.x) / glm::length(offset);
    const bool first = IsHidden(point + aside, showLog), second = IsHidden(point - aside, showLog);
    if (showLog)
        common::SimLog::Error(
            "InBlindSpot twice position: {0}, self: {1}, inBlindSpot1: [{2}]{3}, inBlindSpot1: "
            "[{4}]{5}",
            ToSim(point), ToSim(glm::vec2(viewer.x, viewer.z)), range, first, range, second);
    return first && second;
}

bool DuvFov::InBlindSpot(EntityHandle target) const {
    const EntityViewBase* view = IsOn ? EntityViewUpdaterPool::ViewOf(target) : nullptr;
    if (!view) return false;
    const glm::vec3 at = view->Owner().WorldPosition();
    return InBlindSpot(at.x, at.z, correct);
}

bool DuvFov::IsPropInFov(int nodeId) const {
    if (!IsOn) return true;
    if (auto found = m_propLookup.find(nodeId); found != m_propLookup.end()) return found->second;
    if (!IsCameraFollow()) return false;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(Entity())) return true;
    const auto* node = sim::FrameExtensions::GetPropNode(*frame, nodeId);
    return node && !InBlindSpot(ToFloat(node->Vector2.X), ToFloat(node->Vector2.Y), 0);
}

} // namespace client
