#include "engine/render/particles.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <random>
#include <utility>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "engine/render/flat_meshes.h"
#include "engine/scene/scene.h"

namespace engine {
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

COMPONENT(ParticleSystem, ModelRenderer, shape, playOnEnable, loop, worldSpace, duration, startDelay, rate, bursts,
          lifetime, speed, size, rotation, spin, colors, sizeOverLife, colorOverLife, source, radius, angle, box,
          gravity, drag, lengthScale, maxCount, simulationSpeed, stopAction)

namespace {

constexpr int MaxParticles = 100'000; // templates may ask for so many that the game would stall or fill its memory

float Random() {
    static std::minstd_rand numbers;
    return float(numbers() - numbers.min()) / float(numbers.max() - numbers.min());
}
float Between(vec2 range) { return glm::mix(range.x, range.y, Random()); }
vec3 OnSphere() {
    const float y = Random() * 2 - 1, turn = Random() * 6.2831853f, wide = std::sqrt(1 - y * y);
    return {wide * std::cos(turn), y, wide * std::sin(turn)};
}

// Interpolates between evenly spaced values; part: 0 to 1 of the lifetime.
template <class T, class Mix>
T At(const std::vector<T>& values, float part, const Mix& mix) {
    const float place = glm::clamp(part, 0.f, 1.f) * float(values.size() - 1);
    const size_t index = std::min(size_t(place), values.size() - 1), next = std::min(index + 1, values.size() - 1);
    return mix(values[index], values[next], place - float(index));
}

// Whether it belongs to the interface. Effects attached to a camera are in the world, even if the camera is below a
// canvas.
bool IsBelowRect(const Object& object) {
    for (const Object* each = &object; each; each = each->Parent()) {
        if (each->Rect) return true;
        if (each->Get<Camera>()) return false;
    }
    return false;
}

mat4 OnCanvas(const Object& object) {
    mat4 place = glm::mat4_cast(object.Rotation);
    for (int axis = 0; axis < 3; ++axis) place[axis] *= object.Scale[axis];
    if (!object.Rect) {
        place[3] = vec4(object.Position, 1);
        return OnCanvas(*object.Parent()) * place;
    }
    const Object* parent = object.Parent();
    const Frame2 around = parent && parent->Rect ? parent->Rect->World : Frame2();
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = vec4(around.X * place[axis].x + around.Y * place[axis].y, place[axis].z, 0);
    place[3] = vec4(object.Rect->World.At((object.Rect->Pivot - .5f) * object.Rect->Size), 0, 1);
    return place;
}

} // namespace

// In the interface, an area stretched along one axis only spreads the particles, without enlarging them.
float ParticleSystem::SizeIn(const mat4& place) const {
    const float wide = glm::length(vec3(place[0]));
    return m_isInPanel ? std::min(wide, glm::length(vec3(place[1]))) : wide;
}
mat4 ParticleSystem::LocalToWorld() const { return m_isInPanel ? OnCanvas(Owner()) : Owner().World(); }

const Material& ParticleSystem::StandardMaterial() const {
    static const Material flat("Particle");
    return shape == ParticleShape::Model ? MaterialOf(look) : flat;
}

template <class Fn>
void ParticleSystem::EachBelow(bool withChildren, const Fn& call) {
    if (!withChildren) return call(*this);
    for (ParticleSystem* each : Owner().AllBelow<ParticleSystem>(Which::All)) call(*each);
}

void ParticleSystem::OnEnable() {
    Renderer::OnEnable();
    m_isInPanel = IsBelowRect(Owner());
    if (playOnEnable) PlayOne();
}
void ParticleSystem::OnDisable() {
    Renderer::OnDisable();
    Particles.clear();
    m_isPlaying = m_isEmitting = false; // no OnParticlesStopped, since the object was deactivated
}

void ParticleSystem::Play(bool withChildren) {
    EachBelow(withChildren, [](ParticleSystem& each) { each.PlayOne(); });
}
void ParticleSystem::PlayOne() {
    if (m_isEmitting) return;
    m_isPlaying = m_isEmitting = m_waitsForLayout = true;
    m_time = -std::max(startDelay, 0.f);
    m_due = 0;
}
void ParticleSystem::Stop(bool withChildren) {
    EachBelow(withChildren, [](ParticleSystem& each) { each.m_isEmitting = false; });
}
void ParticleSystem::Clear(bool withChildren) {
    EachBelow(withChildren, [](ParticleSystem& each) { each.Particles.clear(); });
}

void ParticleSystem::Emit(float age) {
    if (int(Particles.size()) >= std::min(maxCount, MaxParticles)) return;
    Particle made;
    vec3 direction(0, 0, 1);
    switch (source) {
    case ParticleSource::Point:
        direction = OnSphere();
        break;
    case ParticleSource::Sphere:
        direction = OnSphere();
        made.Position = direction * radius * std::cbrt(Random());
        break;
    case ParticleSource::Circle: {
        const float turn = Random() * 6.2831853f;
        direction = {std::cos(turn), 0, std::sin(turn)};
        made.Position = direction * radius;
        break;
    }
    case ParticleSource::Cone: {
        const float turn = Random() * 6.2831853f, lean = glm::radians(angle) * std::sqrt(Random());
        direction = {std::sin(lean) * std::cos(turn), std::sin(lean) * std::sin(turn), std::cos(lean)};
        made.Position = vec3(direction.x, direction.y, 0) * radius;
        break;
    }
    case ParticleSource::Box:
        made.Position = (vec3(Random(), Random(), Random()) - .5f) * box;
        break;
    }
    made.Velocity = direction * Between(speed);
    made.StartLifetime = made.RemainingLifetime = std::max(.001f, Between(lifetime));
    made.Size = Between(size);
    made.Angle = glm::radians(Between(rotation));
    made.Spin = glm::radians(Between(spin));
    made.Tint = colors.empty() ? color : colors[std::min(colors.size() - 1, size_t(Random() * float(colors.size())))];
    if (worldSpace) {
        const mat4 place = LocalToWorld();
        made.Position = vec3(place * vec4(made.Position, 1));
        made.Velocity = glm::mat3(place) * made.Velocity;
        made.Size *= SizeIn(place);
    }
    made.Position += made.Velocity * age;
    made.RemainingLifetime -= age;
    if (made.RemainingLifetime > 0) Particles.push_back(made);
}

// Emits over a time span, which may include the end of one round and the start of the next.
void ParticleSystem::EmitDuring(float seconds) {
    const float round = std::max(duration, .001f);
    int left = MaxParticles; // limits the rounds and particles of this step
    while (m_isEmitting && seconds > 0 && left-- > 0) {
        const float from = m_time, part = std::min(seconds, round - from);
        m_time += part;
        m_due += std::max(0.f, m_time - std::max(from, 0.f)) * rate;
        for (; m_due >= 1 && left > 0; --m_due, --left) Emit(seconds - part * Random());
        for (const ParticleBurst& burst : bursts)
            if (burst.time >= from && burst.time < m_time)
                for (int i = 0; i < burst.count && left > 0; ++i, --left) Emit(seconds - (burst.time - from));
        seconds -= part;
        if (m_time < round) continue;
        m_isEmitting = loop;
        m_time = 0;
    }
}

void ParticleSystem::Step(float seconds) {
    if (!m_isPlaying) return;
    m_isInPanel = IsBelowRect(Owner());
    // Panels get their position in the first layout, after this step.
    if (m_isInPanel && std::exchange(m_waitsForLayout, false)) return;
    seconds *= simulationSpeed;
    const float pull = m_isInPanel && worldSpace ? gravity * glm::length(vec3(LocalToWorld()[0])) : gravity;
    const float slower = std::exp(-drag * seconds);
    for (size_t i = 0; i < Particles.size();) {
        Particle& each = Particles[i];
        each.RemainingLifetime -= seconds;
        if (each.RemainingLifetime <= 0) {
            each = Particles.back();
            Particles.pop_back();
            continue;
        }
        each.Velocity.y -= pull * seconds;
        each.Velocity *= slower;
        each.Position += each.Velocity * seconds;
        each.Angle += each.Spin * seconds;
        ++i;
    }
    EmitDuring(seconds);
    if (!m_isEmitting && Particles.empty()) End();
}

void ParticleSystem::End() {
    m_isPlaying = false;
    if (stopAction == StopAction::Disable) return Owner().SetActive(false);
    if (stopAction == StopAction::Destroy) return Owner().Destroy();
    if (stopAction != StopAction::Callback || !Owner().IsActiveInScene()) return;
    const std::vector<Component*> beside(Owner().Components().begin(), Owner().Components().end());
    for (Component* component : beside)
        if (auto* listener = dynamic_cast<ParticleListener*>(component)) listener->OnParticlesStopped();
}
void ParticleSystem::OnFrame() { Step(Time::Delta()); }

Bounds ParticleSystem::WorldBounds() const {
    const mat4 place = worldSpace ? mat4(1) : Owner().World();
    vec3 low(1e9f), high(-1e9f);
    const float scale = SizeIn(place);
    for (const Particle& each : Particles) {
        const vec3 at(place * vec4(each.Position, 1));
        low = glm::min(low, at - each.Size * scale);
        high = glm::max(high, at + each.Size * scale);
    }
    if (Particles.empty()) return {Owner().WorldPosition(), 0};
    return {(low + high) / 2.f, glm::length(high - low) / 2};
}

ParticleSystem::State ParticleSystem::StateOf(const Particle& particle) const {
    const float part = 1 - particle.RemainingLifetime / particle.StartLifetime;
    State now{particle.Size, particle.Tint};
    if (!sizeOverLife.empty())
        now.Size *= At(sizeOverLife, part, [](float a, float b, float t) { return a + (b - a) * t; });
    if (!colorOverLife.empty())
        now.Tint = now.Tint * At(colorOverLife, part, [](Color a, Color b, float t) {
                       return ToColor(glm::mix(ToVector(a), ToVector(b), t));
                   });
    return now;
}

void ParticleSystem::Collect(DrawList& list) {
    if (Particles.empty() || !shown || m_isInPanel) return;
    const bool isModel = shape == ParticleShape::Model;
    const Mesh* mesh = isModel ? GetMesh() : &Square();
    if (!mesh) return;
    const mat4 place = worldSpace ? mat4(1) : Owner().World();
    const Material& material = SharedMaterial();
    const float scale = SizeIn(place); // scales with the object, except in world space
    m_instances.clear();
    for (const Particle& each : Particles) {
        const State now = StateOf(each);
        if (!now.Shows()) continue;
        const float wide = now.Size * scale;
        const vec3 at(place * vec4(each.Position, 1));
        InstanceData instance;
        if (isModel)
            instance = InstanceData::At(
                glm::scale(glm::rotate(glm::translate(mat4(1), at), each.Angle, vec3(.3f, .9f, .3f)), vec3(wide)));
        else {
            instance.Row[0] = vec4(at, wide);
            instance.Row[1] = vec4(glm::mat3(place) * each.Velocity * lengthScale, each.Angle);
            instance.Row[2] = vec4(float(shape), 0, 0, 0);
        }
        instance.Fx.x = paint;
        instance.Outline = outline;
        instance.Base = now.Tint;
        m_instances.push_back(Pack(instance, material, &GetPropertyBlock()));
    }
    const Bounds bounds = WorldBounds();
    list.Add(*mesh, material, m_instances, bounds.Center, bounds.Radius * 1.5f + .5f).Shadows =
        material.RenderQueue < TransparentFrom;
}

} // namespace engine
