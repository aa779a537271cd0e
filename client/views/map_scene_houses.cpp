#include <algorithm>

#include "client/views/building_view.h"
#include "client/views/map_scene_builder.h"
#include "common/json.h"
#include "engine/reflect/register.h"
#include "engine/render/patterns.h"
#include "engine/render/renderer.h"

namespace client {
using namespace engine;
using common::JsonValue;
using glm::vec2, glm::vec3;

static constexpr float RoofHeight = 3;

MapSceneBuilder::House& MapSceneBuilder::HouseOf(const std::string& collider) {
    const std::string name = collider.substr(0, collider.find(", "));
    House& house = m_houses[name];
    if (house.Name.empty()) {
        house.Name = name;
        house.Number = int(m_houses.size());
    }
    return house;
}

Palette MapSceneBuilder::HouseColors(const House& house) const {
    Palette colors = m_scene.Colors;
    auto choose = [&](const char* name, int which) {
        if (auto other = colors.find(name + std::to_string(which + 1)); which && other != colors.end())
            colors[name] = other->second;
    };
    choose("plaster", house.Number % 4);
    choose("roof", house.Number % 3);
    choose("shutter", house.Number % 5 % 3);
    return colors;
}

void MapSceneBuilder::BuildHouse(House& house) {
    const JsonValue& kinds = m_looks.At("Walls");
    const Palette colors = HouseColors(house);
    const JsonValue& kind = kinds[size_t(house.Number) % kinds.Count()];
    for (const Wall& wall : house.Walls) {
        vec2 size = wall.Place.Size(), at = wall.Place.Middle();
        const bool isTurned = size.y > size.x;
        if (isTurned) std::swap(size.x, size.y);
        const bool isOuter = wall.Side == "north" || wall.Side == "south" || wall.Side == "west" || wall.Side == "east";
        const Vars vars{{"w", size.x}, {"h", RoofHeight}, {"d", size.y}, {"seed", at.x + at.y}};
        Dress(isOuter ? kind.At("model").AsText() : "Inner wall", vars, colors, {at.x, 0, at.y},
              isTurned ? QuarterTurn : 0);
    }
    for (const Area& solid : m_solids)
        if (house.Place.Contains(solid.Middle())) house.Inside.push_back(solid);
    BuildDoors(house);
    LayRugs(house);
    AddWallDecorations(house, kind);
    BuildRoof(house);
}

void MapSceneBuilder::BuildRoof(const House& house) {
    vec2 size = house.Place.Size(), at = house.Place.Middle();
    const bool isTurned = size.y > size.x;
    if (isTurned) std::swap(size.x, size.y);
    const Palette colors = HouseColors(house);
    const Mesh& mesh = m_scene.m_meshes.emplace_back(
        m_models.BuildOrBox("Roof", {{"w", size.x}, {"d", size.y}}, colors),
        m_models.BuildOrBox("Roof", {{"w", size.x}, {"d", size.y}, {"low", 1}}, colors), 60);
    const float yaw = isTurned ? QuarterTurn : 0;
    m_scene.Roofs.Add(mesh, StaticMaterial(), InstanceData::At(MakeTransform({at.x, RoofHeight, at.y}, yaw)));
    m_scene.m_houses.push_back({{at.x, 0, at.y}, house.Place.Size(), yaw, &mesh});
}

void MapSceneBuilder::RaiseSails(const engine::Vars& vars, const Palette& colors, vec3 ship, float yaw) {
    const Mesh& mesh = m_scene.m_meshes.emplace_back(m_models.BuildOrBox("Rigging", vars, colors),
                                                     m_models.BuildOrBox("Rigging", vars, colors), 60);
    const vec3 mast = ship + vec3(std::cos(yaw), 0, -std::sin(yaw)) * (.08f * float(vars.at("w")));
    m_scene.Roofs.Add(mesh, StaticMaterial(), InstanceData::At(MakeTransform(mast, yaw)));
    m_scene.m_houses.push_back({mast, {}, yaw, &mesh, true});
}

// Puts a doorway into each gap between the walls of a side. Its mat and two lamps are visible from afar.
void MapSceneBuilder::BuildDoors(const House& house) {
    const vec2 middle = house.Place.Middle();
    for (const char* side : {"north", "south", "west", "east"}) {
        const int axis = side[0] == 'n' || side[0] == 's' ? 0 : 1; // along which the side's walls run: 0 is X, 1 is Z
        std::vector<Area> walls;
        for (const Wall& wall : house.Walls)
            if (wall.Side == side) walls.push_back(wall.Place);
        std::sort(walls.begin(), walls.end(), [&](const Area& a, const Area& b) { return a.Low[axis] < b.Low[axis]; });
        for (size_t i = 0; i + 1 < walls.size(); ++i) {
            const float from = walls[i].High[axis], to = walls[i + 1].Low[axis], across = walls[i].Middle()[1 - axis];
            if (to - from < 1 || to - from > 8) continue;
            vec2 at;
            at[axis] = (from + to) / 2;
            at[1 - axis] = across;
            const bool isPositive = across > middle[1 - axis];
            const float yaw =
                axis == 0 ? (isPositive ? 0 : 2 * QuarterTurn) : (isPositive ? QuarterTurn : -QuarterTurn);
            Dress("Doorway", {{"w", to - from}, {"h", RoofHeight}}, HouseColors(house), {at.x, 0, at.y}, yaw);
            m_doors.push_back({at - 1.2f, at + 1.2f});
        }
    }
}

bool MapSceneBuilder::IsFree(const House& house, const Area& area) const {
    auto meets = [&](const Area& other) {
        return area.Low.x < other.High.x && area.High.x > other.Low.x && area.Low.y < other.High.y &&
               area.High.y > other.Low.y;
    };
    return std::none_of(house.Inside.begin(), house.Inside.end(), meets) &&
           std::none_of(m_doors.begin(), m_doors.end(), meets);
}

// Decorates the floor with rugs. Rooms get only decoration that needs no colliders.
void MapSceneBuilder::LayRugs(const House& house) {
    const Palette colors = HouseColors(house);
    int number = 0;
    auto random = [&] { return Noise(house.Number, ++number, 31); };
    const vec2 low = house.Place.Low + .5f, size = house.Place.Size() - 1.f;
    const size_t maxRugs = size_t(size.x * size.y / 45) + 1;
    std::vector<Area> laid;
    for (int tries = 0; tries < 14 && laid.size() < maxRugs; ++tries) {
        const vec2 half = random() < .5f ? vec2(1.7f, 1.1f) : vec2(1.1f, 1.7f);
        const vec2 at = low + half + vec2(random(), random()) * glm::max(size - half * 2.f, vec2(0));
        const Area rug{at - half, at + half};
        auto isNear = [&](const Area& other) { return glm::distance(other.Middle(), at) < 5; };
        if (!IsFree(house, rug) || std::any_of(laid.begin(), laid.end(), isNear)) continue;
        laid.push_back(rug);
        const char* const rugs[] = {"Rug", "Round rug", "Hatch"};
        Dress(rugs[int(random() * 2.6f)], {{"w", 3.4f}, {"d", 2.2f}}, colors, {at.x, 0, at.y},
              half.x > half.y ? 0 : QuarterTurn);
    }
}

// Hangs shelves and lamps on walls, midway between two windows.
void MapSceneBuilder::AddWallDecorations(const House& house, const JsonValue& kind) {
    const Palette colors = HouseColors(house);
    const JsonValue& things = kind.At("inside");
    const float step = float(kind.At("window").AsDouble());
    int number = 0;
    for (const Wall& wall : house.Walls) {
        const vec2 extent = wall.Place.Size(), middle = wall.Place.Middle();
        const int axis = extent.x > extent.y ? 0 : 1, across = 1 - axis;
        const bool isInwards = house.Place.Middle()[across] > middle[across]; // the room is on the positive side
        const int windows = int(extent[axis] / (step + .1f));
        for (int i = 0; i + 1 < windows; ++i) {
            const float chance = Noise(house.Number, ++number, 32);
            if (chance > .7f) continue;
            vec2 at = middle;
            at[axis] += (float(i) - float(windows - 2) / 2) * step;
            at[across] += (isInwards ? .5f : -.5f) * extent[across];
            const float yaw = axis == 0 ? (isInwards ? 0 : 2 * QuarterTurn) : (isInwards ? QuarterTurn : -QuarterTurn);
            const std::string_view thing = things[size_t(chance * 97) % things.Count()].AsText();
            Dress(thing, {}, colors, {at.x, 0, at.y}, yaw);
        }
    }
}

// Renders a mesh that the MapScene owns.
struct RoofRenderer : Renderer {
    const Mesh* Shape = nullptr;
    void Collect(DrawList& list) override {
        if (Shape) list.Add(*Shape, SharedMaterial(), InstanceData::At(Owner().World()), &GetPropertyBlock());
    }
    Bounds WorldBounds() const override {
        return Shape ? Bounds{Owner().ToWorld(Shape->Center), Shape->Radius} : Renderer::WorldBounds();
    }
};
COMPONENT(RoofRenderer, Renderer)

void MapScene::MakeHouses(Object& parent) const {
    for (const House& house : m_houses) {
        Object& made = NewObject("House", &parent);
        made.SetActive(false);
        made.Position = house.Place;
        Object& roof = NewObject("Roof", &made);
        roof.Position.y = house.IsShip ? 0 : RoofHeight;
        roof.SetAngles({0, glm::degrees(house.Yaw), 0});
        roof.Add<RoofRenderer>().Shape = house.Roof;
        auto& view = made.Add<BuildingView>();
        view.buildingTops = {&roof};
        view.useGradual = true;
        view.animationTime = 0.2f;
        if (house.IsShip) { // the camera is south of the character: sails hide characters that are north of them
            view.inPoints = {{-11, -4}, {11, -4}, {11, 12}, {-11, 12}};
            view.outPoints = {{-12, -5}, {12, -5}, {12, 13}, {-12, 13}};
        } else { // the roof also hides characters under the eaves and north of the house; with a margin for the fade
            view.inData.Center = {0, 0, 1.4f};
            view.inData.Extents = {house.Size.x + 2.6f, 0, house.Size.y + 4.2f};
            view.outData.Center = view.inData.Center;
            view.outData.Extents = view.inData.Extents + glm::vec3(0.8f, 0, 0.8f);
        }
        made.SetActive(true);
    }
}

} // namespace client
