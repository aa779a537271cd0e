#pragma once
#include "engine/app/secret_service.h"

namespace engine {

// Stores credentials in the desktop's keyring; if there is none or it stays locked, in memory. A guest's secrets go
// into a file instead, as people delete keyrings whose password they have forgotten. Only the user can read the file.
// It is encrypted with a key of this data folder.
std::unique_ptr<Credentials::Store> MakeDesktopStore(std::unique_ptr<Credentials::Store> keyring = MakeSecretService());

} // namespace engine
