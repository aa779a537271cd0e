#pragma once
#include "common/event.h"
#include "engine/scene/component.h"
#include "learning/behaviour.h"
#include "learning/demonstration.h"
#include "tools/training/duv_agent.h"

namespace client {
class EntityViewBase;
}
namespace training {

// Lets an agent play the character of the entity view on the same object, through the same inputs and commands as a
// player. When the view gets another character, a new agent is created.
class DUVAgentComponent : public engine::Component, public Body {
  public:
    std::string settings = "Training/Fighter";        // content file, serialized
    DUVAgent* Agent() const { return m_agent.get(); } // null: the character doesn't exist

    void OnDisable() override { End(); }
    void OnFixedStep() override;

    // Body interface.
    sim::Frame* Frame() const override;
    EntityHandle Entity() const override;
    void Hold(const Sticks& sticks) override;
    bool Send(sim::CommandBase& command) override;
    Controls Pressed() const override;
    void Keep(const Controls& left) override;
    std::optional<Place> ShownAt(EntityHandle entity) const override;
    void Restart() override;
    double Now() const override;
    float StepSeconds() const override;
    float Random() override;

  private:
    void Begin();
    void End();
    EntityHandle m_player; // the agent's character
    std::unique_ptr<DUVAgent> m_agent;
    common::Connection m_restart;
};

// Tests the connection to a trainer: requests a decision at every step and logs it. It controls no character.
class TestAgent : public engine::Component {
  public:
    TestAgent();
    ~TestAgent() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFixedStep() override;

  private:
    struct Asker;
    learning::Behaviour m_behaviour{"Test"};
    std::unique_ptr<Asker> m_agent;
};

// Records the observations and actions of the agent on the same object to a file, for imitation learning.
class BattleDemoRecorder : public engine::Component {
  public:
    static constexpr size_t MaxNameLength = 16;
    static inline std::string Folder; // set by the program: every recorder records into this folder
    // Serialized.
    bool Record = false;
    int32_t NumStepsToRecord = 0;       // quits the program after so many decisions; 0: never
    std::string DemonstrationName;      // empty: the behaviour's name
    std::string DemonstrationDirectory; // empty: "Demonstrations" in the data folder

    static std::string SanitizeName(std::string_view demoName, size_t maxNameLength);
    // A path that doesn't exist yet. Creates the folder if needed.
    static std::string MakeDemonstrationFilePath(const std::string& demonstrationDirectory,
                                                 const std::string& demonstrationName);
    int Steps() const { return m_writer ? m_writer->Steps() : 0; }

    void OnFrame() override;
    void OnDestroy() override { Close(); }

  private:
    void Close();
    std::unique_ptr<learning::DemonstrationWriter> m_writer;
};

} // namespace training
