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
    float HealthReward = 0.01f;           // for each point gained or lost; much of it makes cowards
    float m_KillEnemyReward = 5;          // times the kills of the episode; once less for a death
    float m_AimSuccessReward = 0.5f;      // for a shot on target
    float m_AddFruitReward = 1, m_SettleFruitsReward = 0.1f; // for a fruit, and for each point that one brings
    bool m_ShowAttackLog = false, m_ShowMoveLog = false;
    std::string m_MoveSensorName = "MoveSensor", m_SelfSensorName = "SelfSensor", m_EnemySensorName = "EnemySensor";
    // What lies on the map in the GetProp mode.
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

    static AgentSettings Load(std::string_view path); // DataError with file, line and field for a wrong one
};

} // namespace training
