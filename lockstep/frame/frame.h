#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "lockstep/frame/components.h"
#include "lockstep/frame/event.h"
#include "lockstep/frame/input.h"
#include "lockstep/frame/per_scene.h"
#include "lockstep/frame/random.h"
#include "lockstep/frame/slices.h"
#include "lockstep/frame/store.h"

// FrameCore: the state of the simulation at one tick. FrameSharedContext: what all frames of a session share. A session
// has several frames (verified, predicted, snapshots); each follows from the frame before it and the tick's inputs
// alone.
namespace lockstep {

class AssetRegistry;
class EntityTemplate;
class NavEngine;
class PhysicsEngine3D;
class SimMap;
class SimulationSettings;
class SystemBase;

// Settings of a session, apart from the game's own configuration.
struct LockstepSessionConfig {
    int PlayerCount = 22;
    int UpdateRate = 30;             // tick rate, per second
    int ChecksumInterval = 30;       // ticks between two checksums; 0: none
    int RollbackWindow = 60;         // ticks by which a prediction may be ahead of the verified frame
    int InputDelay = 2;              // ticks between polling an input and simulating it
    int PredictionAge = 10;          // ticks after which a prediction restarts even without a misprediction; 0: never
    bool DeliversPredictions = true; // predicted ticks deliver unsynced events; false: only those with a FeedbackKey
    int Threads = 1;                 // for worker slices, including the simulation thread
    int MinParallelMicros = 100;     // microseconds; shorter work runs on the simulation thread alone
};

// The signal handlers of a system; empty: not handled.
struct SignalHandlers {
    using Component = std::function<void(FrameCore&, EntityHandle, void* component)>;
    std::vector<std::pair<int, Component>> Added, Removed; // by component type
    std::function<void(FrameCore&, PlayerSlot)> PlayerDataSet, PlayerConnected, PlayerDisconnected;
    std::function<void(FrameCore&)> MapChanged;
    std::function<void(FrameCore&, EntityHandle)> EntityMaterialized;
    std::function<void(FrameCore&, EntityHandle, FixedVector3 waypoint, int flags, bool& resetAgent)> WaypointReached;
    std::function<void(FrameCore&, EntityHandle, bool& resetAgent)> SearchFailed;
    std::function<void(FrameCore&, EntityHandle, FixedVector2 direction)> MoveAgent;
};

class SystemBase {
  public:
    explicit SystemBase(std::string_view name) : Name(name) {}
    virtual ~SystemBase() = default;
    virtual void OnInit(FrameCore&) {} // once per session, before the first tick
    virtual void OnEnabled(FrameCore&) {}
    virtual void OnDisabled(FrameCore&) {}
    virtual void Run(FrameCore&) {} // one tick

    std::string_view Name;
    int RuntimeIndex = -1; // index in the session's list of systems, and of its bit in CoreGlobals::Systems
    bool StartEnabled = true;
    SystemBase* Parent = nullptr;
    SignalHandlers Signals;

  protected:
    // Converts to the game's frame class, so that handlers can take it: HandleAdded<Knapsack>([](Frame& f, EntityHandle
    // e, Knapsack& k) {...});
    struct AnyFrame {
        FrameCore& Core;
        template <class F>
        operator F&() const {
            return static_cast<F&>(Core);
        }
    };
    template <class T, class Fn>
    void HandleAdded(Fn fn) {
        Signals.Added.emplace_back(
            ComponentId<T>, [fn](FrameCore& f, EntityHandle e, void* c) { fn(AnyFrame{f}, e, *static_cast<T*>(c)); });
    }
    // Runs before the component is removed. The handler can still read it, and must free its collections.
    template <class T, class Fn>
    void HandleRemoved(Fn fn) {
        Signals.Removed.emplace_back(
            ComponentId<T>, [fn](FrameCore& f, EntityHandle e, void* c) { fn(AnyFrame{f}, e, *static_cast<T*>(c)); });
    }
    void LogFailure(FrameCore& frame, EntityHandle entity, const std::exception& error) const;
};

// What the frames of a session share; one per session. Games derive from it.
class FrameSharedContext {
  public:
    struct Settings {
        std::vector<std::unique_ptr<SystemBase>> Systems; // in execution order
        std::shared_ptr<AssetRegistry> Assets;
        const SimMap* Map = nullptr;
        const SimulationSettings* Simulation = nullptr;
        LockstepSessionConfig Session;
        std::vector<EventQueue::Factory> Events;
        int32_t Seed = 0;
        uint32_t GlobalsBytes = 0; // size of the game's frame-global record
    };
    explicit FrameSharedContext(Settings settings);
    virtual ~FrameSharedContext();

    std::span<const std::unique_ptr<SystemBase>> Systems() const { return m_settings.Systems; }
    const Settings& Config() const { return m_settings; }
    AssetRegistry& Assets() const { return *m_settings.Assets; }
    EventQueue& Events() { return m_events; }
    SliceScheduler& Slices() { return m_slices; }
    PhysicsEngine3D& Physics() { return *m_physics; }
    NavEngine& Navigation() { return *m_navigation; }
    CommandFactories& Commands() { return m_commands; }
    std::vector<int32_t>& Scratch() { return m_scratch; } // temporary memory for the running system

    std::shared_ptr<SceneValues> Scene; // values from the game's tables; null until they are loaded

    // The area around the local player that predicted frames simulate; entities outside are culled. Radius 0:
    // everywhere.
    FixedVector3 PredictionCenter;
    FixedNum PredictionRadius;

    struct ComponentHandler {
        SystemBase* System;
        const SignalHandlers::Component* Handler;
    };
    // The handlers for added and removed components of a type, in the order of the systems.
    const std::vector<ComponentHandler>& Added(int type) const { return m_added[size_t(type)]; }
    const std::vector<ComponentHandler>& Removed(int type) const { return m_removed[size_t(type)]; }

  private:
    Settings m_settings;
    SliceScheduler m_slices;
    EventQueue m_events;
    CommandFactories m_commands;
    std::unique_ptr<PhysicsEngine3D> m_physics;
    std::unique_ptr<NavEngine> m_navigation;
    std::vector<int32_t> m_scratch;
    std::vector<ComponentHandler> m_added[MaxComponentTypes], m_removed[MaxComponentTypes];
};

// The framework's part of the frame's globals.
struct CoreGlobals {
    int32_t Number;    // the tick; at least 1 while systems run
    int32_t MapLoaded; // 1 once the map's entities were created
    AssetRef<SimMap> Map;
    BitSet22 PlayerLastConnectionState; // players that were connected in the last tick
    FixedNum DeltaTime;                 // seconds per tick
    NavRegionMask NavMeshRegions;
    SessionRandom Rng;
    BitSet1024 Systems; // enabled systems, by RuntimeIndex
    RECORD(CoreGlobals, 401, Number, MapLoaded, Map, PlayerLastConnectionState, DeltaTime, NavMeshRegions, Rng, Systems)
};

// Join data of a player. Data is as received: the game's data, then the 4 bytes of ActorId.
struct RawPlayerData {
    int32_t ActorId = 0;
    std::vector<std::byte> Data;
};
using PlayerDataMap = std::map<int, std::shared_ptr<const RawPlayerData>>;

class FrameCore {
  public:
    explicit FrameCore(FrameSharedContext& context);
    virtual ~FrameCore();
    FrameCore(const FrameCore&) = delete;
    FrameCore& operator=(const FrameCore&) = delete;

    int32_t Number() const { return Core().Number; }
    FixedNum DeltaTime() const { return Core().DeltaTime; } // seconds per tick
    int PlayerCount() const { return m_context.Config().Session.PlayerCount; }
    int UpdateRate() const { return m_context.Config().Session.UpdateRate; }
    bool IsPredicted() const { return m_predicted; }
    bool IsVerified() const { return !m_predicted; }
    const SimMap* Map() const { return m_context.Config().Map; }
    const SimulationSettings* Settings() const { return m_context.Config().Simulation; }
    FrameSharedContext& Context() const { return m_context; }
    AssetRegistry& Assets() const { return m_context.Assets(); }
    SessionRandom& Rng() { // simulation thread only
        ASSERT(!m_context.Slices().Working, "a slice uses the frame's random generator instead of its entity's");
        return Core().Rng;
    }
    CoreGlobals& Core() const { return *reinterpret_cast<CoreGlobals*>(m_store.Block(0)); }

    // Entities.
    EntityHandle Create() {
        ASSERT(!m_context.Slices().Working, "a slice creates an entity");
        EntityHandle e = m_store.Create();
        OnEntityCreated(e);
        return e;
    }
    // Creates an entity with the template's components. ArgumentNullError for null.
    EntityHandle Create(const EntityTemplate* entityTemplate);
    bool Exists(EntityHandle e) const { return m_store.Exists(e); }
    // Destroys the entity at once. Handlers of its components run, and may destroy further entities. An entity whose
    // component is being removed is destroyed after that removal.
    void Destroy(EntityHandle e);
    EntityHandle EntityAt(int index) const { return m_store.HandleAt(index); }
    int EntityCapacity() const { return m_store.Capacity(); }

    // Components. Pointers are valid until the component is removed.
    template <class T>
    bool Has(EntityHandle e) const {
        return Exists(e) && m_store.Has(ComponentId<T>, e.Index);
    }
    template <class T>
    T* TryGet(EntityHandle e) const {
        return Has<T>(e) ? m_store.DataOf<T>(e.Index) : nullptr;
    }
    template <class T>
    T& Get(EntityHandle e) const { // InvalidOperationError without the component
        if (T* component = TryGet<T>(e)) return *component;
        FailMissing(ComponentId<T>, e);
    }
    // Adds or replaces a component; true: added. Simulation thread only.
    template <class T>
    bool Set(EntityHandle e, const T& value) {
        return SetComponent(ComponentId<T>, e, &value);
    }
    template <class T>
    T* Add(EntityHandle e) { // returns the existing component or a new, zeroed one; null for a destroyed entity
        if (!Has<T>(e)) SetComponent(ComponentId<T>, e, nullptr);
        return TryGet<T>(e);
    }
    template <class T>
    bool Remove(EntityHandle e) {
        return RemoveComponent(ComponentId<T>, e);
    }
    bool SetComponent(int type, EntityHandle e, const void* value);
    bool RemoveComponent(int type, EntityHandle e);
    template <class T>
    int CountOf() const {
        return m_store.CountOf(ComponentId<T>);
    }
    // The first component of a type, for those that a frame has once; null: none.
    template <class T>
    T* Singleton() const {
        for (int w = 0; w < m_store.HighWords(); ++w)
            if (uint64_t bits = m_store.Row(ComponentId<T>)[w])
                return m_store.DataOf<T>(w * 64 + std::countr_zero(bits));
        return nullptr;
    }

    template <class T>
    class Range;
    // All entities with T, by index, without culling: for (auto [entity, avatar] : frame.All<Avatar>()). The loop may
    // create and destroy entities.
    template <class T>
    Range<T> All() const {
        return Range<T>(m_store);
    }
    // Every entity, by index.
    template <class Fn>
    void ForEachEntity(Fn&& f) const {
        for (int i = 0; i < m_store.HighWords() * 64; ++i)
            if (m_store.IsAlive(i)) f(m_store.HandleAt(i));
    }

    // Collections on the heap.
    FrameHeap& Heap() const { return m_store.Heap(); }
    template <class T>
    FrameList<T> Resolve(FrameListRef<T> ref) const {
        return FrameList<T>(&m_store.Heap(), ref.Ptr);
    }
    template <class K, class V>
    FrameDictionary<K, V> Resolve(FrameDictionaryRef<K, V> ref) const {
        return FrameDictionary<K, V>(&m_store.Heap(), ref.Ptr);
    }
    template <class T>
    FrameListRef<T> AllocateList(int capacity = 8) {
        return {FrameList<T>::Allocate(m_store.Heap(), capacity)};
    }
    template <class K, class V>
    FrameDictionaryRef<K, V> AllocateDictionary(int capacity = 8) {
        return {FrameDictionary<K, V>::Allocate(m_store.Heap(), capacity)};
    }
    template <class T>
    void Allocate(FrameListRef<T>& ref, int capacity = 8) {
        ref = AllocateList<T>(capacity);
    }
    template <class K, class V>
    void Allocate(FrameDictionaryRef<K, V>& ref, int capacity = 8) {
        ref = AllocateDictionary<K, V>(capacity);
    }
    // Frees the collection, unless it was freed already, and clears the reference.
    template <class T>
    void Free(FrameListRef<T>& ref) {
        if (detail::IsLive<FrameListHeader>(m_store.Heap(), ref.Ptr)) FrameList<T>::Free(m_store.Heap(), ref.Ptr);
        ref = {};
    }
    template <class K, class V>
    void Free(FrameDictionaryRef<K, V>& ref) {
        if (detail::IsLive<FrameDictionaryHeader>(m_store.Heap(), ref.Ptr))
            FrameDictionary<K, V>::Free(m_store.Heap(), ref.Ptr);
        ref = {};
    }

    // The players' inputs of this tick.
    std::span<const std::shared_ptr<const CommandBase>> PlayerCommands(PlayerSlot player) const;
    const PlayerTickInput* RawInput(int player) const; // null: outside Simulate, or no such player
    bool IsPlayerConnected(int player) const;
    int PlayerToActorId(int player) const; // -1: unknown
    PlayerSlot ActorIdToFirstPlayer(int actor) const;
    std::vector<PlayerSlot> ActorIdToAllPlayers(int actor) const;
    const PlayerDataMap& PlayerData() const { return *m_playerData; }

    // Systems. Whether a system is enabled is part of the frame, so it is rolled back, too.
    template <class S>
    S* FindSystem() const {
        for (const auto& system : m_context.Systems())
            if (auto* found = dynamic_cast<S*>(system.get())) return found;
        return nullptr;
    }
    bool SystemIsEnabledSelf(const SystemBase& s) const { return Core().Systems.IsSet(s.RuntimeIndex); }
    bool SystemIsEnabledInHierarchy(const SystemBase& s) const;
    void SystemEnable(SystemBase& s);
    void SystemDisable(SystemBase& s);

    // Calls the handlers of a signal, in the order of the systems.
    template <class Member, class... Args>
    void Raise(Member SignalHandlers::* signal, Args&&... args) {
        for (const auto& system : m_context.Systems())
            if (system->Signals.*signal && SystemIsEnabledInHierarchy(*system))
                Guard(*system, [&] { (system->Signals.*signal)(*this, args...); });
    }

    // Queues an event for the view.
    void AddEvent(SimEventBase* event) {
        ASSERT(!m_context.Slices().Working, "a slice raises an event, which isn't thread-safe");
        event->Tick = Number();
        m_context.Events().Raise(event);
    }

    // Culling: predicted frames skip entities outside the prediction area, verified frames never do.
    bool IsCulled(EntityHandle e) const;
    // Applies to all frames of the session. Radius 0: everywhere.
    void SetPredictionArea(FixedVector3 center, FixedNum radius) {
        m_context.PredictionCenter = center;
        m_context.PredictionRadius = radius;
    }
    void SetPredictionArea(FixedVector2 center, FixedNum radius) { SetPredictionArea(FromXZ(center), radius); }
    bool InPredictionArea(FixedVector3 position) const;
    bool InPredictionArea(FixedVector2 ground) const { return InPredictionArea(FromXZ(ground)); }

    // Simulates one tick: join data, inputs, then every enabled system in order. Events stay queued.
    void Simulate(const TickInputs& inputs, bool predicted);
    // Starts the systems of a new session: OnInit of all, then OnEnabled.
    void Start();

    void CopyFrom(const FrameCore& other);
    // A hash of globals and components. Changes nothing.
    uint64_t Checksum();
    // Called by the session on the verified frame at every checksum tick. A game may store the result in its globals.
    virtual uint64_t CalculateChecksum() { return Checksum(); }
    std::vector<std::byte> Serialize(); // compressed snapshot
    // DataError for invalid data. The old state is lost even then, so use a temporary frame.
    void Deserialize(std::span<const std::byte> snapshot);
    // Called after a snapshot replaced the verified frame: the game resets caches that it keeps outside the frame.
    virtual void OnResync() {}
    std::string DumpFrame(); // every field as a line of text, to find the cause of a desync
    // The first field in which two frames differ, as "entity component.field: a | b"; empty: none.
    std::string FirstDifference(FrameCore& other);

    FrameStore& Store() const { return m_store; }

  protected:
    // Implemented by the game.
    virtual void SerializeGlobals(StateSerializer&) {}
    virtual void CheckState() {} // validates a snapshot that was read; DataError for an impossible state
    virtual void DumpGlobals(std::string&) {}
    virtual void CopyGame(const FrameCore&) {}
    virtual void SetPlayerInput(int /*player*/, std::span<const std::byte> /*input*/) {}
    // Decodes a player's join data; throws if they are invalid.
    virtual void DecodePlayerData(int /*player*/, const RawPlayerData&) {}
    virtual void OnTickStart() {}                 // before the systems
    virtual void OnTickEnd() {}                   // after the systems
    virtual void OnEntityCreated(EntityHandle) {} // before it has components
    std::byte* GameGlobals() const { return m_store.Block(1); }
    // The uncompressed snapshot. Tests skip the comparison of its checksum to load states that they changed.
    std::vector<std::byte> WriteState();
    void ReadState(std::span<const std::byte> data, bool comparesChecksum = true);

    // Runs a step of a system. An exception is logged, and the tick continues, as on every other peer.
    template <class Fn>
    void Guard(const SystemBase& system, Fn&& step) {
        try {
            step();
        } catch (const std::exception& error) {
            LogFailure(system, error);
        }
    }

  private:
    [[noreturn]] void FailMissing(int type, EntityHandle e) const;
    void LogFailure(const SystemBase& system, const std::exception& error) const;
    void UpdatePlayerData();
    void SerializeState(StateSerializer& s);

    FrameSharedContext& m_context;
    mutable FrameStore m_store;
    struct Removal {
        EntityHandle Entity;
        int Type;
        bool DestroyAfter;
    };
    std::vector<Removal> m_removals; // whose handlers are running, outermost first
    std::shared_ptr<const PlayerDataMap> m_playerData = std::make_shared<PlayerDataMap>();
    const TickInputs* m_inputs = nullptr;
    bool m_predicted = false;
};

template <class T>
class FrameCore::Range {
  public:
    struct Item {
        EntityHandle Entity;
        T* Component;
    };
    struct End {};
    class Iterator {
      public:
        explicit Iterator(FrameStore& store) : m_store(store) { Next(); }
        Item operator*() const { return {m_store.HandleAt(m_index), m_store.template DataOf<T>(m_index)}; }
        Iterator& operator++() {
            Next();
            return *this;
        }
        bool operator!=(End) const { return m_index < m_store.Capacity(); }

      private:
        void Next() {
            const uint64_t* row = m_store.Row(ComponentId<T>);
            for (++m_index; m_index < m_store.HighWords() * 64; m_index = (m_index / 64 + 1) * 64)
                if (uint64_t bits = row[m_index / 64] >> (m_index & 63)) {
                    m_index += std::countr_zero(bits);
                    return;
                }
            m_index = m_store.Capacity();
        }
        FrameStore& m_store;
        int m_index = -1;
    };
    explicit Range(FrameStore& store) : m_store(store) {}
    Iterator begin() const { return Iterator(m_store); }
    End end() const { return {}; }

  private:
    FrameStore& m_store;
};

} // namespace lockstep
