#include "client/framework/res_manager.h"

#include <algorithm>

#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/script/bind.h"

namespace client {

using engine::AssetHandle;

// A key with references, and its asset.
struct ResManager::ResAssetInfo {
    std::string Path;
    AssetHandle Handle;
    int RefCount = 0; // number of entries in the owners' lists
    bool IsInstance = false;
    struct Caller {
        AssetOwner Owner;
        Done Call;
    };
    std::vector<Caller> Waiting; // callers to notify when the load ends

    // False after a failed load, and once the instance was destroyed: the next caller loads it again.
    bool IsDone() const { return Handle.IsValid() && Handle.IsDone() && !Handle.HasFailed(); }
    bool IsLoading() const { return Handle.IsValid() && !Handle.IsDone(); }
};

void ResManager::Init() {
    engine::AtlasRequested.Add(
        [this](const std::string& name, const engine::AtlasReceiver& deliver) {
            deliver(PreloadSpriteAtlas(name, true));
        },
        this);
}

ResManager::~ResManager() {
    engine::AtlasRequested.RemoveOwner(this);
    for (const auto& [key, info] : m_dictResAssetInfos) {
        info->Waiting.clear(); // the callers may be destroyed already
        info->Handle.Release();
    }
}

ResManager::Info ResManager::GetOrCreateResAssetInfo(const std::string& key) {
    Info& info = m_dictResAssetInfos[key];
    if (!info) {
        info = std::make_shared<ResAssetInfo>();
        info->Path = key;
    }
    return info;
}

void ResManager::CreateReference(const Info& info, const AssetOwner& owner) {
    std::vector<Info>& list = owner.IsNone() ? m_listGlobalAssetInfos : m_dictReferAssetInfos[owner];
    if (!owner.IsNone() && std::ranges::find(list, info) != list.end()) return; // counted once for each owner
    ++info->RefCount;
    list.push_back(info);
}

void ResManager::RemoveReference(const Info& info, const AssetOwner& owner) {
    auto owned = m_dictReferAssetInfos.find(owner);
    std::vector<Info>* list = owner.IsNone()                         ? &m_listGlobalAssetInfos
                              : owned == m_dictReferAssetInfos.end() ? nullptr
                                                                     : &owned->second;
    if (list)
        if (auto at = std::ranges::find(*list, info); at != list->end()) list->erase(at);
    if (!owner.IsNone()) // the owner may be destroyed: drop its callbacks
        std::erase_if(info->Waiting, [&](const ResAssetInfo::Caller& each) { return each.Owner == owner; });
    if (--info->RefCount > 0) return;
    info->Waiting.clear();
    info->Handle.Release(); // an unfinished load is released when it completes
    auto known = m_dictResAssetInfos.find(info->Path);
    if (known != m_dictResAssetInfos.end() && known->second == info) m_dictResAssetInfos.erase(known);
}

AssetHandle ResManager::Load(Type type, const std::string& key, const AssetOwner& owner) {
    Info info = GetOrCreateResAssetInfo(key);
    CreateReference(info, owner);
    if (!info->IsDone()) {
        if (!info->IsLoading()) Begin(info, type);
        info->Handle.Wait();
    }
    return info->Handle;
}

AssetHandle ResManager::LoadLater(Type type, const std::string& key, const AssetOwner& owner, Done done) {
    Info info = GetOrCreateResAssetInfo(key);
    CreateReference(info, owner);
    if (info->IsDone()) {
        done(info->Handle);
        return info->Handle;
    }
    info->Waiting.push_back({owner, std::move(done)});
    if (!info->IsLoading()) Begin(info, type);
    return info->Handle;
}

void ResManager::Begin(const Info& info, Type type) {
    info->Handle.Release();
    info->Handle = type.Start(info->Path);
    info->IsInstance = type.IsInstance;
    info->Handle.OnDone([info](const AssetHandle& handle) {
        for (auto& caller : std::exchange(info->Waiting, {})) {
            try {
                caller.Call(handle);
            } catch (const std::exception& error) { // the remaining callers must be notified, too
                common::SimLog::Exception(error);
            }
        }
    });
}

static engine::Object* ObjectOf(const AssetHandle& handle) {
    if (engine::Object* instance = handle.Instance()) return instance;
    return const_cast<engine::Object*>(handle.Get<engine::Object>()); // loaded, not instantiated: the template itself
}
static AssetHandle StartInstance(std::string key) { return engine::StartInstantiate(std::move(key)); }

engine::Object* ResManager::InstantiateSync(const std::string& key, const AssetOwner& owner) {
    AssetHandle handle = Load({&StartInstance, true}, key, owner);
    if (handle.HasFailed()) common::SimLog::Error("InstantiateAsync<{0}> failed!", key);
    return handle.HasFailed() ? nullptr : ObjectOf(handle);
}

void ResManager::InstantiateAsync(const std::string& key, std::function<void(engine::Object*)> callback,
                                  const AssetOwner& owner) {
    LoadLater({&StartInstance, true}, key, owner, [callback = std::move(callback)](const AssetHandle& handle) {
        if (callback) callback(handle.HasFailed() ? nullptr : ObjectOf(handle));
    });
}

void ResManager::ReleaseAsset(const AssetOwner& keyOrOwner) {
    if (auto it = m_dictResAssetInfos.find(keyOrOwner.Name); !keyOrOwner.Object && it != m_dictResAssetInfos.end()) {
        RemoveReference(Info(it->second), {});
        return;
    }
    auto owned = m_dictReferAssetInfos.find(keyOrOwner);
    if (owned == m_dictReferAssetInfos.end()) return;
    for (const Info& info : std::vector<Info>(owned->second)) RemoveReference(info, keyOrOwner);
    m_dictReferAssetInfos.erase(keyOrOwner);
}

void ResManager::ReleaseAll() {
    // Unfinished loads are kept: they will deliver the new assets. The others are removed from the owners' lists, so
    // that each owner's next load is counted.
    auto isDone = [](const Info& info) { return !info->IsLoading(); };
    std::vector<Info> done;
    for (const auto& [key, info] : m_dictResAssetInfos)
        if (isDone(info)) done.push_back(info);
    std::erase_if(m_listGlobalAssetInfos, isDone);
    for (auto& [owner, list] : m_dictReferAssetInfos) std::erase_if(list, isDone);
    for (const Info& info : done) {
        info->RefCount = 0;
        m_dictResAssetInfos.erase(info->Path);
        info->Handle.Release();
    }
}

const engine::SpriteAtlas* ResManager::PreloadSpriteAtlas(const std::string& name, bool sync,
                                                          Callback<engine::SpriteAtlas> callback) {
    std::string key = "Assets/Packages/SpriteAtlas/" + name + ".spriteatlas";
    common::SimLog::Info("Load SpriteAtlas: {0}", key);
    if (sync || !callback) return LoadAssetSync<engine::SpriteAtlas>(key);
    LoadAssetAsync<engine::SpriteAtlas>(key, std::move(callback));
    return nullptr;
}

std::shared_ptr<engine::SceneLoad> ResManager::LoadSceneAsync(const std::string& name, engine::LoadMode mode,
                                                              bool activateOnLoad) {
    auto load = engine::Scene::LoadAsync(name, mode);
    load->AllowActivation = activateOnLoad;
    return load;
}
void ResManager::ReleaseSceneAsync(const std::shared_ptr<engine::SceneLoad>& scene) {
    if (scene) engine::Scene::Unload(scene->Name);
}

int ResManager::RefCount(const std::string& key) const {
    auto it = m_dictResAssetInfos.find(key);
    return it == m_dictResAssetInfos.end() ? 0 : it->second->RefCount;
}

// For scripts, whose owners are names; "": no owner.
static engine::Object* LoadTemplate(ResManager& res, const std::string& key, const std::string& owner) {
    return const_cast<engine::Object*>(res.LoadAssetSync<engine::Object>(key, owner));
}
static void LoadTemplateLater(ResManager& res, const std::string& key, std::function<void(engine::Object*)> callback,
                              const std::string& owner) {
    auto call = [callback = std::move(callback)](const engine::Object* object) {
        if (callback) callback(const_cast<engine::Object*>(object));
    };
    res.LoadAssetAsync<engine::Object>(key, std::move(call), owner);
}
SCRIPT_TYPE(ResManager)
    .Function("LoadAssetSync", &LoadTemplate)
    .Function("LoadAssetAsync", &LoadTemplateLater)
    .Function(
        "InstantiateSync", +[](ResManager& res, const std::string& key,
                               const std::string& owner) { return res.InstantiateSync(key, owner); })
    .Function(
        "InstantiateAsync", +[](ResManager& res, const std::string& key, std::function<void(engine::Object*)> callback,
                                const std::string& owner) { res.InstantiateAsync(key, std::move(callback), owner); })
    .Function("ReleaseAsset", +[](ResManager& res, const std::string& key) { res.ReleaseAsset(key); });

} // namespace client
