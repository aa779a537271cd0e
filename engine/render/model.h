#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "common/json.h"
#include "engine/render/joints.h"
#include "engine/render/mesh.h"

// Models as text: a list of shapes in a palette's colours. Numbers may be formulas of the variables w, h, d (the size
// that the model has to fill), so one text dresses every wall of a town. See the top of content/Models/Models.json.
namespace engine {

using Vars = std::map<std::string, float, std::less<>>;
using Palette = std::map<std::string, glm::vec3, std::less<>>;
glm::vec3 HexColor(std::string_view text); // "#rrggbb"
Palette ReadPalette(const common::JsonValue& colors);

class ModelLibrary {
  public:
    explicit ModelLibrary(const std::string& file); // DataError for anything that can't be built
    // The variable "low" set to 1 gives the same with half the sides and no bevels, "fine" with twice the sides.
    MeshData Build(std::string_view name, const Vars& vars, const Palette& palette) const {
        return Build(name, vars, palette, {});
    }
    bool Has(std::string_view name) const { return m_file.Root().Find(name) != nullptr; }
    std::vector<std::string> Names() const;

  private:
    MeshData Build(std::string_view name, const Vars& vars, const Palette& outer, const Palette& dress) const;
    common::JsonDocument m_file;
};

} // namespace engine
