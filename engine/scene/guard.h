#pragma once
#include <exception>
#include <string_view>

#include "common/log.h"

namespace engine {

// Runs code that may fail, such as a listener or a script: an exception ends that call and is logged.
template <class Fn>
void Guarded(std::string_view what, const Fn& call) {
    try {
        call();
    } catch (const std::exception& error) {
        common::SimLog::Error("{0}: {1}", what, error.what());
    }
}

} // namespace engine
