#pragma once
#include "client/input/indicator.h"
#include "lockstep/math/vector.h"

namespace engine {
struct GroundMark;
struct LineRenderer;
} // namespace engine
namespace client {

// A circle, or a sector whose rays end at obstacles.
class CircleIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark; // template of the drawn parts
    float body = 0.35f;                   // opacity of the area
    void Cast(sim::Frame& frame) override;

  private:
    void CastRays(sim::Frame& frame);
    void FindTargets(sim::Frame& frame);
    void Draw();
    static constexpr size_t MaxRays = 256;
    std::vector<float> m_reaches; // length of each ray; the radius if no obstacle stops it
    std::vector<engine::Ref<engine::GroundMark>> m_parts;
};

// A strip along the aim, up to the first obstacle.
class RectIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark;
    float RayWidth = 0.5f; // distance between the outer rays; 0: the drawn width
    float Length = 5;      // up to the first obstacle, as found by the last Cast
    void Cast(sim::Frame& frame) override;

  private:
    struct HitInfo {
        sim::ObstacleType Type{};
        lockstep::EntityHandle Entity; // null handle: the map
        float Distance = 0;            // squared, from the ray's start
    };
    void CastRays(sim::Frame& frame);
    void FindTargets(sim::Frame& frame);
    vec3 CalcEndPos(sim::Frame& frame, vec3 start, float length);
    static int FindInsertIndex(const std::vector<HitInfo>& list, const HitInfo& hit); // -1: already in the list
    void Draw(vec3 start);
    int m_ownShape = -1; // shape of the template's mark; -1: not read yet
    std::vector<HitInfo> m_hits;
};

// The trajectory of a throw.
class LocusIndicator : public IIndicator {
  public:
    engine::Ref<engine::LineRenderer> line;
    float Velocity = 10, Height = 1;
    vec3 From{0}, To{0};
    void Cast(sim::Frame& frame) override;
};

// The current and the maximum spread of the shots: Angle and MaxAngle, in degrees to each side of the aim.
class AngleIndicator : public IIndicator {
  public:
    engine::Ref<engine::GroundMark> mark, most; // for Angle and MaxAngle
    float MaxAngle = 10, Distance = 1;
    void Cast(sim::Frame& frame) override;
};

} // namespace client
