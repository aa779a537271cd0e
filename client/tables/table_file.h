#pragma once
#include <string>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/template.h"

namespace client {

// A client table as its file has it, not shared with anybody: content/Packages/Configs/NAME.json. DataError when it
// can't be read.
template <class T>
T ReadTable(const std::string& name) {
    return engine::ReadData<T>("Packages/Configs/" + name);
}

} // namespace client
