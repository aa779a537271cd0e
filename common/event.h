#pragma once
#include <functional>
#include <list>
#include <memory>
#include <utility>

// An event: a list of handlers that its owner calls. Handlers may add and remove handlers, and even destroy the event,
// while it is raised: removed ones aren't called any more, new ones are called from the next time on.
namespace common {

class EventHandlers {
  public:
    virtual ~EventHandlers() = default;
    virtual void Remove(int id) = 0;
};

// A subscription of one handler to one event; may outlive both.
class Connection {
  public:
    Connection() = default;
    Connection(std::weak_ptr<EventHandlers> event, int id) : m_event(std::move(event)), m_id(id) {}
    void Disconnect() {
        if (auto event = m_event.lock()) event->Remove(m_id);
        m_event.reset();
    }

  private:
    std::weak_ptr<EventHandlers> m_event;
    int m_id = 0;
};

template <class... Args>
class Event {
  public:
    using Handler = std::function<void(Args...)>;

    Event() = default;
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;
    ~Event() { Clear(); }

    // owner: optional; RemoveOwner removes all handlers of an owner.
    Connection Add(Handler handler, const void* owner = nullptr) {
        if (!m_handlers) m_handlers = std::make_shared<Handlers>();
        return Connection(m_handlers, m_handlers->Add(std::move(handler), owner));
    }
    void RemoveOwner(const void* owner) {
        if (m_handlers) m_handlers->RemoveIf([owner](const Entry& entry) { return entry.Owner == owner; });
    }
    void Clear() {
        if (m_handlers) m_handlers->RemoveIf([](const Entry&) { return true; });
    }
    bool Empty() const { return !m_handlers || m_handlers->Count == 0; }

    void Raise(Args... args) const {
        if (std::shared_ptr<Handlers> handlers = m_handlers) handlers->Raise(args...);
    }

  private:
    struct Entry {
        int Id; // 0: removed
        const void* Owner;
        Handler Call;
    };
    struct Handlers final : EventHandlers {
        std::list<Entry> Entries;
        int LastId = 0;
        int Count = 0;
        int Raising = 0; // number of nested Raise calls; above 0, entries are only marked as removed

        int Add(Handler handler, const void* owner) {
            Entries.push_back({++LastId, owner, std::move(handler)});
            ++Count;
            return LastId;
        }
        void Remove(int id) override {
            RemoveIf([id](const Entry& entry) { return entry.Id == id; });
        }
        template <class Test>
        void RemoveIf(Test test) {
            for (Entry& entry : Entries)
                if (entry.Id != 0 && test(entry)) {
                    entry.Id = 0;
                    --Count;
                }
            Sweep();
        }
        void Sweep() {
            if (Raising > 0) return;
            std::list<Entry> removed; // destroyed at the end, as their destructors may call this event
            for (auto it = Entries.begin(); it != Entries.end();) {
                auto next = std::next(it);
                if (it->Id == 0) removed.splice(removed.end(), Entries, it);
                it = next;
            }
        }
        void Raise(Args&... args) {
            struct Depth {
                Handlers& Owner;
                explicit Depth(Handlers& owner) : Owner(owner) { ++Owner.Raising; }
                ~Depth() {
                    --Owner.Raising;
                    Owner.Sweep();
                }
            } depth(*this);
            int last = LastId;
            for (auto it = Entries.begin(); it != Entries.end() && it->Id <= last; ++it)
                if (it->Id != 0) it->Call(args...);
        }
    };

    std::shared_ptr<Handlers> m_handlers; // null until the first Add
};

} // namespace common
