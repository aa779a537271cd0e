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
//             "Every second": {"Class": "SdLoopEvent", "Interval": 30, "Next": "Read power"},
//             "Read power": {"Class": "SdGetVar", "KeyName": "Power", "Next": "Strong"},
//             "Strong": {"Class": "SdBranchInt", "ValueA": "Read power.IntValue", "Op": "GTE", "ValueB": 10,
//                        "True": "Calm down"},
//             "Calm down": {"Class": "SdSetVar", "KeyName": "Power", "IntValue": 0}
//         }
//     }
//
// - A node stands under its name and says its class. Fields left out keep the class's default.
// - A flow field ("Next", "True", ...) names the node that runs then; a list of such fields takes a list of names.
// - An input is a value (a number, true, or [x, y, z]) or "Node.Output". Outputs aren't written; they exist when some
//   input names them. A node's outputs hold their values from when it ran, so it must stand earlier in the flow.
// - The order of the nodes counts where several hear the same event.
//
// In place of "Nodes" a file may have "Buffer": the same in the compact form that Pack makes. A graph is refused, with
// file, line and field, when a class, field, node or output doesn't exist, a value doesn't fit, or `Next` leads back.
namespace sim {

// A graph's nodes and ports in one block of memory, ready to run. Copies are made by copying the objects and moving the
// pointers between them; no file is read again.
class SdNodes {
  public:
    struct Layout;

    explicit SdNodes(std::shared_ptr<const Layout> layout); // nothing wired yet
    SdNodes(const SdNodes& master);
    SdNodes& operator=(const SdNodes&) = delete;
    ~SdNodes();

    int Count() const;
    SdNode& operator[](int index) const; // the node of that position in the file
    const SdNodeClass& ClassAt(int index) const;
    // Gives all ports the values of a new copy. Without this, peers that ran other things before would differ.
    void ResetPorts(const SdNodes& master);

  private:
    friend struct SdGraphReader;
    std::byte* At(uint32_t offset) const { return m_memory.get() + offset; }

    std::shared_ptr<const Layout> m_layout;
    std::unique_ptr<std::byte[]> m_memory;
};

class SdGraph : public SimAsset {
  public:
    SdGraph();
    ~SdGraph() override;
    std::string_view ClassName() const override { return "SdGraph"; }
    void Read(const common::JsonValue& json) override;

    int32_t ID = 0;    // by which tables, nodes and code name it; never 0
    int32_t KeyId = 0; // its place in the graph table, from 1; the table sets it

    // The graph as read: never run, and the same for everybody.
    const SdNodes& Nodes() const { return *m_nodes; }
    std::string_view NameOf(int node) const { return m_names[size_t(node)]; }

    // The nodes that hear events, in file order. Only once the graph table is loaded.
    struct Listener {
        int32_t EventKey;
        int32_t Node;
        int32_t DelayTime; // of a delayed node; -1: another
    };
    std::span<const Listener> Listeners() const;

    // The compact form of a file's "Nodes", for "Buffer".
    static std::string Pack(const common::JsonValue& nodes);

    // A copy for one run, back in its pool when this object goes. Nested runs of a graph have copies of their own.
    class Lease {
      public:
        explicit Lease(const SdGraph& graph);
        ~Lease();
        Lease(const Lease&) = delete;
        SdNodes* operator->() const { return m_nodes.get(); }
        SdNodes& operator*() const { return *m_nodes; }

      private:
        const SdGraph& m_graph;
        std::unique_ptr<SdNodes> m_nodes;
    };
    // Makes copies ahead of use; returns how many lie ready.
    int Preload(int count) const;

  private:
    friend struct SdGraphReader;
    struct Pool;

    std::unique_ptr<SdNodes> m_nodes;
    std::vector<std::string> m_names;
    std::unique_ptr<Pool> m_pool;
};

} // namespace sim
