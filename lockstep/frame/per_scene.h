#pragma once
#include <functional>
#include <memory>
#include <vector>

// Values that a session reads from its scene's tables. Each session has its own, so sessions can run in parallel on any
// threads. Only the declaration differs from that of a plain value:
//     static inline PerScene<int32_t> WaitTime1{300}; // 300 until the scene's tables are loaded
// Where the conversion to T doesn't apply (templates, range loops), write *WaitTime1.
namespace lockstep {

// All PerScene values of one session.
class SceneValues {
  public:
    SceneValues(); // with the declared initial values

    // Makes the calling thread use these values, and keeps them alive; null: new ones. Returns the previous ones.
    // Worker threads use those of the simulation thread.
    static std::shared_ptr<SceneValues> Enter(std::shared_ptr<SceneValues> values);

  private:
    template <class T>
    friend class PerScene;
    friend class SliceScheduler;
    using Value = std::shared_ptr<void>;
    static std::vector<std::function<Value()>>& Declared();
    static const Value* Current() { return t_current ? t_current : EnterNew(); }
    static const Value* EnterNew();

    static inline constinit thread_local const Value* t_current = nullptr; // of the calling thread
    std::vector<Value> m_values;                                           // in order of declaration
};

template <class T>
class PerScene {
  public:
    PerScene() : PerScene(T()) {}
    explicit PerScene(T start) : m_index(SceneValues::Declared().size()) {
        SceneValues::Declared().push_back([start] { return std::make_shared<T>(start); });
    }
    PerScene(const PerScene&) = delete;

    T& operator*() const { return *static_cast<T*>(SceneValues::Current()[m_index].get()); }
    T* operator->() const { return &**this; }
    operator const T&() const { return **this; }
    const T& operator=(T value) const { return **this = std::move(value); }

  private:
    const size_t m_index;
};

} // namespace lockstep
