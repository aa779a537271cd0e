#pragma once
#include <utility>

#include "server/accounts/accounts.h"

namespace tests {

// As after a restart of a server that has just begun.
inline void Restart(server::Accounts& accounts) {
    server::Accounts::Stored stored;
    for (const auto& [row, text] : accounts.NextChanges())
        if (!text.empty()) stored.Put(row.first, row.second, text);
    accounts.Take(std::move(stored));
}

} // namespace tests
