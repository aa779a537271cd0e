#pragma once
#include <deque>

#include "engine/script/bind.h"

// What belongs to one script environment. For the sources of this folder only.
namespace engine {

struct Accessor { // of a member that is read and written like a field
    const Member* Field = nullptr;
    const BoundMember* Property = nullptr;
};

struct Script::State {
    lua_State* Lua = nullptr;
    std::weak_ptr<State> Self;
    ScriptLimits Limits;
    std::vector<Loader> Loaders;
    std::deque<Accessor> Accessors;

    size_t Used = 0;      // bytes
    size_t RestsTill = 0; // as many are used: then the next search for what can be freed begins
    int Depth = 0;        // calls from C++ within each other
    double Start = 0;
    bool IsOver = false; // the outermost call has used up its time
    std::string Stack;   // of the last error

    explicit State(ScriptLimits limits) : Limits(limits) {}
    State(const State&) = delete;
    ~State();
};

void LookAtClock(lua_State* lua);   // an error when the script has used up its time
void OpenLibraries(lua_State* lua); // libraries.cpp
void OpenTypes(lua_State* lua);     // objects.cpp
void PushObject(lua_State* lua, const common::Value& value);

} // namespace engine
