#pragma once
#include <atomic>
#include <string>
#include <string_view>
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"
#include "sim/model/core.h"

// What every node of a state graph is made of. A node class stands in its .cpp, in `namespace sim::nodes { namespace
// {`:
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
// The SD_NODE line lists the fields that a graph's file may name and enters the class into the closed list of classes
// that it may use; reading, copying and event keys all go by it. Fields beyond the line are a node's scratch space: a
// node keeps nothing from one run to the next, since peers run different numbers of copies. What must last goes into
// the graph's variables.
namespace lockstep {
struct HitRecord3D;
}
namespace sim {

struct StateDevInst;
struct SdContext;
struct SdNode;

// A value on its way between nodes. One node writes it, any number read it; before that it has the constant that the
// file gives, or zero. Every run starts from there.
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

// A list of one kind, or none yet. The lists belong to the port, so a producer fills them in place:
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
    std::vector<T>& Fill() { // empty, and of that kind from now on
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
// What a file's value is read as.
enum class SdValueKind : uint8_t { None, Int, Long, Bool, Text, Number, Vector2, Vector3, Enum, Key };
struct SdPortType {
    uint32_t Size, Align;
    bool IsList;
    SdValueKind Constant; // None: a file can't give one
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
// One object per kind of port: two ports fit when theirs is the same.
template <class P>
inline constexpr SdPortType PortTypeOf{sizeof(P), alignof(P), std::is_same_v<P, SdPortList>, ConstantOf<P>()};
[[noreturn]] void FailListKind();
} // namespace sd

// An input. Unwired, it reads as zero.
template <class P>
class SdIn {
  public:
    using Port = P;
    using T = typename P::Type;
    explicit operator bool() const { return m_port != nullptr; } // wired
    T Value() const { return m_port ? m_port->Value : T{}; }
    T Or(const T& unwired) const { return m_port ? m_port->Value : unwired; }
    // For entities: the other one for the null handle too.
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
    std::vector<T>* Get() const { // null: unwired, no list or one of another kind
        return m_port ? m_port->Get<T>() : nullptr;
    }
    template <class T>
    std::vector<T>* GetOnly() const { // null: unwired or no list; InvalidCastError for another kind
        std::vector<T>* list = Get<T>();
        if (!list && m_port && m_port->Holds != SdPortList::Kind::None) sd::FailListKind();
        return list;
    }

  private:
    SdPortList* m_port = nullptr;
};
// An input without which a graph is refused.
template <class P>
class SdNeeded : public SdIn<P> {};

// An output. Unwired, what is written is dropped: Count = found.size();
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
    SdPortList* operator->() const { return m_port; } // test first: if (Entities) ...

  private:
    SdPortList* m_port = nullptr;
};

// The flow to another node; nothing happens when there is none. Execute is for what runs within a node; what runs after
// it is returned by SdNode::Execute.
class SdLink {
  public:
    explicit operator bool() const { return m_node != nullptr; }
    void Execute(const SdContext& context) const {
        if (m_node) Run(*m_node, context);
    }
    // With all that follows the node. Throws when it never ends.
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

// Whom a chain runs for. Handed to every node.
struct SdContext {
    SdContext(Frame& frame, EntityHandle entity, const StateDevInst& inst);
    Frame& F;
    EntityHandle Entity; // whose graph runs: what nodes act on unless a port names another
    int32_t InstId;      // the graph instance on that entity
    int32_t Id;          // the graph
    int32_t KeyId;       // its place in the graph table
    int32_t CreatedAt;   // the tick at which the instance started
};

class SdFieldList;

struct SdNode {
    virtual ~SdNode() = default;
    // Once per graph, when it has been read: what a node prepares from its fields, for all copies.
    virtual void Init() {}
    // Does the node's own work and returns the link to what follows, `Next` as a rule.
    virtual SdLink Execute(const SdContext&) { return {}; }
    virtual void ListFields(SdFieldList&) {}
};
// Does something, then runs Next. A node that decides about Next overrides Execute instead.
struct SdAction : SdNode {
    SdLink Next;
    virtual void Do(const SdContext&) {}
    SdLink Execute(const SdContext& context) override {
        Do(context);
        return Next;
    }
    void ListFields(SdFieldList& list) override;
};
// Computes values; stands in the flow like an action.
struct SdValue : SdAction {};
// Where a chain begins. Raised through sim/graphs/sd_events.h.
struct SdEvent : SdAction {};
// Gives constants; never part of the flow.
struct SdDefinition : SdNode {};

// A class of nodes, known to files as "Vorlan.<Name>" or just by its name.
class SdNodeClass {
  public:
    struct Field {
        enum class Kind : uint8_t { Value, Link, Links, In, Needed, Out };
        std::string_view Name;
        Kind What;
        sd::SdValueKind Value{};              // of a plain field
        const sd::SdPortType* Port = nullptr; // of an input or output
        uint32_t Size = 0;                    // of an enumeration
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
    static const SdNodeClass* Find(std::string_view name); // null: there is no such class
    static std::vector<const SdNodeClass*> All();          // by name

    // The position of "Vorlan.<Name>" among the graph table's events; -1: not listed, so never raised.
    int32_t EventKey() const { return m_index < EventKeys.size() ? EventKeys[m_index] : -1; }
    static std::vector<int32_t> EventKeys; // of all classes; empty until the graph table is loaded
    static void FindEventKeys();           // when it is
    const Field* FindField(std::string_view name) const;

    std::string_view Name;
    uint32_t Size, Align;
    std::vector<Field> Fields;
    SdNode* (*Make)(void* at);
    SdNode* (*Copy)(void* at, const SdNode& from);

  private:
    SdNodeClass(std::string_view name, size_t size, size_t align, SdNode* (*make)(void*),
                SdNode* (*copy)(void*, const SdNode&));
    size_t m_index; // in EventKeys
};

// Takes a class's fields, in the order of its SD_NODE line.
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
// For a base that several node classes share and that is none itself.
#define SD_FIELDS(Base, ...)                      \
    void ListFields(SdFieldList& list) override { \
        Base::ListFields(list);                   \
        REC_EACH(SD_FIELD, __VA_ARGS__);          \
    }
#define SD_NODE(Type, Base, ...)                                           \
    static inline const SdNodeClass& Class = SdNodeClass::Of<Type>(#Type); \
    SD_FIELDS(Base, __VA_ARGS__)

} // namespace sim
