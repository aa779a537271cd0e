#include "engine/render/gltf.h"

#include <tiny_gltf.h>

#include <cmath>
#include <glm/gtc/matrix_inverse.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/gtc/type_ptr.hpp>

#include "common/errors.h"
#include "engine/render/joints.h"

namespace engine {
namespace {
using glm::mat4, glm::vec2, glm::vec3, glm::vec4;

uint8_t JointOf(std::string_view node, uint8_t otherwise) {
    for (int i = 0; i < JointCount; ++i)
        if (node == JointNames[i]) return uint8_t(i);
    return otherwise;
}

struct ModelReader {
    const std::string& File;
    const tinygltf::Model& Model;
    MeshData Out = {};
    std::vector<bool> IsPlaced = std::vector<bool>(Model.nodes.size());

    [[noreturn]] void Fail(const std::string& what) const { throw common::DataError(File + ": " + what); }
    template <class T>
    const T& At(const std::vector<T>& list, int index, const char* what) const {
        if (index < 0 || size_t(index) >= list.size()) Fail(std::string("no such ") + what);
        return list[size_t(index)];
    }

    // Reads any accessor as vec4; missing components are 0, 0, 0, 1. Normalized integers are converted to 0..1.
    std::vector<vec4> Read(int index) const {
        const tinygltf::Accessor& accessor = At(Model.accessors, index, "accessor");
        const tinygltf::BufferView& view = At(Model.bufferViews, accessor.bufferView, "buffer view");
        const tinygltf::Buffer& buffer = At(Model.buffers, view.buffer, "buffer");
        const int parts = tinygltf::GetNumComponentsInType(uint32_t(accessor.type));
        const int size = tinygltf::GetComponentSizeInBytes(uint32_t(accessor.componentType));
        const int step = accessor.ByteStride(view);
        if (parts < 1 || parts > 4 || size < 1 || step < 1) Fail("an accessor has an unknown type");
        size_t left = buffer.data.size(); // subtracting from the size avoids an overflow of sums from the file
        for (size_t bytes : {view.byteOffset, accessor.byteOffset, accessor.count ? size_t(parts * size) : 0}) {
            if (bytes > left) Fail("an accessor reaches beyond its buffer");
            left -= bytes;
        }
        if (accessor.count > left / size_t(step) + 1) Fail("an accessor reaches beyond its buffer");
        const size_t start = view.byteOffset + accessor.byteOffset;
        std::vector<vec4> values(accessor.count, vec4(0, 0, 0, 1));
        for (size_t i = 0; i < accessor.count; ++i)
            for (int k = 0; k < parts; ++k) {
                const uint8_t* at = buffer.data.data() + start + i * size_t(step) + size_t(k * size);
                values[i][k] = Number(at, accessor.componentType, accessor.normalized);
            }
        return values;
    }
    float Number(const uint8_t* at, int type, bool isPart) const {
        auto as = [at](auto value) {
            std::memcpy(&value, at, sizeof value);
            return value;
        };
        switch (type) {
        case TINYGLTF_COMPONENT_TYPE_FLOAT:
            return as(float());
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
            return float(as(uint8_t())) / (isPart ? 255.f : 1);
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
            return float(as(uint16_t())) / (isPart ? 65535.f : 1);
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT:
            return float(as(uint32_t())); // exact up to 16 million vertices
        }
        Fail("unknown component type");
    }

    vec3 PictureAt(const tinygltf::Material& material, vec2 place) const {
        const int texture = material.pbrMetallicRoughness.baseColorTexture.index;
        if (texture < 0) return vec3(1);
        const tinygltf::Image& image = At(Model.images, At(Model.textures, texture, "texture").source, "picture");
        if (image.image.empty() || image.bits != 8 || image.component < 3) return vec3(1);
        place -= glm::floor(place); // texture coordinates repeat
        const size_t x = std::min(size_t(place.x * float(image.width)), size_t(image.width) - 1);
        const size_t y = std::min(size_t(place.y * float(image.height)), size_t(image.height) - 1);
        const unsigned char* pixel = &image.image[(y * size_t(image.width) + x) * size_t(image.component)];
        return vec3(pixel[0], pixel[1], pixel[2]) / 255.f;
    }

    void AddPrimitive(const tinygltf::Primitive& primitive, const mat4& place, uint8_t joint,
                      const tinygltf::Skin* skin) {
        if (primitive.mode != TINYGLTF_MODE_TRIANGLES && primitive.mode != -1) return; // not triangles
        auto values = [&](const char* name) {
            auto found = primitive.attributes.find(name);
            return found == primitive.attributes.end() ? std::vector<vec4>() : Read(found->second);
        };
        const std::vector<vec4> places = values("POSITION"), normals = values("NORMAL"),
                                pictures = values("TEXCOORD_0"), colors = values("COLOR_0"),
                                joints = values("JOINTS_0"), weights = values("WEIGHTS_0");
        static const tinygltf::Material none;
        const tinygltf::Material& material =
            primitive.material < 0 ? none : At(Model.materials, primitive.material, "material");
        const auto& factor = material.pbrMetallicRoughness.baseColorFactor;
        const vec3 base = factor.size() >= 3 ? vec3(factor[0], factor[1], factor[2]) : vec3(1);
        float glow = 0;
        for (double part : material.emissiveFactor) glow = std::max(glow, float(part));

        const glm::mat3 turn = glm::inverseTranspose(glm::mat3(place));
        const uint32_t first = uint32_t(Out.Vertices.size());
        for (size_t i = 0; i < places.size(); ++i) {
            Vertex vertex{};
            vertex.Pos = vec3(place * vec4(vec3(places[i]), 1));
            vertex.Pos.x = -vertex.Pos.x;
            vec3 normal = i < normals.size() ? glm::normalize(turn * vec3(normals[i])) : vec3(0, 1, 0);
            normal.x = -normal.x;
            vec3 color = base;
            if (i < pictures.size()) color *= PictureAt(material, vec2(pictures[i]));
            if (i < colors.size()) color *= vec3(colors[i]);
            for (int k = 0; k < 3; ++k) {
                vertex.Normal[k] = int8_t(std::lround(normal[k] * 127));
                // From linear to gamma space.
                vertex.Color[k] = uint8_t(glm::clamp(std::pow(color[k], 1 / 2.2f), 0.f, 1.f) * 255);
            }
            vertex.Glow = uint8_t(glm::clamp(glow, 0.f, 1.f) * 255);
            vertex.Joint = joint;
            if (skin && i < joints.size() && i < weights.size()) {
                int strongest = 0;
                for (int k = 1; k < 4; ++k)
                    if (weights[i][k] > weights[i][strongest]) strongest = k;
                const int node = At(skin->joints, int(joints[i][strongest]), "joint");
                vertex.Joint = JointOf(At(Model.nodes, node, "node").name, joint);
            }
            Out.Vertices.push_back(vertex);
        }
        AddTriangles(primitive.indices, first, places.size());
    }
    void AddTriangles(int accessor, uint32_t first, size_t count) {
        std::vector<uint32_t> order;
        if (accessor >= 0)
            for (const vec4& index : Read(accessor)) order.push_back(uint32_t(index.x));
        else
            for (uint32_t i = 0; i < count; ++i) order.push_back(i);
        for (size_t i = 0; i + 2 < order.size(); i += 3)
            // Mirrored into a left-handed world, so the winding order is reversed.
            for (size_t corner : {i, i + 2, i + 1}) {
                if (order[corner] >= count) Fail("a triangle refers to a missing vertex");
                Out.Indices.push_back(first + order[corner]);
            }
    }

    static mat4 TransformOf(const tinygltf::Node& node) {
        if (node.matrix.size() == 16) return mat4(glm::make_mat4(node.matrix.data()));
        mat4 place(1);
        if (node.translation.size() == 3) place = glm::translate(place, vec3(glm::make_vec3(node.translation.data())));
        if (node.rotation.size() == 4) {
            const auto& turn = node.rotation;
            place *= glm::mat4_cast(glm::quat(float(turn[3]), float(turn[0]), float(turn[1]), float(turn[2])));
        }
        if (node.scale.size() == 3) place = glm::scale(place, vec3(glm::make_vec3(node.scale.data())));
        return place;
    }
    void AddNode(int index, const mat4& parent, uint8_t joint, int depth) {
        const tinygltf::Node& node = At(Model.nodes, index, "node");
        if (depth > 100 || IsPlaced[size_t(index)]) Fail("a node is used twice or nested too deep");
        IsPlaced[size_t(index)] = true;
        const mat4 place = parent * TransformOf(node);
        joint = JointOf(node.name, joint);
        if (node.mesh >= 0) {
            // Joints alone place a skinned mesh; its node's transform is ignored.
            const tinygltf::Skin* skin = node.skin < 0 ? nullptr : &At(Model.skins, node.skin, "skin");
            for (const tinygltf::Primitive& primitive : At(Model.meshes, node.mesh, "mesh").primitives)
                AddPrimitive(primitive, skin ? mat4(1) : place, joint, skin);
        }
        for (int child : node.children) AddNode(child, place, joint, depth + 1);
    }
};

} // namespace

MeshData ReadGltf(const std::string& file) {
    tinygltf::TinyGLTF loader;
    tinygltf::Model model;
    std::string error, warning;
    const bool isRead = file.ends_with(".glb") ? loader.LoadBinaryFromFile(&model, &error, &warning, file)
                                               : loader.LoadASCIIFromFile(&model, &error, &warning, file);
    ModelReader reader{file, model};
    if (!isRead) reader.Fail(error.empty() ? "not a glTF file" : error);
    if (model.scenes.empty()) reader.Fail("no scene");
    const int scene = std::max(model.defaultScene, 0);
    for (int node : reader.At(model.scenes, scene, "scene").nodes) reader.AddNode(node, mat4(1), JointRoot, 0);
    return std::move(reader.Out);
}

} // namespace engine
