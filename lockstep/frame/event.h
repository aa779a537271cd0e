#pragma once
#include <cstdint>
#include <memory>
#include <vector>

// What the simulation tells the view: objects raised during a tick and delivered after it. Output only, never state.
namespace lockstep {

class SimGame;

enum class SimEventFlags : int32_t { None = 0, Synced = 1, Server = 2, Client = 4 };
constexpr SimEventFlags operator|(SimEventFlags a, SimEventFlags b) { return SimEventFlags(int(a) | int(b)); }
constexpr bool HasFlag(SimEventFlags flags, SimEventFlags flag) { return (int(flags) & int(flag)) != 0; }

class SimEventBase {
  public:
    SimEventBase(int32_t id, SimEventFlags flags) : Id(id), Flags(flags) {}
    virtual ~SimEventBase() = default;
    virtual int32_t GetHashCode() const { return Id; } // kind and payload: tells equal events of one tick
    virtual void OnReleased() {}

    SimEventBase* Next = nullptr; // on the list of raised events or on a free list
    int32_t Tick = 0;
    int32_t Id;
    SimEventFlags Flags;
    SimGame* Driver = nullptr; // set just before delivery

    SimGame& Game() const; // InvalidCastError without a driver
};

// The raised events of a session in order, and free objects by kind: raising allocates nothing once warm.
class EventQueue {
  public:
    using Factory = std::unique_ptr<SimEventBase> (*)();
    explicit EventQueue(std::vector<Factory> factories)
        : m_factories(std::move(factories)), m_free(m_factories.size()) {}

    SimEventBase* Acquire(int32_t id);
    void Release(SimEventBase* event);
    void Raise(SimEventBase* event); // appends
    SimEventBase* TakeAll();         // the raised ones, linked in order
    int Kinds() const { return int(m_factories.size()); }

  private:
    std::vector<Factory> m_factories;
    std::vector<SimEventBase*> m_free;
    std::vector<std::unique_ptr<SimEventBase>> m_all; // owns every object ever made
    SimEventBase* m_first = nullptr;
    SimEventBase* m_last = nullptr;
};

} // namespace lockstep
