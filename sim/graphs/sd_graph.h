#pragma once
#include <memory>
#include <span>

#include "lockstep/assets/asset.h"
#include "sim/graphs/sd_core.h"

// A state graph: nodes that script an entity. Designers write it as a file; links and inputs name other nodes:
//
//     {
//         "Class": "SdGraph",
//         "ID": 7,
//         "Nodes": {
//             "Every second": {"Class": "SdLoopEvent", "Interval": 30, "Next": "Power"},
//             "Power": {"Class": "SdGetVar", "KeyName": "Power", "Next": "Power is high"},
//             "Power is high": {"Class": "SdBranchInt", "ValueA": "Power.IntValue", "Op": "GTE", "ValueB": 10,
//                               "True": "Reset power"},
//             "Reset power": {"Class": "SdSetVar", "KeyName": "Power", "IntValue": 0}
//         }
//     }
//
// - A node is stored under its name, with its class. Omitted fields keep the class's defaults.
// - Events are named "On kill" or "Every second", actions "Play sound", values "Stamina", and conditions "Stamina is
//   full".
// - A flow field ("Next", "True", ...) names the node to run next; "Children" and the like take a list of names.
// - Ids of buffs, effects, modifiers and the like can be given by name: "BuffId": "Sticky".
// - An input is a value (a number, true, [x, y, z]) or "Node.Output": the value that this node wrote. It must run
//   earlier in the flow. Outputs aren't declared: an input that names one creates it.
// - If several nodes handle the same event, they run in the order of the file.
//
// Instead of "Nodes", a file may contain "Buffer": the same in the compact form made by Pack. A graph is rejected, with
// file, line and field, if a class, field, node or output doesn't exist, a value has the wrong type, a needed input is
// missing, or Next links form a loop.
namespace sim {

// A graph's nodes and ports in one block of memory, ready to run.
class SdNodes {
  public:
    // Layout of the memory block: plain ports first, then lists, then nodes.
    struct Layout {
        struct Node {
            const SdNodeClass* Class;
            uint32_t Offset;
            std::string Name;
        };
        std::vector<Node> Nodes;
        std::vector<uint32_t> Lists;
        std::vector<std::unique_ptr<std::string>> Texts; // referenced by text ports
        uint32_t PortBytes = 0;
        uint32_t Size = 0;
    };

    explicit SdNodes(std::shared_ptr<const Layout> layout); // with default values, nothing connected
    // Copies the objects and relocates the pointers between them, without reading the file again.
    SdNodes(const SdNodes& master);
    SdNodes& operator=(const SdNodes&) = delete;
    ~SdNodes();

    int Count() const { return int(m_layout->Nodes.size()); }
    SdNode& operator[](int index) const { return *At<SdNode>(m_layout->Nodes[size_t(index)].Offset); }
    const SdNodeClass& ClassAt(int index) const { return *m_layout->Nodes[size_t(index)].Class; }
    const std::string& NameOf(const SdNode& node) const; // node: one of these nodes
    const Layout& GetLayout() const { return *m_layout; }
    template <class T>
    T* At(uint32_t offset) const {
        return reinterpret_cast<T*>(m_memory.get() + offset);
    }
    // Resets all ports to the values of a new copy. Otherwise results would depend on earlier runs of the copy, which
    // differ between peers.
    void ResetPorts(const SdNodes& master);

  private:
    std::shared_ptr<const Layout> m_layout;
    std::unique_ptr<std::byte[]> m_memory;
};

class SdGraph : public SimAsset {
  public:
    SdGraph();
    ~SdGraph() override;
    std::string_view ClassName() const override { return "SdGraph"; }
    void Read(const common::JsonValue& json) override;

    int32_t ID = 0;    // used by tables, nodes and code; from 1
    int32_t KeyId = 0; // index in the graph table, from 1; set by the table

    const SdNodes& Nodes() const { return *m_nodes; } // as read; never run

    struct Listener { // an event node
        int32_t EventKey;
        int32_t Node; // index in Nodes()
    };
    // The event nodes, in file order. Available once the graph table is loaded.
    std::span<const Listener> Listeners() const;

    // The compact form of a file's "Nodes", for "Buffer".
    static std::string Pack(const common::JsonValue& nodes);

    // A copy for one run, which returns to the pool on destruction. Nested runs use their own copies.
    class Lease {
      public:
        explicit Lease(const SdGraph& graph);
        ~Lease();
        Lease(const Lease&) = delete;
        SdNodes& operator*() const { return *m_nodes; }

      private:
        const SdGraph& m_graph;
        std::unique_ptr<SdNodes> m_nodes;
    };
    int Preload(int count) const; // makes copies in advance, for any thread; returns how many are available
    size_t CopiesInBytes() const;

  private:
    struct Shared; // data shared by all runs: unused copies, listeners

    std::unique_ptr<SdNodes> m_nodes;
    std::unique_ptr<Shared> m_shared;
};

} // namespace sim
