#pragma once
#include <map>
#include <string>

#include "tools/training/agent_settings.h"
#include "tools/training/battle_sensor.h"
#include "tools/training/sensor_entity.h"

// A learning agent that plays one character: requests decisions at its interval and turns events into rewards. The code
// that runs the battle calls Step and OnEvent:
//     DUVAgent agent(behaviour, body, AgentSettings::Load("Training/Fighter"));
//     agent.Enable();                                   // once the character exists
//     each step: agent.Step();   each event: agent.OnEvent(event);   then: behaviour.Step();
namespace sim {
class EventBulletEvent;
}
namespace training {

class BattleActuator;
class EntitySensor;
class EnvSceneController;
class RaycastSensor;

class DUVAgent : public learning::Agent {
  public:
    static constexpr int DeathBox = 5;      // kind of the box that a dead character leaves
    static constexpr int RebirthFrame = 10; // steps from a death to the end of the episode, in the Attack mode
    static constexpr float IdleReward = -0.0001f;

    DUVAgent(learning::Behaviour& behaviour, Body& body, AgentSettings settings, EnvSceneController* scene = nullptr);
    ~DUVAgent() override;

    Body& OwnBody() const { return m_body; }
    const AgentSettings& Settings() const { return m_settings; }
    EnvSceneController* const Scene; // the teams' scores; may be null
    int TeamId() const { return m_teamId; }
    void UpdateTeam(); // after the character changed its squad

    void Step(); // every Body::StepSeconds, between two ticks
    void OnEvent(const lockstep::SimEventBase& event);
    static const std::vector<int> HandledEvents; // for OnEvent
    void OnNewBattle();                          // resets sensors and actuator
    void OnTrainReset();                         // before the battle restarts: interrupts the episode
    bool CheckEntityValid() const;               // the character isn't dead

    // Sensors by name; a later one replaces an earlier one of the same name.
    void AddSensor(BattleSensor& sensor) { m_lookupSensors[std::string(sensor.Name())] = &sensor; }
    template <class T = BattleSensor>
    T* GetSensor(std::string_view name) const { // null: none, or of another type
        auto found = m_lookupSensors.find(name);
        return found == m_lookupSensors.end() ? nullptr : dynamic_cast<T*>(found->second);
    }
    EntitySensor* GetSelfSensor() const { return m_selfSensor; }
    EntitySensor* GetEnemySensor() const { return m_enemySensor; }
    void AskForRays(); // requests the rays of all raycast sensors from the simulation; needed once

    SensorEntity AttackTarget; // written by the actuator

    // Optional rewards for movement. CalcMoveSensorReward ends the episode at a near obstacle.
    float CalcMoveReward() { return CalcMoveSpeedReward() + CalcPoisonCircleReward() + CalcMoveSensorReward(); }
    float CalcMoveSpeedReward() const;
    float CalcPoisonCircleReward() const;
    float CalcMoveSensorReward();

    void ResetAgentData(); // removes the items that the character doesn't have at the start of its mode
    void RemoveDeathBox();

  protected:
    void Initialize() override {}
    std::vector<std::unique_ptr<learning::Sensor>> CreateSensors() override;
    std::vector<std::unique_ptr<learning::Actuator>> CreateActuators() override;
    void OnEpisodeBegin() override;

  private:
    using AgentMode = training::AgentMode;
    void MakeDecision();
    void CalcAimOrAttackReward();
    void CalcAimEnemyReward(bool isAttack);
    void RewardAim(const sim::EventBulletEvent& event);
    void OnPropBoxOpen(int instId);
    void OnAvatarKill(EntityHandle victim, EntityHandle killer);
    void OnSettleFruits(int score);
    // The GetProp mode keeps placing props around the middle of the map.
    void RemoveEmptyBox(sim::Frame& frame);
    void GenerateProp(sim::Frame& frame);
    sim::FixedVector3 GetRandomPos(sim::Frame& frame, sim::FixedVector3 position, float minRange, float maxRange);

    Body& m_body;
    const AgentSettings m_settings;
    std::map<std::string, BattleSensor*, std::less<>> m_lookupSensors;
    BattleActuator* m_actuator = nullptr;
    EntitySensor *m_selfSensor = nullptr, *m_enemySensor = nullptr;
    std::vector<RaycastSensor*> m_raySensors; // in the order of the raycast request
    bool m_hasAskedForRays = false;

    int m_isRebirth = -1;                 // steps until the episode ends after a death; -1: not dead
    float m_timeSinceDecision = 0;        // seconds
    int m_frameDecision = 0;              // tick of the last decision, if a trainer decides in every tick
    int m_killCount = 0, m_pickCount = 0; // kills and props picked up in this episode
    int m_teamId = 0;
    bool m_isAimRewarded = false; // the current shot was rewarded for its first bullet
};

} // namespace training
