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
struct StorageWorker {
    std::mutex Lock;
    std::condition_variable Changed;
    std::map<std::string, std::string, std::less<>> Cache; // an empty value is known to be missing
    std::deque<std::function<void(Credentials::Store&)>> Jobs;
    std::unique_ptr<Credentials::Store> Store = MakeDesktopStore();
    std::thread Worker;
    bool IsBusy = false, IsEnding = false;

    ~StorageWorker() {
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
StorageWorker& Storage() {
    static StorageWorker storage;
    return storage;
}

} // namespace

std::string Credentials::Get(std::string_view key) {
    StorageWorker& storage = Storage();
    std::unique_lock lock(storage.Lock);
    if (auto known = storage.Cache.find(key); known != storage.Cache.end()) return known->second;
    auto answer = std::make_shared<std::string>();
    storage.Add([answer, name = std::string(key)](Store& store) { *answer = store.Get(name); });
    storage.Wait(lock);
    return storage.Cache.emplace(key, *answer).first->second;
}

static void SetBy(void (Credentials::Store::*set)(const std::string&, const std::string&), std::string_view key,
                  std::string_view secret) {
    StorageWorker& storage = Storage();
    std::lock_guard lock(storage.Lock);
    std::string& known = storage.Cache[std::string(key)];
    known = secret;
    storage.Add(
        [set, name = std::string(key), secret = known](Credentials::Store& store) { (store.*set)(name, secret); });
}
void Credentials::Set(std::string_view key, std::string_view secret) { SetBy(&Store::Set, key, secret); }
void Credentials::SetForGuest(std::string_view key, std::string_view secret) {
    SetBy(&Store::SetForGuest, key, secret);
}

void Credentials::Delete(std::string_view key) {
    StorageWorker& storage = Storage();
    std::lock_guard lock(storage.Lock);
    storage.Cache[std::string(key)].clear();
    storage.Add([name = std::string(key)](Store& store) { store.Delete(name); });
}

void Credentials::Save() {
    std::unique_lock lock(Storage().Lock);
    Storage().Wait(lock);
}

bool Credentials::ArePermanent() {
    std::lock_guard lock(Storage().Lock);
    return Storage().Store != nullptr;
}

void Credentials::SetStore(std::unique_ptr<Store> store) {
    std::unique_lock lock(Storage().Lock);
    Storage().Wait(lock);
    Storage().Store = std::move(store);
    Storage().Cache.clear();
}

} // namespace engine
