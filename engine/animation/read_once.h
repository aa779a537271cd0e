#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "common/content_overrides.h"
#include "common/log.h"

namespace engine {

// A cache of objects loaded from content files. It is cleared after content updates; existing users keep the old
// versions.
template <class T>
class ReadOnce {
  public:
    using Read = std::function<std::shared_ptr<T>(const std::string& path)>;
    // problem: log message with {0} for the path and {1} for the cause.
    ReadOnce(std::string_view problem, Read read) : m_problem(problem), m_read(std::move(read)) {}

    std::shared_ptr<T> Find(std::string_view path) { // null: missing or invalid, which is logged once
        if (path.empty()) return nullptr;
        if (int state = common::ContentOverridesVersion(); state != m_state) {
            m_all.clear();
            m_state = state;
        }
        auto [it, isNew] = m_all.try_emplace(std::string(path));
        if (!isNew) return it->second;
        try {
            it->second = m_read(it->first);
        } catch (const std::exception& error) {
            common::SimLog::Error(m_problem, path, error.what());
        }
        return it->second;
    }

  private:
    std::string_view m_problem;
    Read m_read;
    int m_state = 0;
    std::map<std::string, std::shared_ptr<T>, std::less<>> m_all;
};

} // namespace engine
