#include "engine/render/command_buffer.h"

#include <algorithm>

#include "common/format.h"
#include "engine/render/globals.h"

namespace engine {
using common::Format;
using glm::mat4, glm::vec3, glm::vec4;

InstanceData InstanceData::At(const mat4& place) {
    InstanceData out;
    for (int row = 0; row < 3; ++row) out.Row[row] = vec4(place[0][row], place[1][row], place[2][row], place[3][row]);
    return out;
}
vec3 InstanceData::Apply(vec3 point) const {
    const vec4 at(point, 1);
    return {glm::dot(Row[0], at), glm::dot(Row[1], at), glm::dot(Row[2], at)};
}

// Values of the renderer's property block override those of the material.
InstanceData Pack(const InstanceData& at, const Material& material, const PropertyBlock* own) {
    InstanceData out = at;
    const KeywordBits keywords = material.KeywordMask;
    static const PropertyId glowPower = Property("_GlowPower");
    float blink = 0, dissolve = 2, glow = 1;
    for (const PropertyBlock* block : {&material.Values, own}) {
        if (!block) continue;
        for (const PropertyBlock::Entry& entry : block->Entries()) switch (entry.Id) {
            case BaseColor:
                out.Base = ToColor(entry.Value);
                break;
            case BlinkColor:
                out.Blink = ToColor(vec4(vec3(entry.Value), 0));
                break;
            case BlinkIntensity:
                blink = entry.Value.x;
                break;
            case GlowColor:
                if (keywords & Keywords::Glow) out.Glow = ToColor(entry.Value);
                break;
            case OutlineColor:
                out.Outline = ToColor(entry.Value);
                break;
            case DissolveClip:
                dissolve = entry.Value.x;
                break;
            case Paint:
                out.Fx.x = entry.Value.x;
                break;
            case Sway:
                out.Fx.z = entry.Value.x;
                break;
            default:
                if (entry.Id == glowPower) glow = entry.Value.x;
            }
    }
    out.Glow.A = uint8_t(std::clamp(float(out.Glow.A) * glow, 0.f, 255.f));
    if (keywords & Keywords::Blink) out.Blink.A = uint8_t(std::clamp(blink / 2, 0.f, 1.f) * 255);
    if (keywords & Keywords::Dissolve) out.Fx.y = std::clamp(1 - dissolve / 2, 0.f, 1.f);
    return out;
}

void CommandBuffer::SetGlobal(PropertyId name, std::span<const vec4> values) {
    Commands.push_back(Cmd::Global{name, uint32_t(Vectors.size()), uint32_t(values.size())});
    Vectors.insert(Vectors.end(), values.begin(), values.end());
}
void CommandBuffer::SetGlobal(PropertyId name, std::span<const float> values) {
    const uint32_t first = uint32_t(Vectors.size()), count = uint32_t(values.size() + 3) / 4;
    Commands.push_back(Cmd::Global{name, first, count});
    Vectors.resize(first + count, vec4(0));
    if (count) std::copy(values.begin(), values.end(), &Vectors[first].x);
}
void CommandBuffer::SetView(const mat4& viewProjection) { SetGlobal(GlobalIds::ViewProjection, viewProjection); }

void CommandBuffer::Use(int program, const PassState& state) {
    if (m_isUsed && m_used.Program == program && m_used.State == state) return;
    m_used = {program, state};
    m_isUsed = true;
    Commands.push_back(m_used);
}
void CommandBuffer::SetValues(const PropertyBlock* material, const PropertyBlock* own) {
    Commands.push_back(Cmd::Values{material, own});
    m_isUsed = false; // forces the next Use() to set the program again, which resets the values
}
void CommandBuffer::Draw(const Mesh& mesh, const Material& material, const InstanceData& at, PassTags tag) {
    Draw(mesh, material, std::span(&at, 1), tag);
}
void CommandBuffer::Draw(const Mesh& mesh, const Material& material, std::span<const InstanceData> at, PassTags tag) {
    const ShaderPass* pass = material.Shader().Pass(tag);
    if (!pass || at.empty()) return;
    Use(pass->ProgramFor(material.KeywordMask), pass->State);
    if (material.Values.NeedsOwnDraw()) SetValues(&material.Values, nullptr);
    Commands.push_back(Cmd::Draw{&mesh, uint32_t(Instances.size()), uint32_t(at.size())});
    for (const InstanceData& each : at) Instances.push_back(Pack(each, material, nullptr));
}
void CommandBuffer::DrawFullScreen(int program, const PassState& state) {
    Use(program, state);
    Commands.push_back(Cmd::Draw{nullptr, uint32_t(Instances.size()), 1});
    Instances.emplace_back();
}

void CommandBuffer::Blit(const Texture& from, const Texture* to, const Material& through) {
    const ShaderPass* pass = through.Shader().Pass(Tags::Lit);
    if (!pass) return;
    SetTarget({to, to ? to->Width() : 0, to ? to->Height() : 0, false, false, vec4(0), {0, 0, 1, 1}});
    SetGlobal(GlobalIds::MainTexture, &from);
    Use(pass->Program, pass->State);
    if (through.Values.NeedsOwnDraw()) SetValues(&through.Values, nullptr);
    Commands.push_back(Cmd::Draw{nullptr, uint32_t(Instances.size()), 1});
    Instances.emplace_back();
}

void CommandBuffer::Clear() {
    Commands.clear();
    Instances.clear();
    Vectors.clear();
    Joints.clear();
    m_isUsed = false;
}

namespace {
struct Writer {
    const CommandBuffer& Buffer;
    std::string operator()(const Cmd::Begin& c) const { return Format("-- {0}", c.Pass); }
    std::string operator()(const Cmd::Target& c) const {
        const char* clear = c.ClearColor ? " clear" : c.ClearDepth ? " clear depth" : "";
        return Format("target {0} {1}x{2}{3}", c.To ? "texture" : "window", c.Width, c.Height, clear);
    }
    std::string operator()(const Cmd::Global& c) const {
        std::string text = "set " + PropertyName(c.Name);
        if (c.Count != 1) return text;
        const vec4& value = Buffer.Vectors[c.First];
        char numbers[100];
        std::snprintf(numbers, sizeof numbers, " %g %g %g %g", value.x, value.y, value.z, value.w);
        return text + numbers;
    }
    std::string operator()(const Cmd::GlobalTexture& c) const {
        std::string text = "set " + PropertyName(c.Name);
        return c.Value ? Format("{0} {1}x{2}", text, c.Value->Width(), c.Value->Height()) : text + " none";
    }
    std::string operator()(const Cmd::Use& c) const {
        const char* const depths[] = {"less", "equal", "greater", "always"};
        return Format("use {0} depth {1}{2}{3}", GetProgram(c.Program).Name, depths[int(c.State.Depth)],
                      c.State.DepthWrite ? " write" : "", c.State.Mix == Blend::Over ? " blend" : "");
    }
    std::string operator()(const Cmd::Values& c) const {
        std::string text = "values";
        for (const PropertyBlock* block : {c.Of, c.Own})
            if (block)
                for (const auto& entry : block->Entries()) text += " " + PropertyName(entry.Id);
        return text;
    }
    std::string operator()(const Cmd::Draw& c) const {
        return Format("draw {0} triangles x {1}", c.Geometry ? c.Geometry->Triangles : 1, int(c.Count));
    }
    std::string operator()(const Cmd::Copy& c) const {
        return Format("copy {0} to {1}", c.From ? "texture" : "window", c.To ? "texture" : "window");
    }
    std::string operator()(const Cmd::Dispatch& c) const { return Format("dispatch {0} x {1}", c.Name, int(c.Groups)); }
    std::string operator()(const Cmd::Procedural& c) const { return Format("draw {0} vertices", int(c.Vertices)); }
};
} // namespace

std::string CommandBuffer::Text() const {
    std::string text;
    for (const Command& command : Commands) text += std::visit(Writer{*this}, command) + "\n";
    return text;
}

DrawStats CommandBuffer::Count() const {
    DrawStats stats;
    for (const Command& command : Commands) {
        if (std::holds_alternative<Cmd::Use>(command)) ++stats.States;
        const auto* draw = std::get_if<Cmd::Draw>(&command);
        if (!draw) continue;
        ++stats.Draws;
        stats.Instances += draw->Count;
        stats.Triangles += long(draw->Geometry ? draw->Geometry->Triangles : 1) * draw->Count;
    }
    return stats;
}

} // namespace engine
