#pragma once
#include <string>

#include "client/bridge/sim_view_callbacks.h"
#include "learning/trainer_link.h"
#include "tools/training/env_scene_controller.h"

// The component of a scene in which agents play. Manages their teams and chooses the decider: a trainer that listens on
// the port, else the stored policy, else the player's inputs.
namespace training {

class DUVAgent;

class TrainingScene : public engine::Component, public EnvSceneController {
  public:
    static inline engine::Ref<TrainingScene> Instance; // in the current scene; null: none
    static inline std::string Policy;                  // path of a policy file; overrides `policy`

    // Serialized.
    int32_t m_TrainPort = 5004;
    std::string policy;     // content file of the default policy
    std::string settings;   // content file of the agents' settings; empty: each agent's own
    bool m_IsPlain = false; // the trainer gets the sensors' observations unconverted, without a Perspective

    learning::Behaviour& Behaviour() { return m_behaviour; }
    void ChooseDecider(const DUVAgent& first); // called when the first agent is created
    void SetTrainSettings() const { learning::TrainerLink::Port = m_TrainPort; }

    void OnAwake() override { Instance = this; }
    void OnEnable() override;
    void OnDisable() override;
    void OnFixedStep() override;

  private:
    learning::Behaviour m_behaviour{"Fighter"};
    std::shared_ptr<learning::TrainerLink> m_trainer; // null: none
    bool m_isChosen = false;
};

// Opens the scene as the program's start scene. policy: file of a stored policy, or empty. Throws DataError if the
// scene is unknown or the policy invalid.
void OpenTrainingScene(const std::string& scene, const std::string& policy);

} // namespace training
