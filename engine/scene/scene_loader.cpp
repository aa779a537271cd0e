#include "engine/scene/scene_loader.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "common/content.h"
#include "common/log.h"
#include "engine/scene/lists.h"
#include "engine/scene/template.h"
#include "engine/scene/time.h"

namespace engine {

common::Event<const std::string&> Scene::Loaded, Scene::Unloaded;
common::Event<const std::string&, const std::string&> Scene::ActiveChanged;

namespace {
struct OpenScene {
    uint16_t Number;
    std::string Name;
};
std::vector<OpenScene> Open{{1, ""}}; // the last one is active; the initial scene has no name
std::vector<SceneLoader> Loading;
std::vector<std::string> Leaving;

std::string FileOf(std::string_view name) { return "Scenes/" + std::string(name); }

template <class... Args>
void Raise(const common::Event<Args...>& event, std::type_identity_t<Args>... args) {
    try {
        event.Raise(args...);
    } catch (const std::exception& error) {
        common::SimLog::Exception(error);
    }
}

void Close(const OpenScene& scene) {
    Lists.DestroyScene(scene.Number);
    if (!scene.Name.empty()) Raise(Scene::Unloaded, scene.Name);
}
} // namespace

const std::string& Scene::ActiveName() { return Open.back().Name; }

bool Scene::IsKnown(std::string_view name) {
    try {
        return std::filesystem::exists(common::ContentFile(FileOf(name)));
    } catch (const common::DataError&) { // not a valid file name
        return false;
    }
}

void Scene::Load(std::string_view name) { SceneLoader::Begin(name, LoadMode::Single, true); }
std::shared_ptr<SceneLoad> Scene::LoadAsync(std::string_view name, LoadMode mode) {
    return SceneLoader::Begin(name, mode, false);
}

void Scene::Unload(std::string_view name) { Leaving.emplace_back(name); }

static void Leave(const std::string& name) {
    auto it = std::find_if(Open.begin(), Open.end(), [&](const OpenScene& each) { return each.Name == name; });
    if (it == Open.end() || Open.size() == 1) return common::SimLog::Error("Scene {0} can't be unloaded", name);
    OpenScene gone = *it;
    std::string before = Scene::ActiveName();
    Open.erase(it);
    Lists.ActiveScene = Open.back().Number;
    Close(gone);
    if (before != Scene::ActiveName()) Raise(Scene::ActiveChanged, before, Scene::ActiveName());
}

std::shared_ptr<SceneLoad> SceneLoader::Begin(std::string_view name, LoadMode mode, bool atOnce) {
    auto load = std::make_shared<SceneLoad>();
    load->Name = name;
    load->m_mode = mode;
    if (!Scene::IsKnown(name)) {
        common::SimLog::Error("There is no scene {0}", name);
        load->m_done = load->m_failed = true;
        return load;
    }
    SceneLoader& loader = Loading.emplace_back(load);
    loader.m_atOnce = atOnce;
    loader.m_files.push_back(FileOf(name));
    return load;
}

void SceneLoader::Step() {
    for (const std::string& name : std::exchange(Leaving, {})) Leave(name);
    if (Loading.empty()) return;
    std::vector<SceneLoader> now;
    now.swap(Loading); // callbacks may start other loads
    std::erase_if(now, [](SceneLoader& each) { return each.Advance(); });
    Loading.insert(Loading.begin(), std::make_move_iterator(now.begin()), std::make_move_iterator(now.end()));
}

void SceneLoader::Quit() {
    Loading.clear();
    Leaving.clear();
    Open = {{Lists.ActiveScene, ""}};
}

bool SceneLoader::Advance() {
    // The caller has dropped the load and can no longer activate it.
    if (!m_load->AllowActivation && m_load.use_count() == 1) return true;
    try {
        const auto start = std::chrono::steady_clock::now();
        const std::chrono::duration<double> time(Time::ForLoading());
        while (m_built < m_files.size()) {
            Read();
            if (!m_atOnce && std::chrono::steady_clock::now() - start > time) break;
        }
        const bool isReady = m_built == m_files.size();
        m_load->m_progress = isReady ? 0.9f : 0.9f * float(m_found + m_built) / float(m_files.size() * 2);
        if (!isReady || !m_load->AllowActivation) return false;
        Activate();
    } catch (const std::exception& error) {
        common::SimLog::Error("Scene {0} can't be loaded: {1}", m_load->Name, error.what());
        m_load->m_failed = true;
    }
    m_load->m_progress = 1;
    m_load->m_done = true;
    return true;
}

void SceneLoader::Read() {
    if (m_found == m_files.size()) {
        Template(m_files[m_files.size() - ++m_built]);
        return;
    }
    for (std::string& inner : TemplatesIn(m_files[m_found++]))
        if (std::find(m_files.begin(), m_files.end(), inner) == m_files.end()) m_files.push_back(std::move(inner));
}

void SceneLoader::Activate() {
    const Object& root = Template(m_files[0]);
    std::string before = Scene::ActiveName();
    std::vector<OpenScene> gone;
    if (m_load->m_mode == LoadMode::Single) gone.swap(Open);
    Lists.ActiveScene = Lists.ActiveScene == UINT16_MAX ? 1 : Lists.ActiveScene + 1;
    Open.push_back({Lists.ActiveScene, m_load->Name});
    for (const OpenScene& each : gone) Close(each);
    Instantiate(root);
    if (before != m_load->Name) Raise(Scene::ActiveChanged, before, m_load->Name);
    Raise(Scene::Loaded, m_load->Name);
}

} // namespace engine
