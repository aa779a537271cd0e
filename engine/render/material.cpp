#include "engine/render/material.h"

#include <algorithm>
#include <glm/common.hpp>

#include "common/log.h"
#include "engine/render/shader.h"

namespace engine {
using glm::vec4;

vec4 ToVector(Color color) { return vec4(color.R, color.G, color.B, color.A) / 255.f; }
Color ToColor(vec4 color) {
    vec4 bytes = glm::clamp(color, 0.f, 1.f) * 255.f + 0.5f;
    return {uint8_t(bytes.x), uint8_t(bytes.y), uint8_t(bytes.z), uint8_t(bytes.w)};
}

const PropertyBlock::Entry* PropertyBlock::Find(PropertyId id) const {
    for (const Entry& entry : m_entries)
        if (entry.Id == id) return &entry;
    return nullptr;
}
PropertyBlock::Entry& PropertyBlock::Make(PropertyId id) {
    m_needsOwnDraw |= id >= KnownPropertyCount;
    if (const Entry* found = Find(id)) return const_cast<Entry&>(*found);
    return m_entries.emplace_back(Entry{id, vec4(0), {}, nullptr});
}
float PropertyBlock::Float(PropertyId id, float otherwise) const {
    const Entry* entry = Find(id);
    return entry ? entry->Value.x : otherwise;
}
vec4 PropertyBlock::Vector(PropertyId id, vec4 otherwise) const {
    const Entry* entry = Find(id);
    return entry ? entry->Value : otherwise;
}
std::span<const vec4> PropertyBlock::Vectors(PropertyId id) const {
    const Entry* entry = Find(id);
    return entry ? std::span<const vec4>(entry->Many) : std::span<const vec4>();
}
TexturePtr PropertyBlock::Texture(PropertyId id) const {
    const Entry* entry = Find(id);
    return entry ? entry->Picture : nullptr;
}
void PropertyBlock::Set(PropertyId id, vec4 value) { Make(id).Value = value; }
void PropertyBlock::Set(PropertyId id, std::span<const float> values) {
    std::vector<vec4>& many = Make(id).Many;
    many.assign((values.size() + 3) / 4, vec4(0));
    std::copy(values.begin(), values.end(), many.empty() ? nullptr : &many[0].x);
}
void PropertyBlock::Set(PropertyId id, std::span<const vec4> values) {
    Make(id).Many.assign(values.begin(), values.end());
}
void PropertyBlock::Set(PropertyId id, TexturePtr value) { Make(id).Picture = std::move(value); }
void PropertyBlock::Clear() {
    m_entries.clear();
    m_needsOwnDraw = false;
}

static const Shader& ShaderOrLit(std::string_view name) {
    if (const Shader* shader = FindShader(name)) return *shader;
    common::SimLog::Error("Unknown shader {0}, using Lit", name);
    return *FindShader("Lit");
}
Material::Material(std::string_view shader) : Material(ShaderOrLit(shader)) {}
Material::Material(const engine::Shader& shader)
    : RenderQueue(shader.RenderQueue), KeywordMask(shader.KeywordMask), m_shader(&shader) {}

bool Material::HasProperty(PropertyId id) const {
    const auto& known = m_shader->Properties;
    return std::find(known.begin(), known.end(), id) != known.end() || Values.Has(id);
}
void Material::SetPassEnabled(std::string_view tag, bool enabled) {
    if (enabled)
        DisabledPasses &= ~PassTag(tag);
    else
        DisabledPasses |= PassTag(tag);
}

} // namespace engine
