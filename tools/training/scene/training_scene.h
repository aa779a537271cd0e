#pragma once
#include <string>

#include "client/bridge/sim_view_callbacks.h"
#include "learning/trainer_link.h"
#include "tools/training/env_scene_controller.h"

// Stands in a scene in which agents play. It looks after their teams and says who thinks for them: a trainer, when one
// listens on the port; else the stored policy; else the person at the controls.
namespace training {

class DUVAgent;

class TrainingScene : public engine::Component, public EnvSceneController {
  public:
    static inline engine::Ref<TrainingScene> Instance; // of the current scene; null: none
    static inline std::string Policy;                  // a file; for whoever starts the game with one

    // Stored.
    int32_t m_TrainPort = 5004;
    std::string policy;     // of the content, when nobody names another one
    std::string settings;   // of its agents, in place of their own
    bool m_IsPlain = false; // the trainer gets what the sensors write; else all is told from the agent's side

    learning::Behaviour& Behaviour() { return m_behaviour; }
    void ChooseDecider(const DUVAgent& first); // once there is an agent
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

// Opens the scene as the program's only one, with the stored policy to play in it. DataError: it isn't there, or none.
void OpenTrainingScene(const std::string& scene, const std::string& policy);

} // namespace training
