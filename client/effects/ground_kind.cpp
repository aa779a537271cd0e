#include "client/effects/ground_kind.h"

#include <string>
#include <vector>

#include "common/content.h"
#include "common/json.h"
#include "common/lasting.h"
#include "lockstep/assets/map.h"
#include "sim/model/frame.h"

namespace client {

namespace {
struct Patch {
    GroundKind Kind;
    float West, South, East, North;
};
} // namespace

static GroundKind KindOf(std::string_view paint) {
    return paint == "stone"    ? GroundKind::Stone
           : paint == "dirt"   ? GroundKind::Dirt
           : paint == "planks" ? GroundKind::Wood
                               : GroundKind::Grass;
}

static std::vector<Patch> ReadPatches(const std::string& map) {
    std::vector<Patch> patches;
    const auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    const common::JsonValue* look = looks.Root().Find(map);
    if (!look) return patches;
    for (const common::JsonValue& ground : look->At("Ground")) {
        const common::JsonValue& rect = ground.At("rect");
        auto number = [&](size_t i) { return float(rect[i].AsDouble()); };
        patches.push_back({KindOf(ground.At("paint").AsText()), number(0), number(1), number(2), number(3)});
    }
    return patches;
}

GroundKind GroundAt(const sim::Frame& frame, glm::vec3 place) {
    static auto& name = common::PerBattle<std::string>();
    static auto& patches = common::PerBattle<std::vector<Patch>>();
    if (!frame.Map()) return GroundKind::Grass;
    if (frame.Map()->SceneName != name) {
        name = frame.Map()->SceneName;
        patches = ReadPatches(name);
    }
    GroundKind kind = GroundKind::Grass;
    for (const Patch& patch : patches) // the last one lies on top
        if (place.x > patch.West && place.x < patch.East && place.z > patch.South && place.z < patch.North)
            kind = patch.Kind;
    return kind;
}

} // namespace client
