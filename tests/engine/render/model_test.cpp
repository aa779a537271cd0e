#include "engine/render/model.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "common/errors.h"
#include "engine/render/formula.h"
#include "engine/render/shapes.h"

namespace engine {
using glm::vec2, glm::vec3;

static std::string Write(const std::string& name, const std::string& text) {
    const std::string file = testing::TempDir() + std::to_string(getpid()) + name;
    std::ofstream(file) << text;
    return file;
}

TEST(Formula, Calculates) {
    const std::map<std::string, float, std::less<>> sizes{{"w", 4}, {"h", 3}};
    const std::pair<const char*, float> cases[] = {{"w/2-0.1", 1.9f}, {"0-w", -4},  {"-w + 1", -3}, {"(w+h)*2", 14},
                                                   {"w-h-1", 0},      {"w/2/2", 1}, {"nobody", 0},  {" 2 ", 2}};
    for (auto& [text, value] : cases) EXPECT_FLOAT_EQ(Calculate(text, sizes), value) << text;
    for (const char* wrong : {"", "w+", "(w", "2 w", "w)", "*2"})
        EXPECT_THROW(Calculate(wrong, sizes), common::FormatError) << wrong;
}

// Outlines are drawn from back faces, so shapes must be closed: each edge belongs to two triangles.
TEST(Shapes, AreClosedWithOutwardFaces) {
    const std::pair<const char*, MeshData> cases[] = {
        {"box", shapes::Box({1, 2, 3}, .1f, vec2(1))},
        {"roof", shapes::Box({1, 2, 3}, .1f, vec2(1, .2f))},
        {"ball", shapes::Ball({1, 2, 1}, 12)},
        {"tube", shapes::Tube(1, .5f, 2, .1f, 10)},
        {"limb", shapes::Limb({0, 0, 0}, {1, 1, 0}, .2f, .1f, 8, 3)},
        {"slab", shapes::Slab({{-1, -1}, {1, -1}, {0, 1}}, .5f, .05f, 1)},
    };
    for (auto& [name, mesh] : cases) {
        using Place = std::array<int, 3>;
        std::map<std::pair<Place, Place>, int> edges;
        auto place = [&](uint32_t corner) {
            const vec3 at = glm::round(mesh.Vertices[corner].Pos * 1000.f);
            return Place{int(at.x), int(at.y), int(at.z)};
        };
        double volume = 0;
        for (size_t i = 0; i < mesh.Indices.size(); i += 3) {
            const uint32_t* corner = &mesh.Indices[i];
            for (int k = 0; k < 3; ++k) ++edges[{place(corner[k]), place(corner[(k + 1) % 3])}];
            const vec3 a = mesh.Vertices[corner[0]].Pos, b = mesh.Vertices[corner[1]].Pos,
                       c = mesh.Vertices[corner[2]].Pos;
            volume += double(glm::dot(a, glm::cross(b, c)));
        }
        for (auto& [edge, count] : edges) ASSERT_EQ(count, (edges[{edge.second, edge.first}])) << name;
        EXPECT_GT(volume, 0) << name;
    }
}

TEST(ModelLibrary, NamesFileLineAndField) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"A": {"Shapes": [{"box": 1, "colour": "#ffffff"}]}})", "models.json:1: A.Shapes[0].colour: no such field"},
        {R"({"A": {"Shapes": [{"use": "B"}]}})", "models.json:1: A.Shapes[0].use: no such model"},
        {R"({"A": {"Shapes": [{"box": 1, "joint": "Tail"}]}})", "models.json:1: A.Shapes[0].joint: no such joint"},
        {"{\"A\": {\"Shapes\": [\n{\"box\": \"w+\"}]}}", "models.json:2: A.Shapes[0].box: not a formula: w+"},
        {R"({"A": {"Shapes": [{"box": 1, "color": "mauve"}]}})",
         "models.json:1: A.Shapes[0].color: no such colour: mauve"},
        {R"({"A": {"Shapes": [{"at": [0, 1, 0]}]}})",
         "models.json:1: A.Shapes[0]: a shape is a box, ball, tube, limb, slab, turn or use"},
        {R"({"A": {"Shapes": [{"box": [1, 2]}]}})", "models.json:1: A.Shapes[0].box: too few numbers"},
        {R"({"A": {"Shapes": [{"ball": 1, "sides": 0}]}})",
         "models.json:1: A.Shapes[0].sides: expected 3 to 100 sides"},
        {R"({"A": {"Shapes": [{"ball": 1, "sides": 1e30}]}})",
         "models.json:1: A.Shapes[0].sides: expected 3 to 100 sides"},
        {R"({"A": {"Shapes": [{"use": "A"}]}})", "models.json:1: A.Shapes[0].use: models are nested too deeply"},
        {R"({"A": {"Shapes": [{"use": "B", "repeat": [1000, 1]}]}, "B": {"Shapes": [{"box": 1, "repeat": [1000, 1]}]}})",
         "models.json:1: A.Shapes[0]: too many vertices"},
    };
    for (auto& [text, error] : cases) try {
            ModelLibrary(Write("models.json", text)).Build("A", {}, {});
            ADD_FAILURE() << text;
        } catch (const common::DataError& thrown) {
            EXPECT_TRUE(std::string(thrown.what()).ends_with(error)) << thrown.what();
        }
}

TEST(ModelLibrary, ABrokenModelDoesNotAffectOthers) {
    const ModelLibrary models(
        Write("models.json", R"({"A": {"Shapes": [{"use": "Gone"}]}, "B": {"Shapes": [{"box": 2}]}})"));
    EXPECT_FALSE(models.Build("B", {}, {}).Vertices.empty());
    for (const char* name : {"A", "Gone"}) { // a box on the ground, of the given size
        float low = 9, high = 0;
        for (const Vertex& vertex : models.BuildOrBox(name, {{"w", 4}, {"h", 3}}, {}).Vertices) {
            low = std::min(low, vertex.Pos.y);
            high = std::max(high, vertex.Pos.y);
        }
        EXPECT_NEAR(low, 0, 1e-4) << name;
        EXPECT_NEAR(high, 3, 1e-4) << name;
    }
}

} // namespace engine
