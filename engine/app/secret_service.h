#pragma once
#include "engine/app/credentials.h"

namespace engine {

// The desktop's keyring. Null where there is none to talk to.
std::unique_ptr<Credentials::Store> MakeSecretService();

} // namespace engine
