#pragma once
#include <string>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/template.h"

namespace client {

// Reads a client table from content/Packages/Configs/NAME.json as a separate copy. Throws DataError.
template <class T>
T ReadTable(const std::string& name) {
    return engine::ReadData<T>("Packages/Configs/" + name);
}

} // namespace client
