#pragma once
#include "learning/behaviour.h"

// Sensors tell directions as the map has them, and actions name its sectors. For whoever decides, this tells everything
// relative to the nearest enemy instead: fighters learn that ten times faster. It knows only what the sensors wrote.
// Who gathers fruit must know the places: then ahead is the map's north, and only shots go by the enemy.
//     behaviour.SetDecider(std::make_shared<Perspective>(agent, TrainerLink::Connect()));
namespace training {

class DUVAgent;

class Perspective : public learning::Decider {
  public:
    Perspective(const DUVAgent& agent, std::shared_ptr<learning::Decider> inner); // any agent of the behaviour, enabled

    bool Decide(const std::string& behaviour, learning::Table& table) override;
    bool IsOpen() const override { return m_inner->IsOpen(); }
    bool IsTrainer() const override { return m_inner->IsTrainer(); }

    // What is told, and what may be answered: a deed, a way (0: stand; then every 30 degrees, the first towards the
    // enemy), and how far beside it to aim.
    int Observations() const { return m_size; }
    static const learning::ActionSpec& Spec();
    static std::string NameOf(const std::string& behaviour) { return behaviour + ", ahead"; }

    void Tell(std::span<const float> seen, std::span<const uint8_t> mask, std::span<float> told,
              std::span<uint8_t> allowed); // no mask: all is allowed
    void Answer(std::span<const float> seen, std::span<const uint8_t> mask, std::span<const int32_t> answer,
                const learning::Actions& actions);
    // What somebody did, as one of the answers: for demonstrations.
    void Recognise(std::span<const float> seen, const learning::Actions& actions, std::span<int32_t> answer);

  private:
    struct Part {                           // of the observations
        size_t At = 0, Size = 0, Count = 0; // Size: of each of Count
    };
    struct View {
        const float* Self;
        const float* Enemy; // null: none is seen
        // Polar angles in degrees. The aim goes towards the enemy, else the nearest prop, else where the character
        // looks.
        float Aim, Ahead;
    };
    View Of(std::span<const float> seen, std::span<const uint8_t> mask) const;

    std::shared_ptr<learning::Decider> m_inner;
    Part m_self, m_enemies, m_rays, m_props, m_mode;
    std::vector<Part> m_others; // sensors that are told as they are
    int m_size = 0;
    learning::Table m_told;
};

} // namespace training
