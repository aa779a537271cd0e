#pragma once
#include "common/errors.h"
#include "engine/app/credentials.h"

namespace engine {

struct NoKeyringError : common::InvalidOperationError { // no keyring, or it stays locked
    using InvalidOperationError::InvalidOperationError;
};

// The desktop's keyring. Null without a session bus. Its functions may throw NoKeyringError.
std::unique_ptr<Credentials::Store> MakeSecretService();

} // namespace engine
