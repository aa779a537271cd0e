#pragma once
#include <functional>
#include <memory>
#include <vector>

// Values that a session reads from the tables of its scene. Each session has its own, so any number of them run side by
// side on any threads. Whoever declares one says so, and that is all:
//     static inline PerScene<int32_t> WaitTime1{300}; // 300 until the scene's tables are loaded
// Everybody else uses it as the plain value that it is. Where a template or a loop wonders, *WaitTime1 is that value.
namespace lockstep {

// All of them, of one session.
class SceneValues {
  public:
    SceneValues(); // as they are declared

    // From now on the calling thread uses these, also when their session has ended; null: new ones. Returns those
    // before. Workers use what the thread that they help does.
    static std::shared_ptr<SceneValues> Enter(std::shared_ptr<SceneValues> values);

  private:
    template <class T>
    friend class PerScene;
    friend class SliceScheduler;
    using Value = std::shared_ptr<void>;
    static std::vector<std::function<Value()>>& Declared();
    static const Value* Here() { return t_here ? t_here : EnterNew(); }
    static const Value* EnterNew();

    static inline constinit thread_local const Value* t_here = nullptr; // the calling thread's
    std::vector<Value> m_values;                                        // in the order of their declarations
};

template <class T>
class PerScene {
  public:
    PerScene() : PerScene(T()) {}
    explicit PerScene(T start) : m_index(SceneValues::Declared().size()) {
        SceneValues::Declared().push_back([start] { return std::make_shared<T>(start); });
    }
    PerScene(const PerScene&) = delete;

    T& operator*() const { return *static_cast<T*>(SceneValues::Here()[m_index].get()); }
    T* operator->() const { return &**this; }
    operator const T&() const { return **this; }
    const T& operator=(T value) const { return **this = std::move(value); }

  private:
    const size_t m_index;
};

} // namespace lockstep
