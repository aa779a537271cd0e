#pragma once
#include <exception>
#include <string_view>

#include "common/log.h"

namespace engine {

// What somebody else wrote may fail: that costs him his turn and the log a line, never the frame.
template <class Fn>
void Guarded(std::string_view what, const Fn& call) {
    try {
        call();
    } catch (const std::exception& error) {
        common::SimLog::Error("{0}: {1}", what, error.what());
    }
}

} // namespace engine
