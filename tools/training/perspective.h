#pragma once
#include "learning/behaviour.h"

// Sensors and actuators use directions on the map. This wrapper around a decider converts observations and actions to
// directions relative to the nearest enemy, which agents learn ten times faster. It only needs the observations. With a
// ModeSensor (versus mode) positions on the map matter: then only shots are relative to the enemy.
//     behaviour.SetDecider(std::make_shared<Perspective>(agent, TrainerLink::Connect()));
namespace training {

class DUVAgent;

class Perspective : public learning::Decider {
  public:
    // agent: any enabled one of the behaviour
    Perspective(const DUVAgent& agent, std::shared_ptr<learning::Decider> inner);

    bool Decide(const std::string& behaviour, learning::Table& table) override;
    bool IsOpen() const override { return m_inner->IsOpen(); }
    bool IsTrainer() const override { return m_inner->IsTrainer(); }

    // The converted observations and actions. Branches: what to do; where to move (0: stand, then steps of 30 degrees,
    // the first towards the enemy); how far beside the enemy to aim.
    int Observations() const { return m_size; }
    static const learning::ActionSpec& Spec();
    static std::string NameOf(const std::string& behaviour) { return behaviour + ", ahead"; }

    // Converts observations and the action mask. An empty mask allows everything.
    void ToRelative(std::span<const float> seen, std::span<const uint8_t> mask, std::span<float> told,
                    std::span<uint8_t> allowed);
    // Converts a decision to the actuator's actions.
    void ToActions(std::span<const float> seen, std::span<const uint8_t> mask, std::span<const int32_t> answer,
                   const learning::Actions& actions);
    // Converts recorded actions to the nearest decision, for demonstrations.
    void FromActions(std::span<const float> seen, const learning::Actions& actions, std::span<int32_t> answer);

  private:
    struct Part {                           // a sensor's range of the observations
        size_t At = 0, Size = 0, Count = 0; // offset, and Count records of Size numbers
    };
    struct View {
        const float* Self;
        const float* Enemy; // null: none observed
        // Polar angles in degrees. Aim points to the enemy, else to the nearest prop, else where the character looks.
        // Ahead is the forward direction of the converted values.
        float Aim, Ahead;
    };
    View Of(std::span<const float> seen, std::span<const uint8_t> mask) const;

    std::shared_ptr<learning::Decider> m_inner;
    Part m_self, m_enemies, m_rays, m_props, m_mode;
    std::vector<Part> m_others; // sensors whose observations aren't converted
    int m_size = 0;
    learning::Table m_relative;
};

} // namespace training
