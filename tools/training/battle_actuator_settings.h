#pragma once
#include <string>

#include "common/record.h"

namespace training {

// The sensors that the actuator reads, by name, and its thresholds. Times in seconds.
struct BattleActuatorComponent {
    std::string m_ActuatorName = "BattleActuator", m_SelfSensor = "SelfSensor", m_EnemySensor = "EnemySensor",
                m_NpcSensor = "NpcSensor", m_DamageableSensor = "DamageableSensor", m_MoveSensor = "MoveSensor",
                m_PropSensor = "PropSensor";
    float m_MoveDisableThreshold = 0.55f; // units; a nearer obstacle blocks its sector
    float m_WeaponAimTime = 0.5f, m_SpellAimTime = 0.1f, m_ThrowAimTime = 0.1f; // not used
    float m_SniperAimDuration = 2, m_GatlingDuration = 1;                       // longest random extra time to aim
    float m_SwitchTargetInterval = 5;                                           // a chosen target is kept for this time
    float m_MinReloadInterval = 30, m_MinSwitchInterval = 30;
    RECORD(BattleActuatorComponent, 0, m_ActuatorName, m_SelfSensor, m_EnemySensor, m_NpcSensor, m_DamageableSensor,
           m_MoveSensor, m_PropSensor, m_MoveDisableThreshold, m_WeaponAimTime, m_SpellAimTime, m_ThrowAimTime,
           m_SniperAimDuration, m_GatlingDuration, m_SwitchTargetInterval, m_MinReloadInterval, m_MinSwitchInterval)
};

} // namespace training
