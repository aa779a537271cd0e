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

// How an agent is made: its mode, its pace, its sensors in the order of what it sees, and its actuator. A file of the
// content says it, for the game and for battles without pictures alike.
namespace training {

enum class AgentMode : int32_t { Royale, Reward, Versus, Attack, GetProp };
ENUM_NAMES(AgentMode, Royale, Reward, Versus, Attack, GetProp)

using SensorComponent =
    std::variant<SelfSensorComponent, EntitySensorComponent, RaycastSensorComponent, WidgetSensorComponent,
                 PropSensorComponent, PoisonCircleSensorComponent, ModeSensorComponent>;

struct AgentSettings {
    AgentMode agentMode{};
    bool EnableDecisionsInterval = false; // at that pace also when a trainer is there, which else decides every tick
    float DecisionsInterval = 0.2f;       // seconds
    int32_t MaxStep = 0;                  // of an episode; 0: no limit
    float HealthReward = 0.01f; // for each point gained or lost; much of it makes cowards
    bool m_ShowAttackLog = false, m_ShowMoveLog = false;
    std::string m_MoveSensorName = "MoveSensor", m_SelfSensorName = "SelfSensor", m_EnemySensorName = "EnemySensor";
    RECORD(AgentSettings, 0, agentMode, EnableDecisionsInterval, DecisionsInterval, MaxStep, HealthReward, m_ShowAttackLog,
           m_ShowMoveLog, m_MoveSensorName, m_SelfSensorName, m_EnemySensorName)

    std::vector<SensorComponent> Sensors;
    BattleActuatorComponent Actuator;

    static AgentSettings Load(std::string_view path); // DataError with file, line and field for a wrong one
};

} // namespace training
