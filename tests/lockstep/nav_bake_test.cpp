#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "common/file.h"
#include "common/json.h"
#include "lockstep/nav/navigation.h"

// Test of the navbake program, from the build folder.
namespace {

using namespace lockstep;
namespace fs = std::filesystem;

TEST(NavBake, ObstaclesAreCutOut) {
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "navbake";
    if (!fs::exists(program)) GTEST_SKIP() << "navbake was not built";
    const fs::path folder = fs::temp_directory_path() / ("navbake_" + std::to_string(getpid()));
    fs::create_directory(folder);
    std::ofstream(folder / "Yard.json") << R"({
        "Class": "SimMap", "Min": [-10, -1, -10], "Max": [10, 9, 10], "Layers": ["Fov"],
        "NavMeshes": [{"Path": "Maps/YardWays"}],
        "StaticColliders": [
            {"Name": "Ground", "Position": [0, -0.5, 0], "HalfExtents": [10, 0.5, 10]},
            {"Name": "Wall", "Position": [0, 1.5, 0], "HalfExtents": [3, 1.5, 0.05], "Rotation": [0, 90, 0]},
            {"Name": "Bridge", "Position": [-5, 3, 0], "HalfExtents": [1, 0.5, 8]},
            {"Name": "House", "Layer": "Fov", "Position": [5, 1, 5], "HalfExtents": [1, 1, 1]},
            {"Name": "Post", "Shape": "Capsule", "Position": [5, 1.5, -5], "Radius": 0.5, "Height": 3}
        ]})";
    std::string text[2];
    for (std::string& each : text) {
        ASSERT_EQ(
            std::system(("'" + program.string() + "' " + (folder / "Yard.json").string() + " > /dev/null").c_str()), 0);
        each = common::ReadFile(folder / "YardWays.json");
    }
    fs::remove_all(folder);
    EXPECT_EQ(text[0], text[1]);

    const common::JsonDocument document = common::JsonDocument::Parse(text[0], "YardWays");
    document.Root().Take("Class");
    NavigationMesh mesh;
    mesh.Read(document.Root());
    const struct {
        int X, Z; // tenths
        bool Open;
    } places[] = {
        {0, 0, false},   {0, 28, false}, {3, 0, false},   {8, 0, true},     {0, 38, true},
        {28, 0, true},   {-50, 0, true}, {50, 50, false}, {50, -50, false}, {58, -50, false},
        {63, -50, true}, {98, 0, false}, {90, 90, true},  {110, 0, false},
    };
    for (const auto& p : places)
        EXPECT_EQ(mesh.Contains({FixedNum(p.X) / 10, 0, FixedNum(p.Z) / 10}), p.Open) << p.X << ", " << p.Z;
}

} // namespace
