#pragma once
#include "engine/render/renderer.h"

// Particle effects such as sparks, smoke and splashes. Below a canvas they are drawn as part of the interface, and
// their lengths are in interface units.
//     "ParticleSystem": {"model": "Puff", "look": "Smoke", "bursts": [{"count": 8}], "lifetime": [0.4, 0.7],
//                        "speed": [1, 3], "source": "Cone", "angle": 40, "sizeOverLife": [0.4, 1, 0]}
namespace engine {

enum class ParticleSource : uint8_t {
    Point,
    Sphere,
    Circle,
    Cone,
    Box
}; // emitter shape; Circle is flat, Cone points along Z
ENUM_NAMES(ParticleSource, Point, Sphere, Circle, Cone, Box)
// Flat shapes face the camera; Model uses the mesh named by `model`.
enum class ParticleShape : uint8_t { Model, Glow, Disc, Ring, Star, Streak };
ENUM_NAMES(ParticleShape, Model, Glow, Disc, Ring, Star, Streak)
// What happens to the object after its last particle has died.
enum class StopAction : uint8_t { None, Disable, Destroy, Callback };
ENUM_NAMES(StopAction, None, Disable, Destroy, Callback)

struct ParticleBurst {
    float time = 0; // seconds after the start of each round
    int count = 10;
    RECORD(ParticleBurst, 1, time, count)
};

struct Particle {
    glm::vec3 Position{0}, Velocity{0};
    float StartLifetime = 1, RemainingLifetime = 1;
    float Size = 1, Angle = 0, Spin = 0; // Angle in radians, Spin in radians per second
    Color Tint;
};

// Implemented by components on the same object: called after the last particle has died, if stopAction is Callback and
// the object is active.
struct ParticleListener {
    virtual void OnParticlesStopped() = 0;

  protected:
    ~ParticleListener() = default;
};

struct ParticleSystem : ModelRenderer {
    ParticleShape shape = ParticleShape::Model;
    bool playOnEnable = true, loop = false;
    bool worldSpace = true;             // emitted particles don't move with the object
    float duration = 1, startDelay = 0; // in seconds: of one round, before the first round
    float rate = 0;                     // particles per second
    std::vector<ParticleBurst> bursts;
    glm::vec2 lifetime{0.5f, 0.5f}, speed{1, 1}, size{0.2f, 0.2f}; // each a range of random values
    glm::vec2 rotation{0, 0}, spin{0, 0};                          // degrees, degrees per second
    std::vector<engine::Color> colors; // one is chosen at random for each particle; empty: `color`
    std::vector<float> sizeOverLife;   // values at even intervals over the lifetime
    std::vector<engine::Color> colorOverLife;
    ParticleSource source = ParticleSource::Point;
    float radius = 0.5f, angle = 25; // of the emitter; angle: between a cone's axis and its side, in degrees
    glm::vec3 box{1};
    float gravity = 0, drag = 0; // in units per second squared; exponential decay of the speed, per second
    float lengthScale = 0;       // seconds; above 0: stretched by the distance covered in this time
    int maxCount = 200;
    float simulationSpeed = 1;
    StopAction stopAction = StopAction::None;

    void Play(bool withChildren = true); // starts from the beginning, unless it is emitting
    void Stop(bool withChildren = true); // stops emitting; existing particles live on
    void Clear(bool withChildren = true);
    bool IsPlaying() const { return m_isPlaying; } // until the last particle has died
    bool IsEmitting() const { return m_isEmitting; }
    std::vector<Particle> Particles; // living particles; may be modified

    void Step(float seconds); // advances it without the scene's clock, for example to start in the middle
    bool IsInPanel() const { return m_isInPanel; }
    glm::mat4 LocalToWorld() const;             // transform of its local space to the world or the canvas
    float SizeIn(const glm::mat4& place) const; // scale factor for particle sizes
    struct State {
        float Size;
        engine::Color Tint;
        bool Shows() const { return Size > 0 && Tint.A > 0; }
    };
    State StateOf(const Particle& particle) const; // at its current age
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  protected:
    const Material& StandardMaterial() const override;

  private:
    template <class Fn>
    void EachBelow(bool withChildren, const Fn& call);
    void PlayOne();
    void EmitDuring(float seconds);
    void Emit(float age);
    void End();
    bool m_isPlaying = false, m_isEmitting = false;
    bool m_isInPanel = false, m_waitsForLayout = false;
    float m_time = 0, m_due = 0; // seconds since the start of the round; particles due by `rate`, as a fraction
    std::vector<InstanceData> m_instances;
};

} // namespace engine
