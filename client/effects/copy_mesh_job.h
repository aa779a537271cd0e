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

struct MappingNode { // vertices that became one, in a chain
    MappingNode* Next = nullptr;
    int32_t Mapping = 0;
};

// Carries one kind of vertex data through the simplification of a mesh: positions, colours, weights. Execute may run on
// several threads at once, each index on one of them; their chains share no vertex.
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
    // Moves the values behind that head one place along the chain; the first stays as it is, the last one goes.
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

// A simplified mesh, and which of its vertices stands for each of the full one's.
struct MeshSimplifyAsset {
    engine::Asset<engine::Mesh> m_Mesh;
    std::vector<int32_t> m_VertMapping;
    RECORD(MeshSimplifyAsset, 0, m_Mesh, m_VertMapping)
};

} // namespace client
