#pragma once
#include "client/input/indicator.h"
#include "lockstep/math/vector.h"

namespace engine {
struct GroundMark;
struct LineRenderer;
} // namespace engine
namespace client {

// A circle, or a sector whose rays end at what stops them.
class CircleIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark; // what each part is drawn with
    float body = 0.35f;                   // how much of the ground it covers
    void Cast(sim::Frame& frame) override;

  private:
    void CastRays(sim::Frame& frame);
    void FindTargets(sim::Frame& frame);
    void Draw();
    static constexpr size_t MaxRays = 256;
    std::vector<float> m_reaches; // of each ray; the radius: nothing stops it
    std::vector<engine::Ref<engine::GroundMark>> m_parts;
};

// A strip along the aim, as long as the way is free.
class RectIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark;
    float RayWidth = 0.5f; // between the outer rays; 0: as wide as the picture
    float Length = 5;      // found by the last cast
    void Cast(sim::Frame& frame) override;

  private:
    struct HitInfo {
        sim::ObstacleType Type{};
        lockstep::EntityHandle Entity; // none: the map
        float Distance = 0;            // squared, from the ray's start
    };
    void CastRays(sim::Frame& frame);
    void FindTargets(sim::Frame& frame);
    vec3 CalcEndPos(sim::Frame& frame, vec3 start, float length);
    static int FindInsertIndex(const std::vector<HitInfo>& list, const HitInfo& hit); // -1: it is in
    void Draw(vec3 start);
    int m_ownShape = -1; // of the template's mark; -1: not asked yet
    std::vector<HitInfo> m_hits;
};

// The way that something thrown takes through the air.
class LocusIndicator : public IIndicator {
  public:
    engine::Ref<engine::LineRenderer> line;
    float Velocity = 10, Height = 1;
    vec3 From{0}, To{0};
    void Cast(sim::Frame& frame) override;
};

// How far shots may stray now, and at most.
class AngleIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark, most;
    float MaxAngle = 10, Distance = 1;
    void Cast(sim::Frame& frame) override;
};

} // namespace client
