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

// Beside the entity view of a character that an agent plays: lets it act through the same inputs and commands as a
// person. It goes with the view: the next character has an agent of its own.
class DUVAgentComponent : public engine::Component, public Body {
  public:
    std::string settings = "Training/Fighter";        // stored
    DUVAgent* Agent() const { return m_agent.get(); } // null: the character isn't there

    void OnDisable() override { End(); }
    void OnFixedStep() override;

    // The body.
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
    EntityHandle m_player; // whom the agent plays
    std::unique_ptr<DUVAgent> m_agent;
    common::Connection m_restart;
};

// Asks at every step and logs the answer: whether game and trainer hear each other. It plays nobody.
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

// Beside an agent: writes what the character's player sees and does into a file, from which a trainer learns.
class BattleDemoRecorder : public engine::Component {
  public:
    static constexpr size_t MaxNameLength = 16;
    static inline std::string Folder; // for whoever starts the game to record: every recorder writes there
    // Stored.
    bool Record = false;
    int32_t NumStepsToRecord = 0;       // then the program ends; 0: it never does
    std::string DemonstrationName;      // none: the behaviour's
    std::string DemonstrationDirectory; // none: "Demonstrations" among what the program writes

    static std::string SanitizeName(std::string_view demoName, size_t maxNameLength);
    // Makes the folder when it is missing. Never the path of a file that exists.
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
