#pragma once
#include "common/errors.h"

namespace wire {

// Thrown when ngtcp2 calls abort or fails an assertion.
struct Ngtcp2Aborted final : common::DataError {
    using DataError::DataError;
    ~Ngtcp2Aborted() override; // not inline, so that programs that catch this error also link the source file
};

} // namespace wire
