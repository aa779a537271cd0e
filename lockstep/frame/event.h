#pragma once
#include <cstdint>
#include <memory>
#include <vector>

// Simulation events: objects raised during a tick and delivered to the view after it. They are output only, not part of
// the state.
namespace lockstep {

class SimGame;

enum class SimEventFlags : int32_t { None = 0, Synced = 1, Server = 2, Client = 4 };
constexpr SimEventFlags operator|(SimEventFlags a, SimEventFlags b) { return SimEventFlags(int(a) | int(b)); }
constexpr bool HasFlag(SimEventFlags flags, SimEventFlags flag) { return (int(flags) & int(flag)) != 0; }

class SimEventBase {
  public:
    SimEventBase(int32_t id, SimEventFlags flags) : Id(id), Flags(flags) {}
    virtual ~SimEventBase() = default;
    virtual int32_t GetHashCode() const { return Id; } // of type and payload, to find equal events of a tick
    virtual void OnReleased() {}

    SimEventBase* Next = nullptr; // in the list of raised events or in a free list
    int32_t Tick = 0;
    int32_t Id;
    SimEventFlags Flags;
    SimGame* Driver = nullptr; // the game that delivers the event; null before

    SimGame& Game() const; // InvalidCastError without a driver
};

// The raised events of a session in order, and a pool of event objects by type.
class EventQueue {
  public:
    using Factory = std::unique_ptr<SimEventBase> (*)();
    explicit EventQueue(std::vector<Factory> factories)
        : m_factories(std::move(factories)), m_free(m_factories.size()) {}

    SimEventBase* Acquire(int32_t id);
    void Release(SimEventBase* event);
    void Raise(SimEventBase* event); // appends
    SimEventBase* TakeAll();         // the raised events as a linked list, in order
    int Kinds() const { return int(m_factories.size()); }

  private:
    std::vector<Factory> m_factories;
    std::vector<SimEventBase*> m_free;
    std::vector<std::unique_ptr<SimEventBase>> m_all; // owns all event objects
    SimEventBase* m_first = nullptr;
    SimEventBase* m_last = nullptr;
};

} // namespace lockstep
