#pragma once
#include <glm/vec4.hpp>
#include <span>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/render/property.h"
#include "engine/render/texture.h"

// A shader with its values. Each renderer may own and change a copy: batching compares the state that the GPU needs,
// not material objects, so copies don't cost extra draw calls.
namespace engine {

struct Shader;
glm::vec4 ToVector(Color color);
Color ToColor(glm::vec4 color);

// Shader values by name. A renderer's block overrides the values of its materials.
class PropertyBlock {
  public:
    bool Has(PropertyId id) const { return Find(id) != nullptr; }
    bool IsEmpty() const { return m_entries.empty(); }
    float Float(PropertyId id, float otherwise = 0) const;
    glm::vec4 Vector(PropertyId id, glm::vec4 otherwise = glm::vec4(0)) const;
    std::span<const glm::vec4> Vectors(PropertyId id) const; // floats are packed, four to a vector
    TexturePtr Texture(PropertyId id) const;

    void Set(PropertyId id, float value) { Set(id, glm::vec4(value, 0, 0, 0)); }
    void Set(PropertyId id, glm::vec4 value);
    void Set(PropertyId id, Color value) { Set(id, ToVector(value)); }
    void Set(PropertyId id, std::span<const float> values);
    void Set(PropertyId id, std::span<const glm::vec4> values);
    void Set(PropertyId id, TexturePtr value);
    void Clear();

    struct Entry {
        PropertyId Id;
        glm::vec4 Value{0};
        std::vector<glm::vec4> Many;
        TexturePtr Picture;
    };
    std::span<const Entry> Entries() const { return m_entries; }
    bool NeedsOwnDraw() const { return m_needsOwnDraw; } // it has values that don't fit into InstanceData

  private:
    const Entry* Find(PropertyId id) const;
    Entry& Make(PropertyId id);
    std::vector<Entry> m_entries;
    bool m_needsOwnDraw = false;
};

class Material {
  public:
    explicit Material(std::string_view shader = "Lit"); // an unknown shader is logged and replaced by "Lit"
    explicit Material(const Shader& shader);

    const engine::Shader& Shader() const { return *m_shader; }
    int RenderQueue; // from 2000: opaque; from 3000: transparent, drawn from back to front
    PropertyBlock Values;

    bool HasProperty(PropertyId id) const; // its shader reads it, or a value is set
    void EnableKeyword(std::string_view name) { KeywordMask |= Keyword(name); }
    void DisableKeyword(std::string_view name) { KeywordMask &= ~Keyword(name); }
    void SetPassEnabled(std::string_view tag, bool enabled);

    KeywordBits KeywordMask = 0;
    PassTags DisabledPasses = 0;

  private:
    const engine::Shader* m_shader;
};

} // namespace engine
