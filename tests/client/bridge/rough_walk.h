#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <memory>
#include <vector>

// Three people battle over a bad network, without a window. The first one follows a script and sees the battle through
// the client's own views; every frame it is noted where his hero and the second one's are drawn.
namespace tests {

struct RoughNetwork {
    int RoundTrip = 120, Jitter = 0, Loss = 0; // ms, ms, percent
};

class RoughWalk {
  public:
    explicit RoughWalk(RoughNetwork network, int seed = 1);
    ~RoughWalk();
    void Run(double seconds); // from the start of the fight

    struct Frame {
        double Time, Seconds; // since the start, and how long it took
        glm::vec3 Own, Other;
        float Yaw;        // of the own hero, degrees
        double ShownTick; // whose pose the own hero has
        bool IsHitch;
    };
    std::vector<Frame> Frames;
    std::map<int, glm::vec3> Verified; // where the own hero really was, by tick

    // When the stick is pushed, and where to; then what the eye sees of it.
    struct Push {
        double Time;
        float Yaw;
    };
    static const std::vector<Push> Pushes, Turns;
    double AnswerMs(double push) const;    // until the own hero moves
    double TurnMs(const Push& push) const; // until it has half turned
    int Jumps(double from, double to,
              bool isOwn) const; // steps of over 1.5 times what its speed allows, but after a hitch
    float LargestStep(double from, double to) const;
    float Way(double from, double to) const;   // gone in all
    float Error(double from, double to) const; // the most by which it was drawn beside the truth of the same moment

    static constexpr double KnockStanding = 25, KnockRunning = 28.3;

  private:
    struct Battle;
    std::unique_ptr<Battle> m_battle;
};

} // namespace tests
