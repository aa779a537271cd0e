#pragma once
#include <string>

#include "server/accounts/services.h"

namespace server {

// The switches with which tests and developers steer the server. On the battles' thread.
class Admin {
  public:
    explicit Admin(Services& services) : m_services(services) {}

    std::string State() const;           // as JSON
    void Apply(const std::string& text); // a rule, an act or a list of them; DataError: it is neither

  private:
    void ApplyOne(const common::JsonValue& order);
    Services& m_services;
};

} // namespace server
