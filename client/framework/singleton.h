#pragma once
#include <memory>
#include <string>

#include "common/errors.h"
#include "common/format.h"
#include "common/type_name.h"
#include "engine/scene/object.h"

// The two families of singletons. A plain one is made when it is first asked for:
//     class HttpManager : public Framework::Singleton<HttpManager> { ... };      HttpManager::Instance().Get(...)
// A persistent one is a component of the scene object "UGlobalGameObject", which survives every change of scene:
//     class UIManager : public UGlobalSingleton<UIManager> { void Init() override; ... };
//     COMPONENT(UIManager, engine::Component)
// For the main thread.
namespace client {

struct SingletonException : common::Error {
    using Error::Error;
};

template <class T>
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
        if (Held())
            throw SingletonException("This" + std::string(common::TypeName<T>()) +
                                     "Singleton Instance is not null !!!!!");
    }

  private:
    static std::unique_ptr<T>& Held() {
        static std::unique_ptr<T> held;
        return held;
    }
};

// The object of all persistent singletons: found, or made. Long-lived helper objects stand below it, too.
engine::Object& GlobalGameObject();
engine::Component& AddSingleton(const engine::ClassInfo& type); // to it
bool CanMakeSingletons();                                       // false once the game has quit and that object is gone

template <class T>
class UGlobalSingleton : public engine::Component {
  public:
    static T* TryInstance() { // null: the game ends
        if (!Held() && CanMakeSingletons()) Held() = static_cast<T*>(&AddSingleton(engine::ClassOf<T>));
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

namespace Framework {

struct SingletonException : common::Error {
    using Error::Error;
};

template <class T>
class Singleton {
  public:
    static T& Instance() {
        if (!Held()) Held() = std::make_unique<T>();
        return *Held();
    }
    Singleton(const Singleton&) = delete;

  protected:
    Singleton() {
        if (Held())
            throw SingletonException(common::Format("This {0} singleton instance is not null!", common::TypeName<T>()));
    }

  private:
    static std::unique_ptr<T>& Held() {
        static std::unique_ptr<T> held;
        return held;
    }
};

template <class T>
class UGlobalSingleton : public engine::Component {
  public:
    static T& Instance() {
        if (!Held()) Held() = static_cast<T*>(&AddSingleton(engine::ClassOf<T>));
        return *Held();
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

} // namespace Framework
} // namespace client
