#include "engine/ui/particle_quads.h"

#include <algorithm>
#include <map>

#include "engine/render/graphics_device.h"
#include "engine/render/pipeline.h"
#include "engine/ui/painter.h"

namespace engine {
namespace {

// All flat particle shapes share one texture, so that panels with many particles need a single draw call. The bright
// cores of stars and streaks are cells of their own, drawn on top.
constexpr int Cell = 128, Columns = 4, Rows = 2;
enum Core { NoCore = -1, StarCore = 5, StreakCore = 6 }; // cells after those of ParticleShape

float Density(int cell, vec2 p) {
    const float r = glm::length(p), w = 2.4f / Cell;
    auto star = [&] {
        const float edge = glm::mix(.42f, 1.f, std::pow(std::abs(std::cos(std::atan2(p.y, p.x) * 2)), 3.f));
        return 1 - glm::smoothstep(edge - .08f, edge, r);
    };
    auto streak = [&] {
        return (1 - glm::smoothstep(.2f, 1.f, std::abs(p.x))) * (1 - glm::smoothstep(.55f, 1.f, std::abs(p.y)));
    };
    switch (cell + 1) {
    case int(ParticleShape::Glow):
        return std::pow(std::max(0.f, 1 - r), 1.8f);
    case int(ParticleShape::Disc):
        return 1 - glm::smoothstep(1 - w, 1.f, r);
    case int(ParticleShape::Ring):
        return (1 - glm::smoothstep(1 - w, 1.f, r)) * glm::smoothstep(.72f - w, .72f, r);
    case int(ParticleShape::Star):
        return star();
    case int(ParticleShape::Streak):
        return streak();
    case StarCore + 1:
        return star() * (1 - glm::smoothstep(.1f, .5f, r)) * .7f;
    default:
        return streak() * (1 - glm::smoothstep(0.f, .5f, std::abs(p.x))) * .6f;
    }
}

const Texture& Shapes() {
    static TexturePtr shapes;
    static int device = 0;
    if (device != GraphicsDevice::Current().Number()) {
        device = GraphicsDevice::Current().Number();
        std::vector<uint8_t> texels;
        for (int y = 0; y < Rows * Cell; ++y)
            for (int x = 0; x < Columns * Cell; ++x) {
                const vec2 p =
                    // An empty margin keeps neighbours from blending.
                    (vec2(x % Cell, y % Cell) + .5f) * (2.06f / Cell) - 1.03f;
                texels.insert(texels.end(), 4, uint8_t(Density(y / Cell * Columns + x / Cell, p) * 255 + .5f));
            }
        shapes = MakeTexture({.Width = Columns * Cell, .Height = Rows * Cell}, texels.data());
    }
    return *shapes;
}
vec4 UvOf(int cell) {
    const vec2 size = 1.f / vec2(Columns, Rows), low = vec2(cell % Columns, cell / Columns) * size,
               rim = size * (.03f / 2.06f);
    return vec4(low + rim, low + size - rim);
}

struct ModelPicture {
    TexturePtr Picture;
    int Version = 0;
};
const ModelPicture& PictureOf(const std::string& model, Pipeline& pipeline) {
    static std::map<std::string, ModelPicture, std::less<>> pictures;
    ModelPicture& found = pictures[model];
    if (found.Version != pipeline.MeshVersion())
        found = {pipeline.DrawModel(model, Pipeline::Portrait::Whole, 128, 128), pipeline.MeshVersion()};
    return found;
}

} // namespace

void DrawParticles(const ParticleSystem& system, const DrawState& state) {
    if (system.Particles.empty() || !system.shown || !system.IsInPanel()) return;
    const bool isModel = system.shape == ParticleShape::Model;
    Pipeline* pipeline = Pipeline::Main;
    if (isModel && (!pipeline || system.model.empty())) return;
    const Texture& picture = isModel ? *PictureOf(system.model, *pipeline).Picture : Shapes();
    const Mesh* mesh = isModel ? system.GetMesh() : nullptr;
    const int cell = int(system.shape) - 1;
    const int core = system.shape == ParticleShape::Star     ? StarCore
                     : system.shape == ParticleShape::Streak ? StreakCore
                                                             : NoCore;
    const glm::mat4 place = system.worldSpace ? glm::mat4(1) : system.LocalToWorld();
    const float scale = system.SizeIn(place);
    state.Paint.AddsLight = isModel ? system.look == Look::Light : system.paint < .5f;
    for (const Particle& each : system.Particles) {
        const ParticleSystem::State now = system.StateOf(each);
        if (!now.Shows()) continue;
        const float wide = now.Size * scale;
        const vec2 streak = vec2(glm::mat3(place) * each.Velocity) * system.lengthScale;
        const float stretch = glm::length(streak);
        Frame2 at{vec2(place * vec4(each.Position, 1)), {std::cos(each.Angle), std::sin(each.Angle)}, {}};
        if (stretch > 0 && !isModel) at.X = vec2(streak.y, -streak.x) / stretch;
        at.Y = {-at.X.y, at.X.x};
        if (isModel) { // the picture covers the model's bounding sphere
            at.Center = at.At(vec2(mesh->Center) * wide);
            state.Paint.DrawPicture(&picture, {0, 0, 1, 1}, 0, at, vec2(2.04f * wide * mesh->Radius), now.Tint,
                                    state.Alpha, state.Mask);
            continue;
        }
        const vec2 size(2 * wide, 2 * (wide + stretch));
        state.Paint.DrawPicture(&picture, UvOf(cell), 0, at, size, now.Tint, state.Alpha, state.Mask);
        if (core != NoCore)
            state.Paint.DrawPicture(&picture, UvOf(core), 0, at, size, {255, 255, 255, now.Tint.A}, state.Alpha,
                                    state.Mask);
    }
    state.Paint.AddsLight = false;
}

} // namespace engine
