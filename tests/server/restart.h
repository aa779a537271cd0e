#pragma once
#include <utility>

#include "server/accounts/accounts.h"

namespace tests {

// Stores and reloads the accounts like a restart of the server. Needs all changes since their creation, so
// NextChanges() must not have been called before.
inline void Restart(server::Accounts& accounts) {
    server::Accounts::Stored stored;
    for (const auto& [row, text] : accounts.NextChanges())
        if (!text.empty()) stored.Put(row.first, row.second, text);
    accounts.Load(std::move(stored));
}

} // namespace tests
