#pragma once
#include <atomic>
#include <string>
#include <string_view>
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"
#include "sim/model/core.h"

// Base classes of the nodes of state graphs. A node class is defined in its .cpp file, in `namespace sim::nodes {
// namespace {`:
//
//     struct SdChangeAbilityCDRate : SdAction {
//         int32_t Val = 0;             // what designers set
//         SdIn<SdPortInt> InputVal;    // a value, or another node's output
//         SdIn<SdPortEntity> Target;
//         SD_NODE(SdChangeAbilityCDRate, SdAction, Val, InputVal, Target)
//
//         void Do(const SdContext& context) override { // Next runs afterwards
//             ProfilerScope scope("SdChangeAbilityCDRate Execute");
//             AbilityUtils::ChangeStartCoolDownTick(context.F, Target.Or(context.Entity), InputVal.Or(Val));
//         }
//     };
//
// SD_NODE lists the fields that graph files may set, and registers the class: files can't use others. Reading, copying
// and event keys rely on it. Fields that it doesn't list are temporary: a node keeps no data from one run to the next,
// since peers run different numbers of copies. What has to last belongs in the graph's variables.
namespace lockstep {
struct HitRecord3D;
}
namespace sim {

struct StateDevInst;
struct SdContext;
struct SdNode;

// A value passed between nodes: one node writes it, any number read it. Every run starts with the constant given in the
// file, or zero.
template <class T>
struct SdPort {
    using Type = T;
    T Value{};
};
using SdPortInt = SdPort<int32_t>;
using SdPortLong = SdPort<int64_t>;
using SdPortFP = SdPort<FixedNum>;
using SdPortBool = SdPort<bool>;
using SdPortEntity = SdPort<EntityHandle>;
using SdPortV2 = SdPort<FixedVector2>;
using SdPortV3 = SdPort<FixedVector3>;
template <class T> // HarmInfo, RecoverInfo, AIEvent; std::string_view for texts
using SdPortObj = SdPort<T>;

// A list of one kind, or of none yet. The port owns the list, so producers fill it in place:
//     std::vector<EntityHandle>& found = Entities.Fill<EntityHandle>();
struct SdPortList {
    enum class Kind : uint8_t { None, Entities, Ints, Numbers, Hits };

    SdPortList();
    ~SdPortList();
    template <class T>
    std::vector<T>* Get() { // null: no list, or one of another kind
        auto [list, kind] = Of<T>();
        return Holds == kind ? list : nullptr;
    }
    template <class T>
    std::vector<T>& Fill() { // clears the list and sets its kind
        auto [list, kind] = Of<T>();
        Holds = kind;
        list->clear();
        return *list;
    }

    Kind Holds = Kind::None;
    std::vector<EntityHandle> Entities;
    std::vector<int32_t> Ints;
    std::vector<FixedNum> Numbers;
    std::vector<HitRecord3D> Hits;

  private:
    template <class T>
    std::pair<std::vector<T>*, Kind> Of() {
        if constexpr (std::is_same_v<T, EntityHandle>) return {&Entities, Kind::Entities};
        if constexpr (std::is_same_v<T, int32_t>) return {&Ints, Kind::Ints};
        if constexpr (std::is_same_v<T, FixedNum>) return {&Numbers, Kind::Numbers};
        if constexpr (std::is_same_v<T, HitRecord3D>) return {&Hits, Kind::Hits};
    }
};

namespace sd {
// The type as which a value in a file is read.
enum class SdValueKind : uint8_t { None, Int, Long, Bool, Text, Number, Vector2, Vector3, Enum, Key };
struct SdPortType {
    uint32_t Size, Align;
    bool IsList;
    SdValueKind Constant; // None: files can't set a constant
};
template <class P>
constexpr SdValueKind ConstantOf() {
    if constexpr (requires { typename P::Type; }) {
        using T = typename P::Type;
        if constexpr (std::is_same_v<T, int32_t>) return SdValueKind::Int;
        if constexpr (std::is_same_v<T, int64_t>) return SdValueKind::Long;
        if constexpr (std::is_same_v<T, bool>) return SdValueKind::Bool;
        if constexpr (std::is_same_v<T, FixedNum>) return SdValueKind::Number;
        if constexpr (std::is_same_v<T, FixedVector2>) return SdValueKind::Vector2;
        if constexpr (std::is_same_v<T, FixedVector3>) return SdValueKind::Vector3;
        if constexpr (std::is_same_v<T, std::string_view>) return SdValueKind::Text;
    }
    return SdValueKind::None;
}
// One object per type of port: ports are compatible if they have the same one.
template <class P>
inline constexpr SdPortType PortTypeOf{sizeof(P), alignof(P), std::is_same_v<P, SdPortList>, ConstantOf<P>()};
[[noreturn]] void FailListKind();
} // namespace sd

// An input port. Reads as zero if it isn't connected.
template <class P>
class SdIn {
  public:
    using Port = P;
    using T = typename P::Type;
    explicit operator bool() const { return m_port != nullptr; } // whether it is connected
    T Value() const { return m_port ? m_port->Value : T{}; }
    T Or(const T& unwired) const { return m_port ? m_port->Value : unwired; }
    // For entities: the default is used for a null handle, too.
    T OrIfNone(const T& none) const { return m_port && m_port->Value ? m_port->Value : none; }

  private:
    P* m_port = nullptr;
};
template <>
class SdIn<SdPortList> {
  public:
    using Port = SdPortList;
    explicit operator bool() const { return m_port != nullptr; }
    template <class T>
    std::vector<T>* Get() const { // null: not connected, no list, or one of another kind
        return m_port ? m_port->Get<T>() : nullptr;
    }
    template <class T>
    std::vector<T>* GetOnly() const { // null: not connected or no list; InvalidCastError for another kind
        std::vector<T>* list = Get<T>();
        if (!list && m_port && m_port->Holds != SdPortList::Kind::None) sd::FailListKind();
        return list;
    }

  private:
    SdPortList* m_port = nullptr;
};
// An input that has to be set: graphs without it are rejected.
template <class P>
class SdNeeded : public SdIn<P> {};

// An output port, written by assignment: Count = found.size(). Ignored if it isn't connected.
template <class P>
class SdOut {
  public:
    using Port = P;
    using T = typename P::Type;
    SdOut() = default;
    SdOut(const SdOut&) = default;
    SdOut& operator=(const SdOut&) = delete;
    explicit operator bool() const { return m_port != nullptr; }
    void operator=(const T& value) const {
        if (m_port) m_port->Value = value;
    }

  private:
    P* m_port = nullptr;
};
template <>
class SdOut<SdPortList> {
  public:
    using Port = SdPortList;
    explicit operator bool() const { return m_port != nullptr; }
    SdPortList* operator->() const { return m_port; } // null if it isn't connected: test `if (Entities)` first

  private:
    SdPortList* m_port = nullptr;
};

// A link of the flow to another node; may be empty. Execute is for nodes that run within the current one; the link to
// the node that follows it is returned by SdNode::Execute.
class SdLink {
  public:
    explicit operator bool() const { return m_node != nullptr; }
    void Execute(const SdContext& context) const {
        if (m_node) Run(*m_node, context);
    }
    // Runs the node and all that follow it. Throws if the chain exceeds the limits in sd_run.cpp.
    static void Run(SdNode& node, const SdContext& context);

  private:
    SdNode* m_node = nullptr;
};

// The name of a graph variable, timer or the like, with its key in the graph table.
class SdVarKey {
  public:
    SdVarKey() = default;
    SdVarKey(const SdVarKey& other) : Name(other.Name), m_key(other.m_key.load(std::memory_order_relaxed)) {}
    int32_t Key() const { // -1: there is no such name
        int32_t key = m_key.load(std::memory_order_relaxed);
        return key > 0 ? key : Find();
    }
    std::string Name;

  private:
    int32_t Find() const;
    mutable std::atomic<int32_t> m_key{-1};
};

// The context of a running chain, passed to every node.
struct SdContext {
    SdContext(Frame& frame, EntityHandle entity, const StateDevInst& inst);
    Frame& F;
    EntityHandle Entity; // whose graph runs: nodes act on it unless a port gives another entity
    int32_t InstId;      // graph instance on the entity
    int32_t Id;          // graph id
    int32_t KeyId;       // index in the graph table
    int32_t CreatedAt;   // tick at which the instance started
};

class SdFieldList;

struct SdNode {
    virtual ~SdNode() = default;
    // Called once when a graph has been read, to prepare data from the node's fields that all copies share.
    virtual void Init() {}
    // Runs the node, and returns the link to the node that follows, usually Next.
    virtual SdLink Execute(const SdContext&) { return {}; }
    virtual void ListFields(SdFieldList&) {}
};
// Runs Do, then Next. A node that chooses what follows overrides Execute instead.
struct SdAction : SdNode {
    SdLink Next;
    virtual void Do(const SdContext&) {}
    SdLink Execute(const SdContext& context) override {
        Do(context);
        return Next;
    }
    void ListFields(SdFieldList& list) override;
};
// Computes outputs; part of the flow, like an action.
struct SdValue : SdAction {};
// The start of a chain. Triggered through sim/graphs/sd_events.h.
struct SdEvent : SdAction {};
// Provides constants; never part of the flow.
struct SdDefinition : SdNode {};

// A class of nodes, known to files as "Vorlan.<Name>" or just by its name.
class SdNodeClass {
  public:
    struct Field {
        enum class Kind : uint8_t { Value, Link, Links, In, Needed, Out };
        std::string_view Name;
        Kind What;
        sd::SdValueKind Value{};              // type of a plain field
        const sd::SdPortType* Port = nullptr; // port type of an input or output
        uint32_t Size = 0;                    // size of an enumeration
        common::EnumNameList Names{};
        uint32_t Offset = 0;
    };

    template <class T>
    static SdNodeClass& Of(std::string_view name) {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        static SdNodeClass instance(
            name, sizeof(T), alignof(T), [](void* at) -> SdNode* { return new (at) T; },
            [](void* at, const SdNode& from) -> SdNode* { return new (at) T(static_cast<const T&>(from)); });
        return instance;
    }
    static const SdNodeClass* Find(std::string_view name); // null: no such class
    static std::vector<const SdNodeClass*> All();          // sorted by name

    // Index of "Vorlan.<Name>" in the graph table's EventKeys. -1: not listed, so it is never triggered.
    int32_t EventKey() const { return m_index < EventKeys.size() ? EventKeys[m_index] : -1; }
    static std::vector<int32_t> EventKeys; // of all classes; empty until the graph table is loaded
    static void FindEventKeys();           // called when the graph table is loaded
    const Field* FindField(std::string_view name) const;

    std::string_view Name;
    uint32_t Size, Align;
    std::vector<Field> Fields;
    SdNode* (*Make)(void* at);
    SdNode* (*Copy)(void* at, const SdNode& from);

  private:
    SdNodeClass(std::string_view name, size_t size, size_t align, SdNode* (*make)(void*),
                SdNode* (*copy)(void*, const SdNode&));
    size_t m_index; // index in EventKeys
};

// Collects the fields of a node class, in the order of its SD_NODE line.
class SdFieldList {
    using Field = SdNodeClass::Field;
    using Kind = Field::Kind;
    using Value = sd::SdValueKind;

  public:
    SdFieldList(const void* node, std::vector<Field>& fields) : m_node(node), m_fields(fields) {}

    void Add(std::string_view name, const int32_t& at) { Add({name, Kind::Value, Value::Int}, &at); }
    void Add(std::string_view name, const int64_t& at) { Add({name, Kind::Value, Value::Long}, &at); }
    void Add(std::string_view name, const bool& at) { Add({name, Kind::Value, Value::Bool}, &at); }
    void Add(std::string_view name, const std::string& at) { Add({name, Kind::Value, Value::Text}, &at); }
    void Add(std::string_view name, const FixedNum& at) { Add({name, Kind::Value, Value::Number}, &at); }
    void Add(std::string_view name, const FixedVector2& at) { Add({name, Kind::Value, Value::Vector2}, &at); }
    void Add(std::string_view name, const FixedVector3& at) { Add({name, Kind::Value, Value::Vector3}, &at); }
    void Add(std::string_view name, const SdVarKey& at) { Add({name, Kind::Value, Value::Key}, &at); }
    template <class E>
    requires std::is_enum_v<E>
    void Add(std::string_view name, const E& at) {
        Add({name, Kind::Value, Value::Enum, nullptr, sizeof(E), EnumNames(at)}, &at);
    }
    void Add(std::string_view name, const SdLink& at) { Add({name, Kind::Link}, &at); }
    void Add(std::string_view name, const std::vector<SdLink>& at) { Add({name, Kind::Links}, &at); }
    template <class P>
    void Add(std::string_view name, const SdIn<P>& at) {
        Add({name, Kind::In, Value::None, &sd::PortTypeOf<P>}, &at);
    }
    template <class P>
    void Add(std::string_view name, const SdNeeded<P>& at) {
        Add({name, Kind::Needed, Value::None, &sd::PortTypeOf<P>}, &at);
    }
    template <class P>
    void Add(std::string_view name, const SdOut<P>& at) {
        Add({name, Kind::Out, Value::None, &sd::PortTypeOf<P>}, &at);
    }

  private:
    void Add(Field field, const void* at);

    const void* m_node;
    std::vector<Field>& m_fields;
};

#define SD_FIELD(f) list.Add(#f, f)
// Lists the fields of a shared base class that isn't a node class itself.
#define SD_FIELDS(Base, ...)                      \
    void ListFields(SdFieldList& list) override { \
        Base::ListFields(list);                   \
        REC_EACH(SD_FIELD, __VA_ARGS__);          \
    }
#define SD_NODE(Type, Base, ...)                                           \
    static inline const SdNodeClass& Class = SdNodeClass::Of<Type>(#Type); \
    SD_FIELDS(Base, __VA_ARGS__)

} // namespace sim
