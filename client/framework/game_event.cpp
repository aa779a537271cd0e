#include "client/framework/game_event.h"

#include <algorithm>
#include <map>
#include <memory>

#include "client/framework/logger_manager.h"
#include "common/errors.h"
#include "engine/script/bind.h"

namespace client::GameEvent {

std::function<void(std::string_view, const Args&)> ToScripts;

namespace {

struct Registration {
    int Number;
    Handler Call;
};
using Handlers = std::vector<Registration>;
struct Owner {
    const void* Object;
    std::shared_ptr<Handlers> List = std::make_shared<Handlers>(); // shared: stays alive while its handlers run
};

std::map<std::string, std::vector<Owner>, std::less<>>& Events() {
    static std::map<std::string, std::vector<Owner>, std::less<>> events;
    return events;
}
Owner* Find(std::vector<Owner>& owners, const void* object) {
    auto found = std::ranges::find(owners, object, &Owner::Object);
    return found == owners.end() ? nullptr : &*found;
}

} // namespace

int RegEvent(std::string_view name, const void* object, Handler handler) {
    static int last = 0;
    auto found = Events().find(name);
    if (found == Events().end()) found = Events().emplace(name, std::vector<Owner>()).first;
    Owner* owner = Find(found->second, object);
    if (!owner) owner = &found->second.emplace_back(Owner{object});
    owner->List->push_back({++last, std::move(handler)});
    return last;
}

void UnRegEvent(std::string_view name, const void* object, int handler) {
    auto found = Events().find(name);
    Owner* owner = found == Events().end() ? nullptr : Find(found->second, object);
    if (owner) std::erase_if(*owner->List, [handler](const Registration& each) { return each.Number == handler; });
}

void UnRegAllEvent(const void* object) {
    for (auto& [name, owners] : Events())
        std::erase_if(owners, [object](const Owner& owner) { return owner.Object == object; });
}

void DispatchEvent(std::string_view name, const Args& args) {
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("DispatchEvent", name);
    if (!DisableLuaEvent && ToScripts) ToScripts(name, args);
    auto found = Events().find(name);
    if (found == Events().end()) return;
    std::vector<Owner> owners = found->second;
    for (auto owner = owners.rbegin(); owner != owners.rend(); ++owner) {
        const Owner* now = Find(found->second, owner->Object);
        if (!now) continue;                               // removed by an earlier handler
        const std::shared_ptr<Handlers> list = now->List; // a new one if the owner has registered again
        const Handlers& handlers = *list;
        for (size_t i = 0, count = handlers.size(); i < count; ++i) {
            Handler call = handlers[i].Call; // copied: the vector may reallocate during the call
            if (call) call(args);
            if (handlers.size() != count)
                throw common::InvalidOperationError("A handler changed the list that it is called from.");
        }
    }
}

void Reset(bool) {}

} // namespace client::GameEvent

namespace client {

static void DispatchEvent(const std::string& name, std::vector<common::Value> args) {
    GameEvent::DispatchEvent(name, args);
}
SCRIPT_NAMESPACE(GameEvent).Function("DispatchEvent", &DispatchEvent);

} // namespace client
