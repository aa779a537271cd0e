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
// - A flow field ("Next", "True", ...) names the node that runs then; "Children" and the like take a list of names.
// - Where a number means a buff, an effect, a modifier or the like, its name may stand: "BuffId": "Sticky".
// - An input is a value (a number, true, [x, y, z]) or "Node.Output": what that node wrote when it ran, so it must run
//   earlier in the flow. Outputs aren't written down; an input that names one makes it.
// - The order of the nodes counts where several hear the same event.
//
// In place of "Nodes" a file may have "Buffer": the same in the compact form that Pack makes. A graph is refused, with
// file, line and field, when a class, field, node or output doesn't exist, a value doesn't fit, an input that is needed
// is missing, or Next leads back to where it came from.
namespace sim {

// A graph's nodes and ports in one block of memory, ready to run.
class SdNodes {
  public:
    // Where everything lies in the block: plain ports first, then lists, then nodes.
    struct Layout {
        struct Node {
            const SdNodeClass* Class;
            uint32_t Offset;
            std::string Name;
        };
        std::vector<Node> Nodes;
        std::vector<uint32_t> Lists;
        std::vector<std::unique_ptr<std::string>> Texts; // that text ports show
        uint32_t PortBytes = 0;
        uint32_t Size = 0;
    };

    explicit SdNodes(std::shared_ptr<const Layout> layout); // nothing wired, nothing set
    // Copies the objects and moves the pointers between them; no file is read again.
    SdNodes(const SdNodes& master);
    SdNodes& operator=(const SdNodes&) = delete;
    ~SdNodes();

    int Count() const { return int(m_layout->Nodes.size()); }
    SdNode& operator[](int index) const { return *At<SdNode>(m_layout->Nodes[size_t(index)].Offset); }
    const SdNodeClass& ClassAt(int index) const { return *m_layout->Nodes[size_t(index)].Class; }
    const std::string& NameOf(const SdNode& node) const; // one of these
    const Layout& GetLayout() const { return *m_layout; }
    template <class T>
    T* At(uint32_t offset) const {
        return reinterpret_cast<T*>(m_memory.get() + offset);
    }
    // Gives all ports the values of a new copy: peers whose copies ran other things before would differ otherwise.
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

    int32_t ID = 0;    // by which tables, nodes and code name it; from 1
    int32_t KeyId = 0; // its place in the graph table, from 1; the table sets it

    const SdNodes& Nodes() const { return *m_nodes; } // as read; never run

    // The nodes that hear events, in file order. Only once the graph table is loaded.
    struct Listener {
        int32_t EventKey;
        int32_t Node;
    };
    std::span<const Listener> Listeners() const;

    // The compact form of a file's "Nodes", for "Buffer".
    static std::string Pack(const common::JsonValue& nodes);

    // A copy for one run. It goes back when this object does, on every way out; nested runs have copies of their own.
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
    int Preload(int count) const; // makes copies for whichever thread needs one first; returns how many wait
    size_t CopiesInBytes() const;

  private:
    struct Shared; // what runs share: the copies that wait, the listeners

    std::unique_ptr<SdNodes> m_nodes;
    std::unique_ptr<Shared> m_shared;
};

} // namespace sim
