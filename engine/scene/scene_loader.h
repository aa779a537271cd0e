#pragma once
#include <vector>

#include "engine/scene/scene.h"

// How scenes come and go, at the end of the frame. For the sources of this folder only.
namespace engine {

struct SceneLoader {
    static void Step();
    static void Quit(); // what is still loading doesn't come any more

    explicit SceneLoader(std::shared_ptr<SceneLoad> load) : m_load(std::move(load)) {}
    static std::shared_ptr<SceneLoad> Begin(std::string_view name, LoadMode mode, bool atOnce);

  private:
    bool Advance(); // true: it is done
    void Read();    // the next file
    void Activate();

    std::shared_ptr<SceneLoad> m_load;
    bool m_atOnce = false;
    // The templates that the scene is made of: first their files are found, then they are built, the innermost first.
    std::vector<std::string> m_files;
    size_t m_found = 0, m_built = 0;
};

} // namespace engine
