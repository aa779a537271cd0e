#include <algorithm>
#include <set>

#include "client/views/map_scene_builder.h"
#include "common/content.h"
#include "common/json.h"
#include "engine/render/patterns.h"
#include "lockstep/assets/map.h"

namespace client {
using namespace engine;
using common::JsonValue;
using glm::vec2, glm::vec3, glm::vec4;

static constexpr int MaskSide = 512;  // texels of the ground mask along each side
static constexpr int RowsAtOnce = 64; // rows of the mask per step
static constexpr float MaskUnits = 256, UnitsPerTexel = MaskUnits / MaskSide;

static vec2 TexelPlace(int x, int y) { return (vec2(float(x), float(y)) + .5f) * UnitsPerTexel - MaskUnits / 2; }

bool MapSceneBuilder::IsBasin(vec2 at) const {
    return std::any_of(m_basins.begin(), m_basins.end(), [&](const Area& basin) { return basin.Contains(at); });
}
// Height of the ground. Beyond the map's edge it descends to a beach: every map is an island.
float MapSceneBuilder::Height(vec2 at) const {
    if (IsBasin(at)) return -3;
    const vec2 beyond = glm::max(glm::abs(at) - m_edge, vec2(0));
    if (beyond.x == 0 && beyond.y == 0) return 0;
    const float turn = std::atan2(at.x, at.y), coast = 10 + 3.5f * std::sin(turn * 9) + 2.5f * std::sin(turn * 23 + 1);
    return -3 * glm::smoothstep(0.f, 12.f, glm::length(beyond) - coast);
}

static void AddSquare(MeshData& mesh, vec3 at, vec3 along, vec3 across, vec3 normal) {
    const uint32_t first = uint32_t(mesh.Vertices.size());
    const int8_t x = int8_t(normal.x * 127), y = int8_t(normal.y * 127), z = int8_t(normal.z * 127);
    for (vec3 corner : {at, at + along, at + along + across, at + across})
        mesh.Vertices.push_back({corner, {x, y, z}, 0, {255, 255, 255}, 0});
    const bool isTurned = glm::dot(glm::cross(along, across), normal) < 0;
    for (uint32_t corner : isTurned ? std::array{0, 2, 1, 0, 3, 2} : std::array{0, 1, 2, 0, 2, 3})
        mesh.Indices.push_back(first + corner);
}

// Builds the land from the grid cells between the edges of all basins, without those in a basin. Where land meets water
// stands a quay wall.
void MapSceneBuilder::BuildLand() {
    std::set<float> xs{-m_edge, m_edge}, zs{-m_edge, m_edge};
    for (const Area& basin : m_basins) {
        for (float x : {basin.Low.x, basin.High.x})
            if (std::abs(x) < m_edge) xs.insert(x);
        for (float z : {basin.Low.y, basin.High.y})
            if (std::abs(z) < m_edge) zs.insert(z);
    }
    MeshData land;
    const float deep = 1.5f;
    for (auto x = xs.begin(); std::next(x) != xs.end(); ++x)
        for (auto z = zs.begin(); std::next(z) != zs.end(); ++z) {
            const vec2 low(*x, *z), high(*std::next(x), *std::next(z)), middle = (low + high) / 2.f;
            if (IsWater(middle)) continue;
            const vec3 along(high.x - low.x, 0, 0), across(0, 0, high.y - low.y), up(0, deep, 0);
            AddSquare(land, {low.x, 0, low.y}, along, across, {0, 1, 0});
            if (IsWater({low.x - .01f, middle.y})) AddSquare(land, {low.x, -deep, low.y}, across, up, {-1, 0, 0});
            if (IsWater({high.x + .01f, middle.y})) AddSquare(land, {high.x, -deep, low.y}, across, up, {1, 0, 0});
            if (IsWater({middle.x, low.y - .01f})) AddSquare(land, {low.x, -deep, low.y}, along, up, {0, 0, -1});
            if (IsWater({middle.x, high.y + .01f})) AddSquare(land, {low.x, -deep, high.y}, along, up, {0, 0, 1});
        }
    static const Material ground("Ground"), water("Water");
    m_scene.Static.Add(m_scene.m_meshes.emplace_back(land), ground, InstanceData()).Shadows = false;
    MeshData sea;
    AddSquare(sea, {-900, WaterHeight, -900}, {1800, 0, 0}, {0, 0, 1800}, {0, 1, 0});
    m_scene.Static.Add(m_scene.m_meshes.emplace_back(sea), water, InstanceData()).Shadows = false;
}

// Builds the beach with trees around the map.
void MapSceneBuilder::BuildShore() {
    const int cells = int(m_edge / 2.5f) + 11;
    const float step = m_edge / std::floor(m_edge / 2.5f);
    MeshData shore;
    for (int i = -cells; i < cells; ++i)
        for (int k = -cells; k < cells; ++k) {
            const vec2 low = vec2(float(i), float(k)) * step, middle = low + step / 2;
            if (std::max(std::abs(middle.x), std::abs(middle.y)) < m_edge) continue;
            const uint32_t first = uint32_t(shore.Vertices.size());
            for (vec2 corner : {vec2(0, 0), vec2(1, 0), vec2(1, 1), vec2(0, 1)}) {
                const vec2 at = low + corner * step;
                const vec3 normal = glm::normalize(vec3(Height(at - vec2(1, 0)) - Height(at + vec2(1, 0)), 2,
                                                        Height(at - vec2(0, 1)) - Height(at + vec2(0, 1))));
                shore.Vertices.push_back({{at.x, Height(at), at.y},
                                          {int8_t(normal.x * 127), int8_t(normal.y * 127), int8_t(normal.z * 127)},
                                          0,
                                          {255, 255, 255},
                                          0});
            }
            for (uint32_t corner : {0, 2, 1, 0, 3, 2}) shore.Indices.push_back(first + corner);
            if (Height(middle) < -.05f || Noise(i, k, 12) < .76f) continue;
            const vec2 tree = middle + 2.2f * vec2(Noise(i, k, 15), Noise(i, k, 16)) - 1.1f;
            Scatter("Tree", {{"seed", float((i & 1) + 1)}, {"far", 1}}, StaticMaterial(),
                    MakeTransform({tree.x, 0, tree.y}, Noise(i, k, 13) * 6, 1.1f + .6f * Noise(i, k, 14)), .35f);
        }
    static const Material ground("Ground");
    m_scene.Static.Add(m_scene.m_meshes.emplace_back(shore), ground, InstanceData()).Shadows = false;
}

// Box blur along both axes, or along one: steps are the distances between neighbouring texels, in texels.
template <class T>
static void Blur(std::vector<T>& image, int radius, std::initializer_list<int> steps = {1, MaskSide}) {
    std::vector<T> line(MaskSide);
    const float part = 1 / float(2 * radius + 1);
    for (int step : steps)
        for (int row = 0; row < MaskSide; ++row) {
            T* first = &image[size_t(row * (step == 1 ? MaskSide : 1))];
            auto at = [&](int i) -> const T& { return line[size_t(std::clamp(i, 0, MaskSide - 1))]; };
            for (int i = 0; i < MaskSide; ++i) line[size_t(i)] = first[i * step];
            T sum = T(0);
            for (int i = -radius; i <= radius; ++i) sum += at(i);
            for (int i = 0; i < MaskSide; ++i) {
                first[i * step] = sum * part;
                sum += at(i + radius + 1) - at(i - radius);
            }
        }
}

// Builds the texture of the ground's surfaces. Red: stone, green: dirt, blue: planks; alpha: shade beside walls, and on
// water the closeness of land.
common::Routine MapSceneBuilder::BuildMask() {
    const size_t count = size_t(MaskSide) * MaskSide;
    m_mask.assign(count, vec4(0));
    m_shade.assign(count, 0);
    auto fill = [&](const Area& area, const auto& paint) {
        const vec2 low = (area.Low + MaskUnits / 2) / UnitsPerTexel, high = (area.High + MaskUnits / 2) / UnitsPerTexel;
        for (int y = std::max(0, int(low.y)); y < std::min(MaskSide, int(high.y + .99f)); ++y)
            for (int x = std::max(0, int(low.x)); x < std::min(MaskSide, int(high.x + .99f)); ++x)
                paint(size_t(y * MaskSide + x));
    };
    for (const JsonValue& ground : m_look->At("Ground")) {
        const JsonValue& rect = ground.At("rect");
        auto number = [&](size_t i) { return float(rect[i].AsDouble()); };
        const std::string_view paint = ground.At("paint").AsText();
        const vec4 color(paint == "stone", paint == "dirt", paint == "planks", 0);
        fill({{number(0), number(1)}, {number(2), number(3)}}, [&](size_t texel) { m_mask[texel] = color; });
    }
    co_await common::Frames();
    Blur(m_mask, 2);
    co_await common::Frames();
    for (const Area& solid : m_solids) fill(solid, [&](size_t texel) { m_shade[texel] = 1; });
    std::vector<float> land(count, 1);
    for (int y = 0; y < MaskSide; ++y) {
        if (y % RowsAtOnce == 0) co_await common::Frames();
        for (int x = 0; x < MaskSide; ++x)
            if (IsWater(TexelPlace(x, y))) {
                land[size_t(y * MaskSide + x)] = 0;
                m_shade[size_t(y * MaskSide + x)] = -1;
            }
    }
    co_await common::Frames();
    std::vector<float> walls = m_shade;
    for (float& value : walls) value = std::max(value, 0.f);
    for (int radius : {1, 1}) Blur(walls, radius);
    co_await common::Frames();
    // Blurred along each axis separately. The maximum of both makes water in corners no shallower than at the sides.
    std::vector<float> beside = land;
    for (int radius : {4, 3}) {
        Blur(land, radius, {1});
        Blur(beside, radius, {MaskSide});
        co_await common::Frames();
    }
    for (size_t i = 0; i < count; ++i) land[i] = std::max(land[i], beside[i]);
    for (const auto& [name, house] : m_houses) {
        const vec4 floor = house.Number % 4 == 2 ? vec4(1, 0, 0, 0) : vec4(0, 0, 1, 0);
        fill(house.Place, [&](size_t texel) { m_mask[texel] = floor; });
    }
    co_await common::Frames();
    std::vector<uint8_t> bytes(count * 4);
    for (size_t i = 0; i < count; ++i) {
        m_mask[i].a = m_shade[i] < 0 ? land[i] * 1.5f : walls[i];
        for (int k = 0; k < 4; ++k) bytes[i * 4 + size_t(k)] = uint8_t(glm::clamp(m_mask[i][k], 0.f, 1.f) * 255);
    }
    m_scene.Textures.emplace_back(Property("_GroundMask"), MakeTexture({MaskSide, MaskSide}, bytes.data()));
    m_scene.Air.emplace_back(Property("_GroundArea"), vec4(-MaskUnits / 2, -MaskUnits / 2, MaskUnits, WaterHeight));
    for (const Area& basin : m_basins) m_scene.Water.emplace_back(basin.Low, basin.High);
}

static const Material& GrassLook() {
    static const Material look("Grass");
    return look;
}

// Scatters flowers and bushes on grass, pebbles and weeds elsewhere.
void MapSceneBuilder::ScatterPlantsAndPebbles() {
    for (int i = 0; i < MaskSide * MaskSide; i += 3) {
        const vec4& ground = m_mask[size_t(i)];
        const bool isGrass = ground.r + ground.g < .25f;
        const float chance = Noise(i, 0, 21);
        if (m_shade[size_t(i)] != 0 || ground.b > 0 || chance > (isGrass ? .075f : .012f)) continue;
        const vec2 at = TexelPlace(i % MaskSide, i / MaskSide);
        auto isInside = [&](const auto& house) { return house.second.Place.Contains(at); };
        if (Height(at) < -.05f || std::any_of(m_houses.begin(), m_houses.end(), isInside)) continue;
        const bool isBush = isGrass && chance < .006f; // half as high as a character
        const char* const thing = !isGrass         ? chance < .006f ? "Pebble" : "Weeds"
                                  : isBush         ? "Bush"
                                  : chance < .035f ? "Flower"
                                                   : "Flower2";
        Scatter(thing, {}, isBush ? StaticMaterial() : GrassLook(),
                MakeTransform({at.x, 0, at.y}, chance * 900, .8f + .5f * Noise(i, 0, 22)), isGrass ? .5f : 0);
    }
}

// Places flat decoration without colliders, so that large open areas aren't empty.
void MapSceneBuilder::AddGroundDecorations() {
    std::map<Cell, MeshData> squares;
    const float step = 5, room = 1.7f;
    const int cells = int(m_edge / step);
    for (int x = -cells; x < cells; ++x)
        for (int z = -cells; z < cells; ++z) {
            if (Noise(x, z, 41) < .25f) continue;
            const vec2 at = (vec2(float(x), float(z)) + .2f + .6f * vec2(Noise(x, z, 42), Noise(x, z, 43))) * step;
            auto texel = [&](vec2 place) {
                const glm::ivec2 t((place + MaskUnits / 2) / UnitsPerTexel);
                return size_t(t.y * MaskSide + t.x);
            };
            auto isOpen = [&](vec2 place) { return m_shade[texel(place)] == 0 && Height(place) > -.05f; };
            const vec4& ground = m_mask[texel(at)];
            auto isSame = [&](vec2 place) { return glm::distance(m_mask[texel(place)], ground) < .1f; };
            bool fits = ground.b == 0;
            for (vec2 side : {vec2(0), vec2(room, 0), vec2(-room, 0), vec2(0, room), vec2(0, -room)})
                fits = fits && isOpen(at + side) && isSame(at + side);
            for (const Area& door : m_doors) fits = fits && !door.Contains(at);
            if (!fits) continue;
            const JsonValue& things = m_looks.At("Lies").At(ground.r > .5f   ? "stone"
                                                            : ground.g > .5f ? "dirt"
                                                                             : "grass");
            const std::string_view thing =
                things[size_t(600 + 2 * x + 3 * z + int(Noise(x, z, 44) * 2)) % things.Count()].AsText();
            squares[{int(at.x + MaskUnits) / 20, int(at.y + MaskUnits) / 20}].Add(
                m_models.BuildOrBox(thing, {}, m_scene.Colors),
                MakeTransform({at.x, 0, at.y}, Noise(x, z, 45) * 6, .8f + .4f * Noise(x, z, 46)));
        }
    for (auto& [cell, square] : squares) // too flat for shadows and outlines
        m_scene.Static.Add(m_scene.m_meshes.emplace_back(square), GrassLook(), InstanceData()).Shadows = false;
}

static bool IsInside(const std::vector<vec2>& corners, vec2 at) {
    bool isInside = false;
    for (size_t i = 0, k = corners.size() - 1; i < corners.size(); k = i++) {
        const vec2 a = corners[i], b = corners[k];
        if ((a.y > at.y) != (b.y > at.y) && at.x < (b.x - a.x) * (at.y - a.y) / (b.y - a.y) + a.x) isInside = !isInside;
    }
    return isInside;
}

// Plants the tall grass in which characters can hide.
void MapSceneBuilder::PlantGrass() {
    const std::string file = common::ContentFile("DB/Combat/Variable/" + m_map.SceneName + "/InteractionConfig");
    const common::JsonDocument places = common::JsonDocument::Load(file);
    const float step = .42f;
    int number = 0;
    auto plant = [&](const JsonValue& area, vec2 low, vec2 high, const auto& holds) {
        const JsonValue* isTemp = area.Find("IsTemp");
        const char* tuft = isTemp && isTemp->AsBool() ? "Straw" : "Tuft";
        m_scene.m_grass.push_back({int(area.At("Id").AsInt()), isTemp && isTemp->AsBool(), {}});
        for (float x = low.x; x < high.x; x += step)
            for (float z = low.y; z < high.y; z += step, ++number) {
                if (!holds(vec2(x, z))) continue;
                const vec2 at = vec2(x, z) + .35f * vec2(Noise(number, 4, 1), Noise(number, 5, 1));
                const Scattered where =
                    Scatter(tuft, {}, GrassLook(),
                            MakeTransform({at.x, 0, at.y}, Noise(number, 1, 1) * 6, 1.05f + .5f * Noise(number, 2, 1)),
                            1, .84f + .16f * Noise(number, 3, 1));
                m_tufts.push_back({m_scene.m_grass.size() - 1, where, m_scattered[where].size() - 1});
            }
    };
    if (const JsonValue* circles = places.Root().Find("CircularGrasslands"))
        for (const JsonValue& circle : *circles) {
            const float radius = float(circle.At("Radius").AsDouble());
            const JsonValue& place = circle.At("Position");
            const vec2 middle(place[0].AsDouble(), place[2].AsDouble());
            plant(circle, middle - radius, middle + radius,
                  [&](vec2 at) { return glm::distance(at, middle) < radius; });
        }
    if (const JsonValue* polygons = places.Root().Find("PolygonGrasslands"))
        for (const JsonValue& polygon : *polygons) {
            std::vector<vec2> corners;
            Area area;
            for (const JsonValue& corner : polygon.At("WorldPoints")) {
                corners.push_back({corner[0].AsDouble(), corner[1].AsDouble()});
                area.Add({corners.back(), corners.back()});
            }
            plant(polygon, area.Low, area.High, [&](vec2 at) { return IsInside(corners, at); });
        }
}

} // namespace client
