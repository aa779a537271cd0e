#pragma once
#include <memory>

#include "common/errors.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "common/type_name.h"
#include "engine/scene/object.h"

// Base classes of singletons. A plain one is created on first use and destroyed when the application closes:
//     class HttpManager : public Singleton<HttpManager> { ... };      HttpManager::Instance().Get(...)
// A persistent one is a component of the scene object "UGlobalGameObject", which survives scene changes:
//     class UIManager : public UGlobalSingleton<UIManager> { void Init() override; ... };
//     COMPONENT(UIManager, engine::Component)
// Main thread only.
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
    virtual void Init() {} // called once, right after construction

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

// The scene object of all persistent singletons, and the parent of other long-lived objects. Created on first use.
engine::Object& GlobalGameObject();
engine::Component& AddSingleton(const engine::ClassInfo& type); // to GlobalGameObject()
bool CanMakeSingletons(); // false once the game has quit and GlobalGameObject is destroyed

template <class T, bool IsMadeAtTheEnd = false>
class UGlobalSingleton : public engine::Component {
  public:
    static T* TryInstance() { // null: the game is quitting
        if (!Held() && (IsMadeAtTheEnd || CanMakeSingletons()))
            Held() = static_cast<T*>(&AddSingleton(engine::ClassOf<T>));
        return Held().Get();
    }
    static T& Instance() {
        if (T* instance = TryInstance()) return *instance;
        throw common::InvalidOperationError("The game is quitting.");
    }
    virtual void Init() {} // called when the component awakes

    void OnAwake() override { Init(); }
    void OnQuit() override { Held() = nullptr; }

  private:
    static engine::Ref<T>& Held() {
        static engine::Ref<T> held;
        return held;
    }
};

// A component with one current instance: a new one destroys the one before it.
template <class T>
class SingletonMono : public engine::Component {
  public:
    static inline engine::Ref<T> Instance;
    void OnAwake() override {
        if (Instance && Instance != static_cast<T*>(this)) Instance->Destroy();
        Instance = static_cast<T*>(this);
    }
};

// The framework's variants: with another error message for a second instance, and available while the game quits.
namespace Framework {

inline constexpr char SecondSingleton[] = "This {0} singleton instance is not null!";

template <class T>
using Singleton = client::Singleton<T, SecondSingleton>;
template <class T>
using UGlobalSingleton = client::UGlobalSingleton<T, true>;

} // namespace Framework
} // namespace client
