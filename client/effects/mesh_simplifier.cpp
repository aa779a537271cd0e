#include "client/effects/mesh_simplifier.h"

#include <algorithm>
#include <array>
#include <glm/geometric.hpp>
#include <limits>
#include <map>
#include <set>

#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace client {

using namespace engine;
using glm::vec3;

COMPONENT(Simplifier, Component)
COMPONENT(MeshSimplify, Component, ListDependentChildren, _meshSimplifier, _generateIncludeChildren)
COMPONENT(TestSimplifier, SimplifiedCopy)

namespace {

// Edge collapse: removes the vertex with the lowest cost, again and again. Short edges in flat areas go first.
struct Collapser {
    struct Face {
        std::array<int, 3> Corners;
        vec3 Normal{0};
    };
    std::vector<vec3> Places;
    std::vector<Face> Faces;
    std::vector<std::set<int>> FacesOf;
    std::vector<float> Costs;
    std::vector<int> Targets; // for each vertex, the other end of its cheapest edge; -1: none

    void SetNormal(Face& face) const {
        const auto& [a, b, c] = face.Corners;
        const vec3 normal = glm::cross(Places[size_t(b)] - Places[size_t(a)], Places[size_t(c)] - Places[size_t(a)]);
        const float length = glm::length(normal);
        face.Normal = length > 0 ? normal / length : vec3(0);
    }
    std::set<int> Neighbours(int corner) const {
        std::set<int> found;
        for (int face : FacesOf[size_t(corner)])
            for (int each : Faces[size_t(face)].Corners)
                if (each != corner) found.insert(each);
        return found;
    }
    float Cost(int from, int to) const {
        float bend = 0;
        for (int face : FacesOf[size_t(from)]) {
            float least = 1; // smallest bend between this face and those at the edge
            for (int side : FacesOf[size_t(from)])
                if (std::ranges::find(Faces[size_t(side)].Corners, to) != Faces[size_t(side)].Corners.end())
                    least = std::min(least, (1 - glm::dot(Faces[size_t(face)].Normal, Faces[size_t(side)].Normal)) / 2);
            bend = std::max(bend, least);
        }
        return glm::distance(Places[size_t(from)], Places[size_t(to)]) * (bend + 0.001f);
    }
    void Rate(int corner) {
        Costs[size_t(corner)] = 0; // isolated vertices go first
        Targets[size_t(corner)] = -1;
        for (int each : Neighbours(corner))
            if (const float cost = Cost(corner, each); Targets[size_t(corner)] < 0 || cost < Costs[size_t(corner)]) {
                Costs[size_t(corner)] = cost;
                Targets[size_t(corner)] = each;
            }
    }
    void Collapse(int from, int to) {
        const std::set<int> touched = Neighbours(from), faces = FacesOf[size_t(from)];
        for (int index : faces) {
            Face& face = Faces[size_t(index)];
            if (std::ranges::find(face.Corners, to) != face.Corners.end()) {
                for (int each : face.Corners) FacesOf[size_t(each)].erase(index);
                continue;
            }
            std::ranges::replace(face.Corners, from, to);
            SetNormal(face);
            FacesOf[size_t(to)].insert(index);
        }
        FacesOf[size_t(from)].clear();
        for (int each : touched) Rate(each);
    }
};

} // namespace

void Simplifier::ComputeProgressiveMesh(MeshData source) {
    m_source = std::move(source);
    m_unique.clear();
    m_kept.clear();
    Collapser mesh;
    // Vertices at the same position are one, or seams of normals and colours would open.
    std::map<std::array<float, 3>, int> known;
    for (size_t i = 0; i < m_source.Vertices.size(); ++i) {
        const vec3 at = m_source.Vertices[i].Pos;
        const auto [place, isNew] = known.try_emplace({at.x, at.y, at.z}, int(mesh.Places.size()));
        if (isNew) {
            mesh.Places.push_back(at);
            m_kept.push_back(int32_t(i));
        }
        m_unique.push_back(place->second);
    }
    const size_t count = mesh.Places.size();
    mesh.FacesOf.resize(count);
    for (size_t i = 0; i + 2 < m_source.Indices.size(); i += 3) {
        Collapser::Face face;
        for (size_t k = 0; k < 3; ++k) face.Corners[k] = m_unique[m_source.Indices[i + k]];
        const auto& [a, b, c] = face.Corners;
        if (a == b || b == c || c == a) continue;
        mesh.SetNormal(face);
        for (int each : face.Corners) mesh.FacesOf[size_t(each)].insert(int(mesh.Faces.size()));
        mesh.Faces.push_back(face);
    }
    mesh.Costs.resize(count);
    mesh.Targets.resize(count);
    for (size_t i = 0; i < count; ++i) mesh.Rate(int(i));

    // Collapses all vertices one by one, the cheapest first. A mesh with n vertices consists of the ranks below n.
    m_rank.assign(count, -1);
    std::vector<int32_t> into(count, -1);
    for (int rank = int(count) - 1; rank >= 0; --rank) {
        int cheapest = -1;
        for (size_t i = 0; i < count; ++i)
            if (m_rank[i] < 0 && (cheapest < 0 || mesh.Costs[i] < mesh.Costs[size_t(cheapest)])) cheapest = int(i);
        m_rank[size_t(cheapest)] = rank;
        const int to = mesh.Targets[size_t(cheapest)];
        into[size_t(rank)] = to;
        if (to >= 0) mesh.Collapse(cheapest, to);
    }
    m_collapse.assign(count, 0);
    for (size_t rank = 0; rank < count; ++rank)
        if (into[rank] >= 0) m_collapse[rank] = m_rank[size_t(into[rank])];
    m_uniqueCount = int(count);
}

void Simplifier::ComputeMeshWithVertexCount(const Object& object, MeshData& meshOut, std::string& nameOut,
                                            int vertexCount) {
    if (vertexCount < 3 || m_uniqueCount < 0) return;
    nameOut = object.Name + " simplified mesh";
    m_simpleToSource.clear();
    if (m_uniqueCount <= vertexCount) {
        meshOut = m_source;
        for (size_t i = 0; i < m_source.Vertices.size(); ++i) m_simpleToSource.push_back(int32_t(i));
        return;
    }
    meshOut = {};
    m_simpleToSource.resize(size_t(vertexCount));
    for (size_t i = 0; i < m_rank.size(); ++i)
        if (m_rank[i] < vertexCount) m_simpleToSource[size_t(m_rank[i])] = m_kept[i];
    for (int32_t from : m_simpleToSource) meshOut.Vertices.push_back(m_source.Vertices[size_t(from)]);
    for (size_t i = 0; i + 2 < m_source.Indices.size(); i += 3) {
        std::array<uint32_t, 3> corners{};
        for (size_t k = 0; k < 3; ++k) {
            int32_t rank = m_rank[size_t(m_unique[m_source.Indices[i + k]])];
            while (rank >= vertexCount) rank = m_collapse[size_t(rank)];
            corners[k] = uint32_t(rank);
        }
        if (corners[0] != corners[1] && corners[1] != corners[2] && corners[2] != corners[0])
            meshOut.Indices.insert(meshOut.Indices.end(), corners.begin(), corners.end());
    }
}

// --- The preview

void TestSimplifier::OnEnable() {
    constexpr int VerticesOfChild = 1500, VerticesAlone = 3;
    SimplifiedCopy::OnEnable();
    const auto* simplify = Owner().GetBelow<MeshSimplify>();
    if (!simplify) return;
    const bool hasChild = simplify->_generateIncludeChildren && !simplify->ListDependentChildren.empty();
    const MeshSimplify* from = hasChild ? simplify->ListDependentChildren[0].Get() : simplify;
    if (!from || !from->_meshSimplifier) return;
    MeshData mesh;
    std::string name;
    from->_meshSimplifier->ComputeMeshWithVertexCount(from->Owner(), mesh, name,
                                                      hasChild ? VerticesOfChild : VerticesAlone);
    if (!mesh.Indices.empty()) m_Mesh.emplace(mesh);
}
void TestSimplifier::Subscribe() {
    RenderPipelineManagerExtensions::OnRenderToonOutlineBegin.Add(
        [this](CommandBuffer& out, const RenderView&) { Draw(out, Tags::Lit); }, this);
}

} // namespace client
