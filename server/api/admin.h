#pragma once
#include <string>

#include "server/accounts/services.h"

namespace server {

// Calls for tests and developers that inspect and change the running server. Main thread only.
class Admin {
  public:
    explicit Admin(Services& services) : m_services(services) {}

    // As JSON. Accounts and reports take long to write, and battles wait meanwhile: a running server leaves them out.
    std::string State(bool listsStored) const;
    void Apply(const std::string& text); // a fault rule, an action or a list of them; DataError: neither

  private:
    void ApplyOne(const common::JsonValue& order);
    Services& m_services;
};

} // namespace server
