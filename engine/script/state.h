#pragma once
#include <deque>

#include "engine/script/bind.h"

// Internal state of a script environment. Private to this folder.
namespace engine {

struct Accessor { // a member that is accessed like a field
    const Member* Field = nullptr;
    const BoundMember* Property = nullptr;
};

struct Script::State {
    lua_State* Lua = nullptr;
    std::weak_ptr<State> Self;
    ScriptLimits Limits;
    std::vector<Loader> Loaders;
    std::deque<Accessor> Accessors;

    size_t Used = 0;           // memory in bytes
    size_t NextCollection = 0; // memory use at which the next garbage collection cycle starts
    int Depth = 0;             // nesting depth of calls from C++
    double Start = 0;          // CPU time of the thread when the outermost call began, in seconds
    bool IsTimedOut = false;   // the outermost call has exceeded its time limit
    std::string Stack;         // stack trace of the last error

    explicit State(ScriptLimits limits) : Limits(limits) {}
    State(const State&) = delete;
    ~State();
};

void CheckTimeLimit(lua_State* lua); // raises an error if the script has exceeded its time limit
void OpenLibraries(lua_State* lua);  // libraries.cpp
void OpenTypes(lua_State* lua);      // objects.cpp
void PushObject(lua_State* lua, const common::Value& value);

} // namespace engine
