#pragma once
#include "engine/app/secret_service.h"

namespace engine {

// The desktop's keyring. Where there is none, or it stays locked, a guest's secrets lie in a file of their own that
// only the user can read, enciphered for this data folder; all others are gone with the program.
std::unique_ptr<Credentials::Store> MakeDesktopStore(std::unique_ptr<Credentials::Store> keyring = MakeSecretService());

} // namespace engine
