#pragma once
#include "engine/render/renderer.h"

// Sparks, smoke, splashes: many short-lived things from one description. Below a panel they show there, at their place
// in its order; their lengths then are the interface's units.
//     "ParticleSystem": {"model": "Puff", "look": "Smoke", "bursts": [{"count": 8}], "lifetime": [0.4, 0.7],
//                        "speed": [1, 3], "source": "Cone", "angle": 40, "sizeOverLife": [0.4, 1, 0]}
namespace engine {

enum class ParticleSource : uint8_t {
    Point,
    Sphere,
    Circle,
    Cone,
    Box
}; // circle: flat; cone: along Z, as wide as its angle
ENUM_NAMES(ParticleSource, Point, Sphere, Circle, Cone, Box)
// Flat pictures that always face the camera. Model: what `model` names.
enum class ParticleShape : uint8_t { Model, Glow, Disc, Ring, Star, Streak };
ENUM_NAMES(ParticleShape, Model, Glow, Disc, Ring, Star, Streak)
enum class StopAction : uint8_t { None, Disable, Destroy, Callback }; // of the object, when its last particle has gone
ENUM_NAMES(StopAction, None, Disable, Destroy, Callback)

struct ParticleBurst {
    float time = 0; // seconds after the start of each round
    int count = 10;
    RECORD(ParticleBurst, 1, time, count)
};

struct Particle {
    glm::vec3 Place{0}, Velocity{0};
    float StartLifetime = 1, RemainingLifetime = 1;
    float Size = 1, Angle = 0, Spin = 0;
    Color Tint;
};

// Components beside it that derive from this hear when it has stopped and its last particle has gone, if its stop
// action is Callback and its object is active.
struct ParticleListener {
    virtual void OnParticlesStopped() = 0;

  protected:
    ~ParticleListener() = default;
};

struct ParticleSystem : ModelRenderer {
    ParticleShape shape = ParticleShape::Model;
    bool playOnEnable = true, loop = false;
    bool worldSpace = true;             // what has been sent out stays behind when the object moves
    float duration = 1, startDelay = 0; // of a round
    float rate = 0;                     // particles a second
    std::vector<ParticleBurst> bursts;
    glm::vec2 lifetime{0.5f, 0.5f}, speed{1, 1}, size{0.2f, 0.2f}; // each between two values
    glm::vec2 rotation{0, 0}, spin{0, 0};                          // degrees, degrees a second
    std::vector<engine::Color> colors;                             // one is chosen for each; none: color
    std::vector<float> sizeOverLife;                               // evenly spaced
    std::vector<engine::Color> colorOverLife;
    ParticleSource source = ParticleSource::Point;
    float radius = 0.5f, angle = 25;
    glm::vec3 box{1};
    float gravity = 0, drag = 0;
    float lengthScale = 0; // above 0: stretched along its way, by this many seconds of it
    int maxCount = 200;
    float simulationSpeed = 1;
    StopAction stopAction = StopAction::None;

    void Play(bool withChildren = true); // from the start, unless it is playing
    void Stop(bool withChildren = true); // sends out no more; what lives ends by itself
    void Clear(bool withChildren = true);
    bool IsPlaying() const { return m_isPlaying; } // until its last particle has gone
    bool IsSending() const { return m_isSending; }
    std::vector<Particle> Particles; // the living ones, free to change

    void Step(float seconds); // time that the scene doesn't give: to start in the middle
    bool IsInPanel() const { return m_isInPanel; }
    glm::mat4 Place() const;                    // of its own space in the world, or on the canvas
    float SizeIn(const glm::mat4& place) const; // of what has size 1
    struct State {
        float Size;
        engine::Color Tint;
        bool Shows() const { return Size > 0 && Tint.A > 0; }
    };
    State StateOf(const Particle& particle) const; // at its age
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
    void SendDuring(float seconds);
    void Send(float age);
    void End();
    bool m_isPlaying = false, m_isSending = false;
    bool m_isInPanel = false, m_waitsForLayout = false;
    float m_time = 0, m_owed = 0;
    std::vector<InstanceData> m_instances;
};

} // namespace engine
