#pragma once
#include <glm/vec3.hpp>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "common/errors.h"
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
    explicit ModelLibrary(const std::string& file);
    // DataError for what can't be built, which leaves the other models alone. The variable "low" set to 1 gives the
    // same with half the sides and no bevels, "fine" with twice the sides.
    MeshData Build(std::string_view name, const Vars& vars, const Palette& palette) const {
        return Build(name, vars, palette, {});
    }
    // A box that fills its place for what can't be built.
    MeshData BuildOrBox(std::string_view name, const Vars& vars, const Palette& palette) const;
    bool Has(std::string_view name) const { return m_file.Root().Find(name) != nullptr; }

  private:
    void Check(const common::JsonValue& model) const;
    MeshData Build(std::string_view name, const Vars& vars, const Palette& outer, const Palette& dress) const;
    common::JsonDocument m_file;
    std::map<std::string, common::DataError, std::less<>> m_broken;
    mutable std::set<std::string, std::less<>> m_told; // which ones the log has
};

} // namespace engine
