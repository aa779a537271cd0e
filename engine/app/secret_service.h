#pragma once
#include "common/errors.h"
#include "engine/app/credentials.h"

namespace engine {

struct NoKeyringError : common::InvalidOperationError { // or it stays locked
    using InvalidOperationError::InvalidOperationError;
};

// The desktop's keyring. Null where nothing can be asked for one; its calls may still throw NoKeyringError.
std::unique_ptr<Credentials::Store> MakeSecretService();

} // namespace engine
