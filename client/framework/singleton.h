#pragma once
#include <memory>

#include "common/errors.h"
#include "common/format.h"
#include "common/lasting.h"
#include "common/type_name.h"
#include "engine/scene/object.h"

// What a game has one of. A plain one is made when it is first asked for, and goes when the application closes:
//     class HttpManager : public Singleton<HttpManager> { ... };      HttpManager::Instance().Get(...)
// A lasting one is a component of the scene object "UGlobalGameObject", which survives every change of scene:
//     class UIManager : public UGlobalSingleton<UIManager> { void Init() override; ... };
//     COMPONENT(UIManager, engine::Component)
// For the main thread.
namespace client {

struct SingletonException : common::Error {
    using Error::Error;
};
inline constexpr char SecondSingleton[] = "This{0}Singleton Instance is not null !!!!!";

template <class T, const char* Refusal = SecondSingleton>
class Singleton {
  public:
    static T& Instance() {
        if (!Held()) {
            auto made = std::make_unique<T>();
            made->Init();
            Held() = std::move(made);
        }
        return *Held();
    }
    Singleton(const Singleton&) = delete;
    virtual ~Singleton() = default;
    virtual void Init() {} // once, right after it was made

  protected:
    Singleton() {
        if (Held()) throw SingletonException(common::Format(Refusal, common::TypeName<T>()));
    }

  private:
    static std::unique_ptr<T>& Held() {
        static auto& held = common::PerGame<std::unique_ptr<T>>();
        return held;
    }
};

// The object of all persistent singletons: found, or made. Long-lived helper objects stand below it, too.
engine::Object& GlobalGameObject();
engine::Component& AddSingleton(const engine::ClassInfo& type); // to it
bool CanMakeSingletons();                                       // false once the game has quit and that object is gone

template <class T, bool IsMadeAtTheEnd = false>
class UGlobalSingleton : public engine::Component {
  public:
    static T* TryInstance() { // null: the game ends
        if (!Held() && (IsMadeAtTheEnd || CanMakeSingletons()))
            Held() = static_cast<T*>(&AddSingleton(engine::ClassOf<T>));
        return Held().Get();
    }
    static T& Instance() {
        if (T* instance = TryInstance()) return *instance;
        throw common::InvalidOperationError("The game ends.");
    }
    virtual void Init() {} // when the component wakes

    void OnAwake() override { Init(); }
    void OnQuit() override { Held() = nullptr; }

  private:
    static engine::Ref<T>& Held() {
        static engine::Ref<T> held;
        return held;
    }
};

// A component of which the newest one counts: it destroys the one before it.
template <class T>
class SingletonMono : public engine::Component {
  public:
    static inline engine::Ref<T> Instance;
    void OnAwake() override {
        if (Instance && Instance != static_cast<T*>(this)) Instance->Destroy();
        Instance = static_cast<T*>(this);
    }
};

// The framework's own: they refuse a second one in other words, and are there while the game ends.
namespace Framework {

inline constexpr char SecondSingleton[] = "This {0} singleton instance is not null!";

template <class T>
using Singleton = client::Singleton<T, SecondSingleton>;
template <class T>
using UGlobalSingleton = client::UGlobalSingleton<T, true>;

} // namespace Framework
} // namespace client
