#include "sim/graphs/sd_graph.h"

#include <mutex>

#include "common/errors.h"
#include "common/pools/object_pool.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/sd_graph_reader.h"

namespace sim {

using Kind = SdNodeClass::Field::Kind;

// The reader and the copy constructor write these as plain pointers.
static_assert(sizeof(SdLink) == sizeof(void*) && sizeof(SdNeeded<SdPortInt>) == sizeof(void*) &&
              sizeof(SdOut<SdPortList>) == sizeof(void*));

SdNodes::SdNodes(std::shared_ptr<const Layout> layout)
    : m_layout(std::move(layout)), m_memory(std::make_unique<std::byte[]>(m_layout->Size)) {
    for (uint32_t list : m_layout->Lists) new (At<void>(list)) SdPortList;
    for (const Layout::Node& node : m_layout->Nodes) node.Class->Make(At<void>(node.Offset));
}

SdNodes::SdNodes(const SdNodes& master)
    : m_layout(master.m_layout), m_memory(std::make_unique<std::byte[]>(m_layout->Size)) {
    std::copy_n(master.m_memory.get(), m_layout->PortBytes, m_memory.get());
    for (uint32_t list : m_layout->Lists) new (At<void>(list)) SdPortList;
    // Links, inputs and outputs are single pointers into the block.
    auto move = [&](std::byte*& pointer) {
        if (pointer) pointer = m_memory.get() + (pointer - master.m_memory.get());
    };
    for (const Layout::Node& node : m_layout->Nodes) {
        node.Class->Copy(At<void>(node.Offset), *master.At<SdNode>(node.Offset));
        for (const SdNodeClass::Field& field : node.Class->Fields) {
            if (field.What == Kind::Links) {
                for (SdLink& link : *At<std::vector<SdLink>>(node.Offset + field.Offset))
                    move(reinterpret_cast<std::byte*&>(link));
            } else if (field.What != Kind::Value) {
                move(*At<std::byte*>(node.Offset + field.Offset));
            }
        }
    }
}

SdNodes::~SdNodes() {
    for (const Layout::Node& node : m_layout->Nodes) At<SdNode>(node.Offset)->~SdNode();
    for (uint32_t list : m_layout->Lists) At<SdPortList>(list)->~SdPortList();
}

const std::string& SdNodes::NameOf(const SdNode& node) const {
    static const std::string none;
    for (const Layout::Node& each : m_layout->Nodes)
        if (At<SdNode>(each.Offset) == &node) return each.Name;
    return none;
}

void SdNodes::ResetPorts(const SdNodes& master) {
    std::copy_n(master.m_memory.get(), m_layout->PortBytes, m_memory.get());
    for (uint32_t list : m_layout->Lists) At<SdPortList>(list)->Holds = SdPortList::Kind::None;
}

struct SdGraph::Shared {
    explicit Shared(const SdGraph& graph) : Graph(graph), Copies(MaxCopies, [this] { return NewCopy(); }) {}

    std::unique_ptr<SdNodes> NewCopy() {
        std::unique_lock lock(PreloadedLock);
        if (Preloaded.empty()) {
            lock.unlock();
            return std::make_unique<SdNodes>(*Graph.m_nodes);
        }
        std::unique_ptr<SdNodes> copy = std::move(Preloaded.back());
        Preloaded.pop_back();
        return copy;
    }

    static constexpr int MaxCopies = 64; // unused copies kept per thread; more may be in use
    const SdGraph& Graph;
    common::ObjectPool<std::unique_ptr<SdNodes>> Copies;
    std::mutex PreloadedLock;
    std::vector<std::unique_ptr<SdNodes>> Preloaded; // not taken by any thread yet
    std::once_flag ListenersFound;
    std::vector<Listener> Listeners;
};

SdGraph::SdGraph() : m_nodes(std::make_unique<SdNodes>(std::make_shared<SdNodes::Layout>())) {}
SdGraph::~SdGraph() = default;

void SdGraph::Read(const common::JsonValue& json) {
    m_nodes = ReadSdGraph(json, &ID);
    m_shared = std::make_unique<Shared>(*this);
}

std::span<const SdGraph::Listener> SdGraph::Listeners() const {
    std::call_once(m_shared->ListenersFound, [&] {
        for (int i = 0; i < m_nodes->Count(); ++i)
            if (int32_t key = m_nodes->ClassAt(i).EventKey(); key > 0) m_shared->Listeners.push_back({key, i});
    });
    return m_shared->Listeners;
}

SdGraph::Lease::Lease(const SdGraph& graph)
    : m_graph(graph), m_nodes(graph.m_shared->Copies.Get(common::ThreadIndex())) {
    m_nodes->ResetPorts(*graph.m_nodes);
}
SdGraph::Lease::~Lease() { m_graph.m_shared->Copies.Recycle(std::move(m_nodes), common::ThreadIndex()); }

int SdGraph::Preload(int count) const {
    std::vector<std::unique_ptr<SdNodes>> copies;
    for (int i = 0; i < count; ++i) copies.push_back(std::make_unique<SdNodes>(*m_nodes));
    std::lock_guard lock(m_shared->PreloadedLock);
    for (auto& copy : copies) m_shared->Preloaded.push_back(std::move(copy));
    return int(m_shared->Preloaded.size());
}

size_t SdGraph::CopiesInBytes() const {
    std::lock_guard lock(m_shared->PreloadedLock);
    size_t copies = m_shared->Preloaded.size();
    for (int thread = 0; thread < common::MaxThreads; ++thread) copies += size_t(m_shared->Copies.Count(thread));
    return copies * m_nodes->GetLayout().Size;
}

REGISTER_ASSET(SdGraph);

} // namespace sim
