#pragma once
#include <vector>

#include "engine/scene/scene.h"

// Loads and unloads scenes at the end of each frame. Private to this folder.
namespace engine {

struct SceneLoader {
    static void Step();
    static void Quit(); // cancels pending loads

    explicit SceneLoader(std::shared_ptr<SceneLoad> load) : m_load(std::move(load)) {}
    static std::shared_ptr<SceneLoad> Begin(std::string_view name, LoadMode mode, bool atOnce);

  private:
    bool Advance(); // true: done
    void Read();    // reads the next file
    void Activate();

    std::shared_ptr<SceneLoad> m_load;
    bool m_atOnce = false;
    // Files of all templates in the scene: first all are found, then built, the innermost first.
    std::vector<std::string> m_files;
    size_t m_found = 0, m_built = 0;
};

} // namespace engine
