#pragma once
#include "engine/app/secret_service.h"

namespace engine {

// Stores credentials in the desktop's keyring. If there is none or it stays locked, a guest's secrets go into a file
// that only the user can read, encrypted with a key of this data folder; all others are kept in memory.
std::unique_ptr<Credentials::Store> MakeDesktopStore(std::unique_ptr<Credentials::Store> keyring = MakeSecretService());

} // namespace engine
