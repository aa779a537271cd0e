#pragma once
#include "common/errors.h"
#include "engine/app/credentials.h"

namespace engine {

struct NoKeyringError : common::InvalidOperationError { // not: it is locked, or the player refused
    using InvalidOperationError::InvalidOperationError;
};

// The desktop's keyring. Null where nothing can be asked for one; its calls may still find that there is none.
std::unique_ptr<Credentials::Store> MakeSecretService();

} // namespace engine
