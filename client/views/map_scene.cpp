#include "client/views/map_scene.h"

#include <cstring>
#include <glm/gtc/matrix_transform.hpp>
#include <set>

#include "client/bridge/numbers.h"
#include "common/content.h"
#include "common/json.h"
#include "engine/render/patterns.h"
#include "lockstep/assets/map.h"

namespace client {
using namespace engine;
using common::JsonValue;
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

static const Material Solid{"lit", TagLit | TagShadow | TagOutline, 2000}, Ground{"ground", TagLit, 2100},
    Water{"water", TagLit, 2200}, Grass{"lit", TagLit | TagShadow, 2050};

struct MapScene::House { vec2 Low{1e9f}, High{-1e9f}; int Number = 0; };

MapScene::MapScene(Device& device, const ModelLibrary& models, const lockstep::SimMap& map, const JsonValue& looks) {
    const JsonValue& look = looks.At(map.SceneName);
    Colors = ReadPalette(look.At("Palette"));
    std::map<std::string, House> houses;
    std::map<std::pair<int, int>, std::array<MeshData, 2>> squares;
    std::vector<vec4> basins, solids;
    for (const auto& c : map.StaticColliders) {
        vec3 at = ToScene(c.Position), half = ToScene(c.HalfExtents);
        if (c.Shape == lockstep::ColliderShape::Capsule) half = vec3(ToFloat(c.Radius), ToFloat(c.Height) / 2, ToFloat(c.Radius));
        if (c.Name.starts_with("Basin")) {
            basins.push_back({at.x - half.x, at.z - half.z, at.x + half.x, at.z + half.z});
            continue;
        }
        std::string model;
        for (const JsonValue& d : looks.At("Dress"))
            if (c.Name.find(d[0].AsText()) != std::string::npos) { model = d[1].AsText(); break; }
        if (c.Name.starts_with("Edge, south") ) continue;
        size_t comma = c.Name.find(", ");
        int number = 0;
        if (model == "House wall" && comma != std::string::npos) {
            House& h = houses[c.Name.substr(0, comma)];
            if (h.High.x < h.Low.x) h.Number = int(houses.size());
            h.Low = glm::min(h.Low, vec2(at.x - half.x, at.z - half.z)), h.High = glm::max(h.High, vec2(at.x + half.x, at.z + half.z));
            number = h.Number;
        }
        float yaw = glm::radians(ToFloat(c.Rotation.Y)), top = at.y + half.y;
        if (half.z > half.x) std::swap(half.x, half.z), yaw += 1.5707963f;
        if (model == "Apple tree" || model == "Tree") {
            int kind = int(Noise(int(at.x), int(at.z), 1) * 3);
            auto& mesh = m_trees[model + char('0' + kind)];
            if (!mesh.Count) mesh = device.Upload(models.Build(model, {{"seed", float(kind + 1)}}, Colors), models.Build(model, {{"seed", float(kind + 1)}, {"low", 1}}, Colors), 40);
            Instance i = Instance::At(Place({at.x, 0, at.z}, Noise(int(at.x), int(at.z), 2) * 6, .95f + .3f * Noise(int(at.x), int(at.z), 3)));
            i.Fx.z = .35f;
            Still.push_back({&mesh, &Solid, i});
            solids.push_back({at.x - .9f, at.z - .9f, at.x + .9f, at.z + .9f});
            continue;
        }
        solids.push_back({at.x - (std::abs(std::sin(yaw)) > .7f ? half.z : half.x), at.z - (std::abs(std::sin(yaw)) > .7f ? half.x : half.z),
                          at.x + (std::abs(std::sin(yaw)) > .7f ? half.z : half.x), at.z + (std::abs(std::sin(yaw)) > .7f ? half.x : half.z)});
        Palette p = Colors;
        if (number % 4) p["plaster"] = p["plaster" + std::to_string(number % 4 + 1)];
        int mix = int(Noise(int(at.x * 3), int(at.z * 3), 5) * 3);
        if (mix) p["cargo"] = p["cargo" + std::to_string(mix + 1)];
        if (mix == 1) p["cloth"] = p["roof2"];
        if (mix == 2) p["hull"] = p["cloth"];
        float ground = model == "Boat" ? -.9f : 0;
        for (int low = 0; low < 2; ++low)
            squares[{int(std::floor(at.x / 25)), int(std::floor(at.z / 25))}][size_t(low)].Add(models.Build(model, {{"w", half.x * 2}, {"h", top}, {"d", half.z * 2}, {"seed", at.x + at.z}, {"low", float(low)}}, p), Place({at.x, ground, at.z}, yaw));
    }
    for (auto& [square, data] : squares) m_meshes.push_back(device.Upload(data[0], data[1], 60)), Still.push_back({&m_meshes.back(), &Solid, Instance::At(mat4(1))});
    for (auto& [name, h] : houses) {
        vec2 size = h.High - h.Low, mid = (h.High + h.Low) / 2.f;
        bool turned = size.y > size.x;
        if (turned) std::swap(size.x, size.y);
        Palette p = Colors;
        if (h.Number % 3) p["roof"] = p["roof" + std::to_string(h.Number % 3 + 1)];
        m_meshes.push_back(device.Upload(models.Build("Roof", {{"w", size.x}, {"d", size.y}}, p), models.Build("Roof", {{"w", size.x}, {"d", size.y}, {"low", 1}}, p), 60));
        m_houses.push_back(h);
        Roofs.push_back({&m_meshes.back(), &Solid, Instance::At(Place({mid.x, 3, mid.y}, turned ? 1.5707963f : 0))});
    }
    for (const JsonValue& a : look.At("Air")) {
        vec4 v(0);
        if (a.IsText()) v = vec4(HexColor(a.AsText()), 1);
        else for (int i = 0; i < 4; ++i) v[i] = float(a[size_t(i)].AsDouble());
        if (a.Name() == "_Sun") v = vec4(glm::normalize(vec3(v)), 0);
        Air.emplace_back(std::string(a.Name()), v);
    }
    for (const JsonValue& s : look.At("Sea")) basins.push_back({float(s[0].AsDouble()), float(s[1].AsDouble()), float(s[2].AsDouble()), float(s[3].AsDouble())});
    m_edge = ToFloat(map.Max.X);
    MakeGround(device, models, look, basins, solids);
    MakeGrass(device, models, map.SceneName);
}

MapScene::~MapScene() = default;

void MapScene::MakeGround(Device& device, const ModelLibrary& models, const JsonValue& look, const std::vector<vec4>& basins, const std::vector<vec4>& solids) {
    // Land is what no basin covers: cells between all their edges, with a quay wall wherever land meets water.
    const float edge = m_edge;
    std::set<float> xs{-edge, edge}, zs{-edge, edge};
    for (vec4 b : basins) for (float x : {b.x, b.z}) if (std::abs(x) < edge) xs.insert(x);
    for (vec4 b : basins) for (float z : {b.y, b.w}) if (std::abs(z) < edge) zs.insert(z);
    auto basin = [&](float x, float z) {
        return std::any_of(basins.begin(), basins.end(), [&](vec4 b) { return x > b.x && x < b.z && z > b.y && z < b.w; });
    };
    // Beyond the map's edge the land runs out in a beach: every map is an island.
    auto height = [&](float x, float z) {
        if (basin(x, z)) return -3.f;
        float out = glm::length(vec2(std::max(0.f, std::abs(x) - edge), std::max(0.f, std::abs(z) - edge))), a = std::atan2(x, z);
        return -3 * glm::smoothstep(0.f, 12.f, out - 10 - 3.5f * std::sin(a * 9) - 2.5f * std::sin(a * 23 + 1));
    };
    auto water = [&](float x, float z) { return height(x, z) < -.7f; };
    MeshData land;
    auto quad = [&](vec3 a, vec3 u, vec3 v, vec3 n) {
        uint32_t b = uint32_t(land.Vertices.size());
        for (vec3 p : {a, a + u, a + u + v, a + v}) land.Vertices.push_back({p, {int8_t(n.x * 127), int8_t(n.y * 127), int8_t(n.z * 127)}, 0, {255, 255, 255}, 0});
        bool turn = glm::dot(glm::cross(u, v), n) < 0;
        for (uint32_t i : turn ? std::array{0, 2, 1, 0, 3, 2} : std::array{0, 1, 2, 0, 2, 3}) land.Indices.push_back(b + i);
    };
    for (auto x = xs.begin(); std::next(x) != xs.end(); ++x)
        for (auto z = zs.begin(); std::next(z) != zs.end(); ++z) {
            float x1 = *std::next(x), z1 = *std::next(z), mx = (*x + x1) / 2, mz = (*z + z1) / 2, dx = x1 - *x, dz = z1 - *z;
            if (water(mx, mz)) continue;
            quad({*x, 0, *z}, {dx, 0, 0}, {0, 0, dz}, {0, 1, 0});
            if (water(*x - .01f, mz)) quad({*x, -1.5f, *z}, {0, 0, dz}, {0, 1.5f, 0}, {-1, 0, 0});
            if (water(x1 + .01f, mz)) quad({x1, -1.5f, *z}, {0, 0, dz}, {0, 1.5f, 0}, {1, 0, 0});
            if (water(mx, *z - .01f)) quad({*x, -1.5f, *z}, {dx, 0, 0}, {0, 1.5f, 0}, {0, 0, -1});
            if (water(mx, z1 + .01f)) quad({*x, -1.5f, z1}, {dx, 0, 0}, {0, 1.5f, 0}, {0, 0, 1});
        }
    const int ring = int(edge / 2.5f) + 11;
    const float step = edge / std::floor(edge / 2.5f);
    for (int i = -ring; i < ring; ++i)
        for (int k = -ring; k < ring; ++k) {
            float x = float(i) * step, z = float(k) * step;
            if (std::max(std::abs(x + step / 2), std::abs(z + step / 2)) < edge) continue;
            uint32_t b = uint32_t(land.Vertices.size());
            for (vec2 o : {vec2(0, 0), vec2(1, 0), vec2(1, 1), vec2(0, 1)}) {
                vec2 p = vec2(x, z) + o * step;
                vec3 n = glm::normalize(vec3(height(p.x - 1, p.y) - height(p.x + 1, p.y), 2, height(p.x, p.y - 1) - height(p.x, p.y + 1)));
                land.Vertices.push_back({{p.x, height(p.x, p.y), p.y}, {int8_t(n.x * 127), int8_t(n.y * 127), int8_t(n.z * 127)}, 0, {255, 255, 255}, 0});
            }
            for (uint32_t q : {0, 2, 1, 0, 3, 2}) land.Indices.push_back(b + q);
            float mx = x + step / 2, mz = z + step / 2;
            if (height(mx, mz) > -.05f && Noise(i, k, 12) > .72f) {
                Mesh& tree = m_trees["Tree" + std::to_string(i & 1)];
                if (!tree.Count) tree = device.Upload(models.Build("Tree", {{"seed", float((i & 1) + 1)}}, Colors), models.Build("Tree", {{"seed", float((i & 1) + 1)}, {"low", 1}}, Colors), 40);
                Instance t = Instance::At(Place({mx + 2.2f * Noise(i, k, 15) - 1.1f, 0, mz + 2.2f * Noise(i, k, 16) - 1.1f}, Noise(i, k, 13) * 6, 1.1f + .6f * Noise(i, k, 14)));
                t.Fx.z = .35f;
                Still.push_back({&tree, &Solid, t});
            }
        }
    m_meshes.push_back(device.Upload(land));
    Still.push_back({&m_meshes.back(), &Ground, Instance::At(mat4(1))});
    land = {};
    quad({-900, -.7f, -900}, {1800, 0, 0}, {0, 0, 1800}, {0, 1, 0});
    m_meshes.push_back(device.Upload(land));
    Still.push_back({&m_meshes.back(), &Water, Instance::At(mat4(1))});
    // The mask: half a unit a texel; r stone, g dirt, b planks, a shade beside walls, on water the nearness of land.
    const int n = 512;
    std::vector<vec4> mask(size_t(n * n), vec4(0));
    auto fill = [&](vec4 r, auto f) {
        for (int y = std::max(0, int((r.y + 128) * 2)); y < std::min(n, int((r.w + 128) * 2 + .99f)); ++y)
            for (int x = std::max(0, int((r.x + 128) * 2)); x < std::min(n, int((r.z + 128) * 2 + .99f)); ++x) f(mask[size_t(y * n + x)]);
    };
    for (const JsonValue& g : look.At("Ground")) {
        const JsonValue& r = g.At("rect");
        vec3 c(g.At("paint").AsText() == "stone", g.At("paint").AsText() == "dirt", 0);
        fill({r[0].AsDouble(), r[1].AsDouble(), r[2].AsDouble(), r[3].AsDouble()}, [&](vec4& m) { m = vec4(c, 0); });
    }
    std::vector<float> shade(size_t(n * n), 0);
    for (vec4 s : solids) fill(s, [&](vec4& m) { shade[size_t(&m - mask.data())] = 1; });
    for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x)
            if (water(float(x) / 2 - 127.75f, float(y) / 2 - 127.75f)) shade[size_t(y * n + x)] = -1;
    auto blur = [&](auto& image, int r) {
        for (int axis = 0; axis < 2; ++axis) {
            auto from = image;
            int step = axis ? n : 1;
            for (int y = 0; y < n; ++y)
                for (int x = 0; x < n; ++x) {
                    auto sum = from[0] * 0.f;
                    int along = axis ? y : x;
                    for (int k = -r; k <= r; ++k) sum += from[size_t(y * n + x + (std::clamp(along + k, 0, n - 1) - along) * step)];
                    image[size_t(y * n + x)] = sum / float(2 * r + 1);
                }
        }
    };
    blur(mask, 2);
    std::vector<float> walls = shade, shore = shade;
    for (float& v : walls) v = std::max(v, 0.f);
    for (float& v : shore) v = v < 0 ? 0.f : 1.f;
    blur(walls, 1), blur(walls, 1), blur(shore, 4), blur(shore, 3);
    for (const House& h : m_houses) fill({h.Low, h.High}, [&](vec4& m) { m = {0, 0, 1, 0}; });
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < mask.size(); ++i) {
        mask[i].a = shade[i] < 0 ? shore[i] * 1.5f : walls[i];
        for (int k = 0; k < 4; ++k) bytes.push_back(uint8_t(glm::clamp(mask[i][k], 0.f, 1.f) * 255));
    }
    device.Texture("_GroundMask", n, n, bytes.data(), false);
    // Small things: flowers on the grass, pebbles on the ways.
    const char* const small[] = {"Flower", "Flower2", "Pebble", "Bush"};
    for (const char* name : small) m_trees[name] = device.Upload(models.Build(name, {}, Colors));
    for (int i = 0; i < n * n; i += 3) {
        const vec4& m = mask[size_t(i)];
        float r = Noise(i, 0, 21), x = float(i % n) / 2 - 127.8f, z = float(i / n) / 2 - 127.8f;
        if (shade[size_t(i)] != 0 || m.b > 0 || height(x, z) < -.05f) continue;
        bool grass = m.r + m.g < .25f;
        if (r > (grass ? .075f : .012f)) continue;
        int kind = !grass ? 2 : r < .006f ? 3 : r < .035f ? 0 : 1;
        Instance f = Instance::At(Place({x, 0, z}, r * 900, .8f + .5f * Noise(i, 0, 22)));
        f.Fx.z = grass ? .5f : 0;
        Still.push_back({&m_trees[small[kind]], kind == 3 ? &Solid : &Grass, f});
    }
}

void MapScene::MakeGrass(Device& device, const ModelLibrary& models, const std::string& map) {
    m_tuft = device.Upload(models.Build("Tuft", {}, Colors));
    auto doc = common::JsonDocument::Load(common::ContentFile("DB/Combat/Variable/" + map + "/InteractionConfig"));
    auto tuft = [&](float x, float z, int k) {
        Instance i = Instance::At(Place({x, 0, z}, Noise(k, 1, 1) * 6, 1.05f + .5f * Noise(k, 2, 1)));
        i.Fx.z = 1, i.Base = Bytes(vec4(vec3(.84f + .16f * Noise(k, 3, 1)), 1));
        Still.push_back({&m_tuft, &Grass, i});
    };
    int k = 0;
    if (auto* circles = doc.Root().Find("CircularGrasslands"))
        for (const JsonValue& c : *circles) {
            float r = float(c.At("Radius").AsDouble()), x0 = float(c.At("Position")[0].AsDouble()), z0 = float(c.At("Position")[2].AsDouble());
            for (float x = -r; x < r; x += .42f)
                for (float z = -r; z < r; z += .42f, ++k)
                    if (x * x + z * z < r * r) tuft(x0 + x + Noise(k, 4, 1) * .35f, z0 + z + Noise(k, 5, 1) * .35f, k);
        }
    if (auto* polygons = doc.Root().Find("PolygonGrasslands"))
        for (const JsonValue& p : *polygons) {
            std::vector<vec2> c;
            vec2 low(1e9f), high(-1e9f);
            for (const JsonValue& q : p.At("WorldPoints")) c.push_back({q[0].AsDouble(), q[1].AsDouble()}), low = glm::min(low, c.back()), high = glm::max(high, c.back());
            for (float x = low.x; x < high.x; x += .42f)
                for (float z = low.y; z < high.y; z += .42f, ++k) {
                    bool in = false;
                    for (size_t i = 0, j = c.size() - 1; i < c.size(); j = i++)
                        if ((c[i].y > z) != (c[j].y > z) && x < (c[j].x - c[i].x) * (z - c[i].y) / (c[j].y - c[i].y) + c[i].x) in = !in;
                    if (in) tuft(x + Noise(k, 4, 1) * .35f, z + Noise(k, 5, 1) * .35f, k);
                }
        }
}

} // namespace client
