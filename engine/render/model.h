#pragma once
#include <glm/glm.hpp>
#include <map>
#include <string>
#include <vector>

#include "common/json.h"

// Models as text: a list of shapes in a palette's colours. Numbers may be sums of the variables w, h, d (the size that
// the model has to fill), so one text dresses every wall of a town.
namespace engine {

struct Vertex {
    glm::vec3 Pos;
    int8_t Normal[3];
    uint8_t Joint;
    uint8_t Color[3];
    uint8_t Glow;
};
struct MeshData {
    std::vector<Vertex> Vertices;
    std::vector<uint32_t> Indices;
    void Add(const MeshData& other, const glm::mat4& m);
};
using Vars = std::map<std::string, float, std::less<>>;
using Palette = std::map<std::string, glm::vec3, std::less<>>;
glm::vec3 HexColor(std::string_view text); // "#rrggbb"
Palette ReadPalette(const common::JsonValue& v);

class ModelLibrary {
  public:
    explicit ModelLibrary(const std::string& file) : m_doc(common::JsonDocument::Load(file)) {}
    MeshData Build(std::string_view name, const Vars& vars, const Palette& palette) const;
    bool Has(std::string_view name) const { return m_doc.Root().Find(name) != nullptr; }

  private:
    common::JsonDocument m_doc;
};

// The joints that every character shares; a shape names one and follows it rigidly.
enum Joint { JointRoot, JointBody, JointHead, JointArmL, JointArmR, JointLegL, JointLegR, JointHand, JointCount };
extern const glm::vec3 Pivots[JointCount];

} // namespace engine
