#include "engine/app/credentials.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

#include "common/log.h"
#include "engine/app/guest_store.h"

namespace engine {
namespace {

// Accesses the system's storage on a worker thread, since it may block while the player is asked for a password. Values
// are cached: only the first read of a key waits.
struct Keeper {
    std::mutex Lock;
    std::condition_variable Changed;
    std::map<std::string, std::string, std::less<>> Known; // cache; an empty value is known to be missing
    std::deque<std::function<void(Credentials::Store&)>> Jobs;
    std::unique_ptr<Credentials::Store> Store = MakeDesktopStore();
    std::thread Worker;
    bool IsBusy = false, IsEnding = false;

    ~Keeper() {
        {
            std::unique_lock lock(Lock);
            Wait(lock);
            IsEnding = true;
        }
        Changed.notify_all();
        if (Worker.joinable()) Worker.join();
    }
    void Add(std::function<void(Credentials::Store&)> job) { // to be called with the lock held
        if (!Store) return;
        Jobs.push_back(std::move(job));
        if (!Worker.joinable()) Worker = std::thread([this] { Work(); });
        Changed.notify_all();
    }
    void Work() {
        std::unique_lock lock(Lock);
        while (true) {
            Changed.wait(lock, [this] { return !Jobs.empty() || IsEnding; });
            if (Jobs.empty()) return;
            auto job = std::move(Jobs.front());
            Jobs.pop_front();
            IsBusy = true;
            Credentials::Store* store = Store.get();
            lock.unlock();
            bool isGone = false;
            try {
                job(*store);
            } catch (const std::exception& error) {
                isGone = true;
                common::SimLog::Warn("Logins last until the program ends: {0}", error.what());
            }
            lock.lock();
            IsBusy = false;
            if (isGone) {
                Store.reset();
                Jobs.clear();
            }
            Changed.notify_all();
        }
    }
    void Wait(std::unique_lock<std::mutex>& lock) {
        Changed.wait(lock, [this] { return Jobs.empty() && !IsBusy; });
    }
};
Keeper& TheKeeper() {
    static Keeper keeper;
    return keeper;
}

} // namespace

std::string Credentials::Get(std::string_view key) {
    Keeper& keeper = TheKeeper();
    std::unique_lock lock(keeper.Lock);
    if (auto known = keeper.Known.find(key); known != keeper.Known.end()) return known->second;
    auto answer = std::make_shared<std::string>();
    keeper.Add([answer, name = std::string(key)](Store& store) { *answer = store.Get(name); });
    keeper.Wait(lock);
    return keeper.Known.emplace(key, *answer).first->second;
}

static void SetBy(void (Credentials::Store::*set)(const std::string&, const std::string&), std::string_view key,
                  std::string_view secret) {
    Keeper& keeper = TheKeeper();
    std::lock_guard lock(keeper.Lock);
    std::string& known = keeper.Known[std::string(key)];
    known = secret;
    keeper.Add(
        [set, name = std::string(key), secret = known](Credentials::Store& store) { (store.*set)(name, secret); });
}
void Credentials::Set(std::string_view key, std::string_view secret) { SetBy(&Store::Set, key, secret); }
void Credentials::SetForGuest(std::string_view key, std::string_view secret) {
    SetBy(&Store::SetForGuest, key, secret);
}

void Credentials::Delete(std::string_view key) {
    Keeper& keeper = TheKeeper();
    std::lock_guard lock(keeper.Lock);
    keeper.Known[std::string(key)].clear();
    keeper.Add([name = std::string(key)](Store& store) { store.Delete(name); });
}

void Credentials::Save() {
    std::unique_lock lock(TheKeeper().Lock);
    TheKeeper().Wait(lock);
}

bool Credentials::ArePermanent() {
    std::lock_guard lock(TheKeeper().Lock);
    return TheKeeper().Store != nullptr;
}

void Credentials::SetStore(std::unique_ptr<Store> store) {
    std::unique_lock lock(TheKeeper().Lock);
    TheKeeper().Wait(lock);
    TheKeeper().Store = std::move(store);
    TheKeeper().Known.clear();
}

} // namespace engine
