#pragma once
#include <string>
#include <variant>
#include <vector>

#include "tools/training/battle_actuator_settings.h"
#include "tools/training/entity_sensor.h"
#include "tools/training/mode_sensors.h"
#include "tools/training/prop_sensor.h"
#include "tools/training/raycast_sensor.h"
#include "tools/training/widget_sensor.h"

// An agent's settings from a content file: rewards, decision interval, sensors in the order of their observations, and
// the actuator. Headless battles and the client use the same files.
namespace training {

enum class AgentMode : int32_t { Royale, Reward, Versus, Attack, GetProp };
ENUM_NAMES(AgentMode, Royale, Reward, Versus, Attack, GetProp)

using SensorComponent =
    std::variant<SelfSensorComponent, EntitySensorComponent, RaycastSensorComponent, WidgetSensorComponent,
                 PropSensorComponent, PoisonCircleSensorComponent, ModeSensorComponent>;

struct AgentSettings {
    AgentMode agentMode{};
    bool EnableDecisionsInterval = false; // false: with a trainer, one decision per tick
    float DecisionsInterval = 0.2f;       // seconds
    int32_t MaxStep = 0;                  // steps in an episode; 0: no limit
    float HealthReward = 0.01f;           // per point gained or lost; agents avoid fights if it is too high
    float m_KillEnemyReward = 5;          // per kill, times the kills in the episode so far; subtracted for a death
    float m_AimSuccessReward = 0.5f;      // for a shot on target
    float m_AddFruitReward = 1, m_SettleFruitsReward = 0.1f; // for picking a fruit; for each point scored with fruit
    bool m_ShowAttackLog = false, m_ShowMoveLog = false;
    std::string m_MoveSensorName = "MoveSensor", m_SelfSensorName = "SelfSensor", m_EnemySensorName = "EnemySensor";
    // Props that the GetProp mode places on the map.
    std::vector<int32_t> PropId = {
        212011, 212021, 212022, 212023, 212024, 212033, 212034, 213011, 213012, 213013, 213014, 213021,
        213022, 213023, 213024, 214011, 214012, 214013, 214014, 214021, 214022, 214023, 214024, 215011,
        215012, 215013, 215014, 215021, 215022, 215023, 215024, 215033, 215034, 215041, 215042, 215043,
        215044, 216011, 216012, 216013, 216014, 216021, 216022, 216023, 216024, 217013, 217014, 221011,
        221012, 221013, 221014, 231011, 231021, 231031, 231041, 241011, 241012, 241013, 242011, 242012,
        242013, 243011, 243012, 243013, 244011, 244012, 244013, 245011, 245012, 245013, 251041, 251021};
    RECORD(AgentSettings, 0, PropId, agentMode, EnableDecisionsInterval, DecisionsInterval, MaxStep, HealthReward,
           m_KillEnemyReward, m_AimSuccessReward, m_AddFruitReward, m_SettleFruitsReward, m_ShowAttackLog,
           m_ShowMoveLog, m_MoveSensorName, m_SelfSensorName, m_EnemySensorName)

    std::vector<SensorComponent> Sensors;
    BattleActuatorComponent Actuator;

    static AgentSettings Load(std::string_view path); // throws DataError with file, line and field
};

} // namespace training
