#pragma once
#include <map>
#include <string>

#include "tools/training/agent_settings.h"
#include "tools/training/battle_sensor.h"
#include "tools/training/sensor_entity.h"

// The agent that plays one character: it asks for decisions at its own pace and turns what happens to the character
// into rewards. Whoever runs its battle calls Step and Hear:
//     DUVAgent agent(behaviour, body, AgentSettings::Load("Training/Fighter"));
//     agent.Enable();                                   // once the character is there
//     each step: agent.Step();   each event: agent.Hear(event);   then: behaviour.Step();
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
    static constexpr int DeathBox = 5;      // the box that a death leaves
    static constexpr int RebirthFrame = 10; // steps that an episode of the Attack mode outlasts a death
    static constexpr float IdleReward = -0.0001f;

    DUVAgent(learning::Behaviour& behaviour, Body& body, AgentSettings settings, EnvSceneController* scene = nullptr);
    ~DUVAgent() override;

    Body& OwnBody() const { return m_body; }
    const AgentSettings& Settings() const { return m_settings; }
    EnvSceneController* const Scene; // keeps the teams' scores; may be absent
    int TeamId() const { return m_teamId; }
    void UpdateTeam(); // after a change of sides

    void Step(); // at the pace of Body::StepSeconds, between two ticks
    void Hear(const lockstep::SimEventBase& event);
    static const std::vector<int> HeardEvents; // the classes that mean something to it
    void Forget();                             // another battle has begun for it: nothing of the last one counts
    void OnTrainReset();                       // the battle is about to begin anew
    bool CheckEntityValid() const;             // the character isn't dead

    // Sensors by name; the last one of a name counts.
    void AddSensor(BattleSensor& sensor) { m_lookupSensors[std::string(sensor.Name())] = &sensor; }
    template <class T = BattleSensor>
    T* GetSensor(std::string_view name) const { // null: none, or of another kind
        auto found = m_lookupSensors.find(name);
        return found == m_lookupSensors.end() ? nullptr : dynamic_cast<T*>(found->second);
    }
    EntitySensor* GetSelfSensor() const { return m_selfSensor; }
    EntitySensor* GetEnemySensor() const { return m_enemySensor; }
    void AskForRays(); // of all its fans, in one question, once

    SensorEntity AttackTarget; // written by the actuator

    // What its movement is worth, for whoever wants to add it. The last one ends episodes at near obstacles.
    float CalcMoveReward() { return CalcMoveSpeedReward() + CalcPoisonCircleReward() + CalcMoveSensorReward(); }
    float CalcMoveSpeedReward() const;
    float CalcPoisonCircleReward() const;
    float CalcMoveSensorReward();

    void ResetAgentData(); // takes from the character what its mode begins without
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
    void JudgeAim(const sim::EventBulletEvent& event);
    void OnPropBoxOpen(int instId);
    void OnAvatarKill(EntityHandle victim, EntityHandle killer);
    void OnSettleFruits(int score);
    // The GetProp mode keeps the map stocked around its middle.
    void RemoveEmptyBox(sim::Frame& frame);
    void GenerateProp(sim::Frame& frame);
    sim::FixedVector3 GetRandomPos(sim::Frame& frame, sim::FixedVector3 position, float minRange, float maxRange);

    Body& m_body;
    const AgentSettings m_settings;
    std::map<std::string, BattleSensor*, std::less<>> m_lookupSensors;
    BattleActuator* m_actuator = nullptr;
    EntitySensor *m_selfSensor = nullptr, *m_enemySensor = nullptr;
    std::vector<RaycastSensor*> m_raySensors; // in the order of their question
    bool m_hasAskedForRays = false;

    int m_isRebirth = -1; // steps until the episode ends; -1: nobody killed the character
    float m_timeSinceDecision = 0;
    int m_frameDecision = 0;
    int m_killCount = 0; // in this episode, as the props picked
    int m_pickCount = 0;
    int m_teamId = 0;
    bool m_isAimJudged = false; // the first bullet of a shot is
};

} // namespace training
