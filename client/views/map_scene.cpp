#include "client/views/map_scene.h"

#include <glm/gtc/matrix_transform.hpp>

#include "client/bridge/numbers.h"
#include "client/views/grassland.h"
#include "client/views/map_scene_builder.h"
#include "common/json.h"
#include "engine/render/patterns.h"
#include "lockstep/assets/map.h"

namespace client {
using namespace engine;
using common::JsonValue;
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

static constexpr float SquareSide = 12.5f, ScatterSide = 5;

static MapSceneBuilder::Cell CellOf(vec3 at, float side) {
    return {int(std::floor(at.x / side)), int(std::floor(at.z / side))};
}

MapScene::MapScene(const ModelLibrary& models, const lockstep::SimMap& map, const JsonValue& looks) {
    MapSceneBuilder builder(*this, models, map, looks);
    for (common::Routine build = builder.Build(); build.Step(0);) {
    }
}

MapSceneBuilder::MapSceneBuilder(MapScene& scene, const ModelLibrary& models, const lockstep::SimMap& map,
                                 const JsonValue& looks)
    : m_scene(scene), m_models(models), m_map(map), m_looks(looks) {}

common::Routine MapSceneBuilder::Build() {
    constexpr size_t AtOnce = 16; // colliders per step
    ReadLook();
    for (size_t i = 0; i < m_map.StaticColliders.size(); ++i) {
        if (i % AtOnce == 0) co_await common::Frames();
        DressCollider(m_map.StaticColliders[i]);
    }
    for (auto& [name, house] : m_houses) {
        co_await common::Frames();
        BuildHouse(house);
    }
    for (auto build : {&MapSceneBuilder::BuildLand, &MapSceneBuilder::BuildShore}) {
        co_await common::Frames();
        (this->*build)();
    }
    co_await common::Frames();
    co_await BuildMask();
    for (auto build : {&MapSceneBuilder::ScatterPlantsAndPebbles, &MapSceneBuilder::AddGroundDecorations,
                       &MapSceneBuilder::PlantGrass, &MapSceneBuilder::Finish}) {
        co_await common::Frames();
        (this->*build)();
    }
}

// Maps without an entry of their own use the first one.
void MapSceneBuilder::ReadLook() {
    m_look = m_looks.Find(m_map.SceneName);
    if (!m_look) m_look = &m_looks.AsObject()[0];
    m_scene.Colors = ReadPalette(m_look->At("Palette"));
    for (const JsonValue& value : m_look->At("Air")) {
        vec4 read(0);
        if (value.IsText())
            read = vec4(HexColor(value.AsText()), 1);
        else
            for (size_t i = 0; i < std::min<size_t>(value.Count(), 4); ++i) read[int(i)] = float(value[i].AsDouble());
        if (value.Name() == "_Sun") read = vec4(glm::normalize(vec3(read)), 0);
        m_scene.Air.emplace_back(Property(value.Name()), read);
    }
    m_edge = ToFloat(m_map.Max.X);
    m_scene.m_halfSize = m_edge;
    for (const JsonValue& sea : m_look->At("Sea")) {
        auto at = [&](size_t i) { return float(sea[i].AsDouble()); };
        m_basins.push_back({{at(0), at(1)}, {at(2), at(3)}});
    }
}

std::string MapSceneBuilder::ModelFor(std::string_view collider) const {
    for (const JsonValue& rule : m_looks.At("Dress"))
        if (collider.find(rule[0].AsText()) != std::string_view::npos) return std::string(rule[1].AsText());
    return "Crate";
}

void MapSceneBuilder::DressCollider(const lockstep::StaticCollider3D& collider) {
    const vec3 at = ToScene(collider.Position);
    vec3 half = ToScene(collider.HalfExtents);
    if (collider.Shape != lockstep::ColliderShape::Box) half = vec3(ToFloat(collider.Radius));
    if (collider.Shape == lockstep::ColliderShape::Capsule) half.y = ToFloat(collider.Height) / 2;
    float yaw = glm::radians(ToFloat(collider.Rotation.Y));
    const bool isTurned = std::abs(std::sin(yaw)) > .7f;
    const vec2 wide = isTurned ? vec2(half.z, half.x) : vec2(half.x, half.z), middle(at.x, at.z);
    const Area area{middle - wide, middle + wide};
    if (collider.Name.starts_with("Basin") || collider.Name.starts_with("Pond")) {
        m_basins.push_back(area);
        return;
    }
    if (collider.Name.starts_with("Edge, south") && IsBasin({at.x, area.Low.y - 1})) return; // open sea: no wall
    const std::string model = ModelFor(collider.Name);
    m_solids.push_back(area);
    if (model == "House wall") {
        House& house = HouseOf(collider.Name);
        const size_t comma = collider.Name.find(", ");
        house.Walls.push_back({collider.Name.substr(comma + 2, collider.Name.find(' ', comma + 2) - comma - 2), area});
        house.Place.Add(area);
        return;
    }
    if (model == "Apple tree" || model == "Tree") {
        PlantTree(model, at);
        return;
    }
    // Models extend along X.
    if (half.z > half.x) {
        std::swap(half.x, half.z);
        yaw += QuarterTurn;
    }
    Palette colors = m_scene.Colors;
    const int mix = int(Noise(int(at.x * 3), int(at.z * 3), 5) * 3);
    if (mix) colors["cargo"] = colors["cargo" + std::to_string(mix + 1)];
    if (mix == 1) colors["cloth"] = colors["roof2"];
    if (mix == 2) colors["hull"] = colors["cloth"];
    // Long models are split, so that parts outside the view can be culled.
    const int pieces = model == "Boat" ? 1 : std::max(1, int(half.x * 2 / SquareSide));
    const float length = half.x * 2 / float(pieces);
    const vec3 along(std::cos(yaw), 0, -std::sin(yaw));
    for (int i = 0; i < pieces; ++i) {
        const vec3 place = at + along * length * (float(i) - float(pieces - 1) / 2);
        const Vars vars{{"w", length}, {"h", at.y + half.y}, {"d", half.z * 2}, {"seed", place.x + place.z}};
        const bool isBoat = model == "Boat";
        Dress(model, vars, colors, {place.x, isBoat ? -.9f : 0, place.z}, yaw);
        if (isBoat) RaiseSails(vars, colors, {place.x, -.9f, place.z}, yaw);
    }
}

void MapSceneBuilder::Dress(std::string_view model, const Vars& vars, const Palette& colors, vec3 at, float yaw) {
    Square& square = m_squares[CellOf(at, SquareSide)];
    const mat4 place = MakeTransform(at, yaw);
    Vars low = vars;
    low["low"] = 1;
    square.Whole.Add(m_models.BuildOrBox(model, vars, colors), place);
    square.Low.Add(m_models.BuildOrBox(model, low, colors), place);
}

const Material& StaticMaterial() {
    static const Material look("Lit");
    return look;
}

void MapSceneBuilder::PlantTree(const std::string& model, vec3 at) {
    const int x = int(at.x), z = int(at.z);
    const float seed = std::floor(Noise(x, z, 1) * 3) + 1;
    const mat4 place = MakeTransform({at.x, 0, at.z}, Noise(x, z, 2) * 6, .95f + .3f * Noise(x, z, 3));
    Scatter(model, {{"seed", seed}}, StaticMaterial(), place, .35f);
}

MapSceneBuilder::Scattered MapSceneBuilder::Scatter(const std::string& model, const Vars& vars, const Material& look,
                                                    const mat4& place, float sway, float tint) {
    std::string name = model;
    for (auto& [variable, value] : vars) name += " " + std::to_string(int(value));
    auto [kind, isNew] = m_kinds.try_emplace(name);
    if (isNew) {
        Vars low = vars;
        low["low"] = 1;
        m_scene.m_meshes.emplace_back(m_models.BuildOrBox(model, vars, m_scene.Colors),
                                      m_models.BuildOrBox(model, low, m_scene.Colors), 28);
        kind->second = {&m_scene.m_meshes.back(), &look};
    }
    InstanceData at = InstanceData::At(place);
    at.Fx.z = sway;
    at.Base = ToColor(vec4(vec3(tint), 1));
    Scattered where{name, CellOf(vec3(place[3]), ScatterSide)};
    m_scattered[where].push_back(at);
    return where;
}

void MapSceneBuilder::Finish() {
    for (auto& [cell, square] : m_squares) {
        const Mesh& mesh = m_scene.m_meshes.emplace_back(square.Whole, square.Low, 60);
        m_scene.Static.Add(mesh, StaticMaterial(), InstanceData());
    }
    for (const Tuft& tuft : m_tufts) // the pointers stay valid when the vectors are moved below
        m_scene.m_grass[tuft.Grass].Tufts.push_back(&m_scattered.at(tuft.Where)[tuft.Index]);
    for (auto& [key, instances] : m_scattered) {
        const Kind& kind = m_kinds.at(key.first);
        vec3 low(1e9f), high(-1e9f);
        float scale = 0;
        for (const InstanceData& each : instances) {
            scale = std::max(scale, glm::length(vec3(each.Row[1])));
            const vec3 at = each.Apply(kind.Mesh->Center);
            low = glm::min(low, at);
            high = glm::max(high, at);
        }
        auto& kept = m_scene.m_instances.emplace_back(std::move(instances));
        m_scene.Static.Add(*kind.Mesh, *kind.Look, kept, (low + high) / 2.f,
                           glm::length(high - low) / 2 + kind.Mesh->Radius * scale);
    }
}

void MapScene::MakeGrasslands(Object& parent) {
    for (const Grass& grass : m_grass) {
        Object& made = NewObject("Grassland", &parent);
        auto& area = made.Add<GrasslandArea>();
        area.id = grass.Id;
        area.isTemp = grass.IsTemp;
        area.SetTufts(grass.Tufts);
    }
}

TexturePtr MapScene::PictureFromAbove(Pipeline& pipeline, int side) const {
    Pipeline::Shot shot;
    shot.Eye = {0, 300, 0};
    shot.View = glm::lookAtLH(shot.Eye, vec3(0), vec3(0, 0, 1));
    shot.Projection = glm::orthoLH_NO(-m_halfSize, m_halfSize, -m_halfSize, m_halfSize, 1.f, 400.f);
    shot.ShadowDistance = m_halfSize;
    const DrawList* const lists[] = {&Static, &Roofs};
    return pipeline.Draw(shot, lists, side, side, 1);
}

} // namespace client
