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

// The state of the simulation at one tick, and what all frames of a session share. Several frames live side by side
// (verified, predicted, snapshots); each is a function of the frames before it and of the tick's inputs.
namespace lockstep {

class AssetRegistry;
class EntityTemplate;
class NavEngine;
class PhysicsEngine3D;
class SimMap;
class SimulationSettings;
class SystemBase;

// What a session is started with, beside the game's own configuration.
struct LockstepSessionConfig {
    int PlayerCount = 22;
    int UpdateRate = 30;         // ticks per second
    int ChecksumInterval = 30;   // ticks; 0: never
    int RollbackWindow = 60;     // ticks that may be predicted ahead
    int InputDelay = 2;          // ticks between polling an input and using it
    int PredictionAge = 10;      // ticks after which a prediction starts anew although every input was right; 0: never
    bool HearsGuesses = true;    // events that aren't synced come with their predicted tick, else with the verified one
    int Threads = 1;             // for worker slices, the simulation thread included
    int MinParallelMicros = 100; // work that takes less wakes no workers
};

// Handlers of one system. A handler is left empty when the system has none.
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
    int RuntimeIndex = -1; // place in the session's list: its bit in the frame
    bool StartEnabled = true;
    SystemBase* Parent = nullptr;
    SignalHandlers Signals;

  protected:
    // Lets a handler name the game's own frame class: HandleAdded<Knapsack>([](Frame& f, EntityHandle e, Knapsack& k)
    // {...});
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
    // Runs before the component goes: it and its collections can still be read, and are freed here by their owner.
    template <class T, class Fn>
    void HandleRemoved(Fn fn) {
        Signals.Removed.emplace_back(
            ComponentId<T>, [fn](FrameCore& f, EntityHandle e, void* c) { fn(AnyFrame{f}, e, *static_cast<T*>(c)); });
    }
    void LogFailure(FrameCore& frame, EntityHandle entity, const std::exception& error) const;
};

// One per session, shared by all its frames. Games derive from it to add their own.
class FrameSharedContext {
  public:
    struct Settings {
        std::vector<std::unique_ptr<SystemBase>> Systems; // in the order of the tick
        std::shared_ptr<AssetRegistry> Assets;
        const SimMap* Map = nullptr;
        const SimulationSettings* Simulation = nullptr;
        LockstepSessionConfig Session;
        std::vector<EventQueue::Factory> Events;
        int32_t Seed = 0;
        uint32_t GlobalsBytes = 0; // of the game's own frame-global record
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
    std::vector<int32_t>& Scratch() { return m_scratch; } // of the system that runs now

    std::shared_ptr<SceneValues> Scene; // what the game's tables say; none until it has loaded them

    // The area around the local player in which predicted frames are computed in full. Radius 0: everywhere.
    FixedVector3 PredictionCenter;
    FixedNum PredictionRadius;

    // Handlers by component type, in system order.
    struct ComponentHandler {
        SystemBase* System;
        const SignalHandlers::Component* Handler;
    };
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

// The framework's half of the frame's globals.
struct CoreGlobals {
    int32_t Number;    // the tick; above 0 on every frame that systems see
    int32_t MapLoaded; // the map's entities were made
    AssetRef<SimMap> Map;
    BitSet22 PlayerLastConnectionState; // connected at the last check
    FixedNum DeltaTime;
    NavRegionMask NavMeshRegions;
    SessionRandom Rng;
    BitSet1024 Systems; // enabled, by runtime index
    RECORD(CoreGlobals, 401, Number, MapLoaded, Map, PlayerLastConnectionState, DeltaTime, NavMeshRegions, Rng, Systems)
};

// Join data of a player as the session delivered them.
struct RawPlayerData {
    int32_t ActorId = 0;
    std::vector<std::byte> Data;
};
using PlayerDataMap = std::map<int, std::shared_ptr<const RawPlayerData>>;

class FrameCore {
  public:
    // The game's frame adds its own steps in its constructor.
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
        ASSERT(!m_context.Slices().Working, "a slice draws from the frame's generator, not its entity's");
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
    // Materialises the template's components. ArgumentNullError for none.
    EntityHandle Create(const EntityTemplate* entityTemplate);
    bool Exists(EntityHandle e) const { return m_store.Exists(e); }
    // At once: handlers of the removed components run, which may destroy further entities. An entity that is destroyed
    // by a handler of its own goes when that removal is done.
    void Destroy(EntityHandle e);
    EntityHandle EntityAt(int index) const { return m_store.HandleAt(index); }
    int EntityCapacity() const { return m_store.Capacity(); }

    // Components. Pointers stay valid until the component goes.
    template <class T>
    bool Has(EntityHandle e) const {
        return Exists(e) && m_store.Has(ComponentId<T>, e.Index);
    }
    template <class T>
    T* TryGet(EntityHandle e) const {
        return Has<T>(e) ? m_store.DataOf<T>(e.Index) : nullptr;
    }
    template <class T>
    T& Get(EntityHandle e) const { // InvalidOperationError when it isn't there
        if (T* component = TryGet<T>(e)) return *component;
        FailMissing(ComponentId<T>, e);
    }
    // Simulation thread only. Added: whether the component was new.
    template <class T>
    bool Set(EntityHandle e, const T& value) {
        return SetComponent(ComponentId<T>, e, &value);
    }
    template <class T>
    T* Add(EntityHandle e) { // zeroed; the one that is there when there is one; null for a stale handle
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
    // The first entity with T, for components that a frame holds once; null: none.
    template <class T>
    T* Singleton() const {
        for (int w = 0; w < m_store.HighWords(); ++w)
            if (uint64_t bits = m_store.Row(ComponentId<T>)[w])
                return m_store.DataOf<T>(w * 64 + std::countr_zero(bits));
        return nullptr;
    }

    // for (auto [entity, avatar] : frame.All<Avatar>()): by entity index, never culled; the loop may add and destroy.
    template <class T>
    class Range;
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
    // Frees what is there, unless that was done already, and sets the reference to none.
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

    // What players did in this tick.
    std::span<const std::shared_ptr<const CommandBase>> PlayerCommands(PlayerSlot player) const;
    const PlayerTickInput* RawInput(int player) const; // null: none for this tick
    bool IsPlayerConnected(int player) const;
    int PlayerToActorId(int player) const; // -1: none
    PlayerSlot ActorIdToFirstPlayer(int actor) const;
    std::vector<PlayerSlot> ActorIdToAllPlayers(int actor) const;
    const PlayerDataMap& PlayerData() const { return *m_playerData; }

    // Systems. Enabling and disabling roll back with the frame.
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

    // Signals, raised to the systems that handle them, in order.
    template <class Member, class... Args>
    void Raise(Member SignalHandlers::*signal, Args&&... args) {
        for (const auto& system : m_context.Systems())
            if (system->Signals.*signal && SystemIsEnabledInHierarchy(*system))
                Guard(*system, [&] { (system->Signals.*signal)(*this, args...); });
    }

    // Events to the view: stamps the tick and queues it.
    void AddEvent(SimEventBase* event) {
        ASSERT(!m_context.Slices().Working, "a slice raises an event: it must push it");
        event->Tick = Number();
        m_context.Events().Raise(event);
    }

    // Predicted frames may leave out what is far from the local player; a verified frame never does.
    bool IsCulled(EntityHandle e) const;
    void SetPredictionArea(FixedVector3 center, FixedNum radius) { // for all frames of the session; 0: everywhere
        m_context.PredictionCenter = center;
        m_context.PredictionRadius = radius;
    }
    void SetPredictionArea(FixedVector2 center, FixedNum radius) { SetPredictionArea(FromXZ(center), radius); }
    bool InPredictionArea(FixedVector3 position) const;
    bool InPredictionArea(FixedVector2 ground) const { return InPredictionArea(FromXZ(ground)); }

    // One tick: number, inputs, player data, then every enabled system in order. Events stay queued.
    void Simulate(const TickInputs& inputs, bool predicted);
    // The first steps of a session: start hooks in order, then enabling.
    void Start();

    void CopyFrom(const FrameCore& other);
    // Over globals and all components; stores nothing.
    uint64_t Checksum();
    // What the session calls on every verified tick that its interval divides, in every kind of session. A game may
    // store the result in its globals.
    virtual uint64_t CalculateChecksum() { return Checksum(); }
    std::vector<std::byte> Serialize(); // compressed snapshot
    // DataError for anything unsound; use a scratch frame: what it held is gone either way.
    void Deserialize(std::span<const std::byte> snapshot);
    // The verified frame took over a snapshot: what the game keeps outside its frames is stale.
    virtual void OnResync() {}
    std::string DumpFrame();
    // The first field in which two frames differ, as "entity component.field: a | b"; empty: none.
    std::string FirstDifference(FrameCore& other);

    FrameStore& Store() const { return m_store; }

  protected:
    // The game's steps.
    virtual void SerializeGlobals(StateSerializer&) {}
    virtual void CheckState() {} // of a snapshot that was read: DataError for what never can be
    virtual void DumpGlobals(std::string&) {}
    virtual void CopyGame(const FrameCore&) {}
    virtual void SetPlayerInput(int /*player*/, std::span<const std::byte> /*input*/) {}
    // Decodes join data and keeps what the game needs of them; throws for data that can't be taken.
    virtual void TakePlayerData(int /*player*/, const RawPlayerData&) {}
    virtual void OnTickStart() {}                 // before the systems
    virtual void OnTickEnd() {}                   // after the last one
    virtual void OnEntityCreated(EntityHandle) {} // before it has any component
    std::byte* GameGlobals() const { return m_store.Block(1); }
    // A snapshot before it is compressed. Whoever makes one up can give it the right checksum: tests leave that out.
    std::vector<std::byte> WriteState();
    void ReadState(std::span<const std::byte> data, bool comparesChecksum = true);

    // Runs one step; an error is logged and the tick goes on, alike on every peer.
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
    // Removals whose handlers are running now, the outermost first.
    struct Removal {
        EntityHandle Entity;
        int Type;
        bool DestroyAfter;
    };
    std::vector<Removal> m_removals;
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
