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

// Models defined as text: lists of shapes coloured from a palette. Numbers can be formulas of the variables w, h and d
// (the size to fill), so that one definition fits objects of any size. The format is described at the top of
// content/Models/Models.json.
namespace engine {

using Vars = std::map<std::string, float, std::less<>>;
using Palette = std::map<std::string, glm::vec3, std::less<>>;
glm::vec3 HexColor(std::string_view text); // "#rrggbb"
Palette ReadPalette(const common::JsonValue& colors);

class ModelLibrary {
  public:
    explicit ModelLibrary(const std::string& file);
    // Throws DataError if the model is invalid; others still work. The variable "low" = 1 builds it with half the sides
    // and without bevels, "fine" = 1 with twice the sides.
    MeshData Build(std::string_view name, const Vars& vars, const Palette& palette) const {
        return Build(name, vars, palette, {}, 0);
    }
    // Like Build, but an invalid model is logged and replaced by a box of the same size.
    MeshData BuildOrBox(std::string_view name, const Vars& vars, const Palette& palette) const;
    bool Has(std::string_view name) const { return m_file.Root().Find(name) != nullptr; }

  private:
    void Check(const common::JsonValue& model) const;
    MeshData Build(std::string_view name, const Vars& vars, const Palette& outer, const Palette& dress,
                   int depth) const;
    common::JsonDocument m_file;
    std::map<std::string, common::DataError, std::less<>> m_broken;
    mutable std::set<std::string, std::less<>> m_logged; // models whose error is already logged
};

} // namespace engine
