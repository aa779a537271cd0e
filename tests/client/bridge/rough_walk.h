#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <memory>
#include <vector>

// A battle of three players over a simulated bad network, without a window. The first player's stick follows a script,
// and the client's own views show the battle; each frame records where this player's character ("own") and the second
// player's are drawn.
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
        double Time, Seconds; // since the start; the frame's duration
        glm::vec3 Own, Other;
        float Yaw;        // of the player's character, degrees
        double ShownTick; // time of the pose that the player's character shows, in ticks
        bool IsHitch;
    };
    std::vector<Frame> Frames;
    std::map<int, glm::vec3> Verified; // positions of the player's character, by tick

    // A push of the stick.
    struct Push {
        double Time; // s since the start
        float Yaw;   // its direction, degrees
    };
    static const std::vector<Push> Pushes, Turns;
    double AnswerMs(double push) const;    // ms from the push until the player's character moves
    double TurnMs(const Push& push) const; // ms from the push until half of the turn is done
    // Counts steps of over 1.5 times what the speed allows, except around a hitch.
    int Jumps(double from, double to, bool isOwn) const;
    float LargestStep(double from, double to) const;
    float Distance(double from, double to) const; // travelled
    // The largest distance between the drawn and the verified position of the same moment.
    float Error(double from, double to) const;

    static constexpr double KnockStanding = 25, KnockRunning = 28.3; // s; when the player's character is knocked back

  private:
    struct Battle;
    std::unique_ptr<Battle> m_battle;
};

} // namespace tests
