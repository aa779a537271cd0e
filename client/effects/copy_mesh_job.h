#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "common/errors.h"
#include "common/record.h"
#include "engine/reflect/kind.h"

namespace engine {
class Mesh;
}
namespace client {

struct MappingNode { // linked list of vertices that were merged into one
    MappingNode* Next = nullptr;
    int32_t Mapping = 0;
};

// Applies the simplification of a mesh to one kind of vertex data: positions, colours, weights. Execute may run on
// several threads with different indices, whose lists share no vertex.
template <class T>
class CopyMeshJob {
  public:
    static CopyMeshJob Create(std::span<MappingNode> pHeadArray, int32_t length) {
        CopyMeshJob job;
        job._pHeadArray = pHeadArray;
        job._array.resize(size_t(length));
        return job;
    }
    void CopyFromArray(std::span<const T> inArray) {
        if (inArray.size() > _array.size()) throw common::ArgumentOutOfRangeError("inArray");
        std::copy(inArray.begin(), inArray.end(), _array.begin());
    }
    // Shifts the values of this index's list by one node: the first value stays, too, and the last one is dropped.
    void Execute(int32_t index) {
        MappingNode* node = _pHeadArray[size_t(index)].Next;
        for (T carried = At(*node); (node = node->Next);) std::swap(carried, At(*node));
    }
    void CopyToArrayAndDispose(std::span<T> outArray, int32_t len) {
        if (size_t(len) > std::min(_array.size(), outArray.size())) throw common::ArgumentOutOfRangeError("len");
        std::copy_n(_array.begin(), len, outArray.begin());
        Dispose();
    }
    void Dispose() { _array = {}; }

  private:
    T& At(const MappingNode& node) { return _array.at(size_t(node.Mapping)); }
    std::span<MappingNode> _pHeadArray;
    std::vector<T> _array;
};

// A simplified mesh, and the index of its vertex for each vertex of the full mesh.
struct MeshSimplifyAsset {
    engine::Asset<engine::Mesh> m_Mesh;
    std::vector<int32_t> m_VertMapping;
    RECORD(MeshSimplifyAsset, 0, m_Mesh, m_VertMapping)
};

} // namespace client
