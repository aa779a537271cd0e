#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "client/framework/singleton.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"

namespace client {

using engine::Object;

// The holder of an asset reference: an object (by address), a name, or none.
struct AssetOwner {
    AssetOwner() = default;
    AssetOwner(std::nullptr_t) {}
    AssetOwner(const void* object) : Object(object) {}
    AssetOwner(const char* name) : Name(name) {}
    AssetOwner(std::string name) : Name(std::move(name)) {}
    bool IsNone() const { return !Object && Name.empty(); }
    bool operator==(const AssetOwner&) const = default;

    const void* Object = nullptr;
    std::string Name;
    struct Hash {
        size_t operator()(const AssetOwner& owner) const {
            return owner.Object ? std::hash<const void*>()(owner.Object) : std::hash<std::string>()(owner.Name);
        }
    };
};

// Loads assets by key and counts references: an asset stays loaded while an owner, or a load without an owner, holds
// it.
//     auto* node = ResManager::Instance().LoadAssetSync<Object>("Assets/Packages/Prefabs/UI/Node.prefab", this);
//     ResManager::Instance().ReleaseAsset(this);      // all references of this owner
// T is any type that engine/assets/assets.h can load. InvalidCastError: the key is loaded as another type.
class ResManager : public Singleton<ResManager> {
  public:
    ~ResManager() override;

    template <class T>
    using Callback = std::function<void(const T*)>; // null: no such asset

    template <class T>
    const T* LoadAssetSync(const std::string& key, const AssetOwner& owner = {}) {
        return Load(TypeOf<T>(), key, owner).template Get<T>();
    }
    // Calls back once for each call; immediately if the asset is loaded already.
    template <class T>
    engine::AssetHandle LoadAssetAsync(const std::string& key, Callback<T> callback, const AssetOwner& owner = {}) {
        return LoadLater(TypeOf<T>(), key, owner, [callback = std::move(callback)](const engine::AssetHandle& handle) {
            if (callback) callback(handle.Get<T>());
        });
    }
    // One shared instance for each key, until it is released by its key. Null: no such asset.
    engine::Object* InstantiateSync(const std::string& key, const AssetOwner& owner = {});
    void InstantiateAsync(const std::string& key, std::function<void(engine::Object*)> callback,
                          const AssetOwner& owner = {});

    void ReleaseAsset(const AssetOwner& keyOrOwner); // one reference to this key, or all references of this owner
    void ReleaseAll();                               // drops all references, after an update of the assets

    template <class T> // an asset that other content refers to; not counted
    const T* LoadAssetSync(const engine::Asset<T>& reference) {
        return reference.Path.empty() ? nullptr : engine::TryLoad<T>(reference.Path);
    }
    const engine::SpriteAtlas* PreloadSpriteAtlas(const std::string& name, bool sync,
                                                  Callback<engine::SpriteAtlas> callback = {});
    std::shared_ptr<engine::SceneLoad> LoadSceneAsync(const std::string& name,
                                                      engine::LoadMode mode = engine::LoadMode::Single,
                                                      bool activateOnLoad = true);
    void ReleaseSceneAsync(const std::shared_ptr<engine::SceneLoad>& scene);

    int RefCount(const std::string& key) const; // 0: not loaded

    void Init() override;

  private:
    struct ResAssetInfo;
    using Info = std::shared_ptr<ResAssetInfo>;
    using Done = std::function<void(const engine::AssetHandle&)>;
    struct Type { // how one kind of asset is loaded
        engine::AssetHandle (*Start)(std::string key);
        bool IsInstance = false;
    };
    template <class T>
    static Type TypeOf() {
        return {[](std::string key) { return engine::StartLoad<T>(std::move(key)); }, false};
    }

    engine::AssetHandle Load(Type type, const std::string& key, const AssetOwner& owner);
    engine::AssetHandle LoadLater(Type type, const std::string& key, const AssetOwner& owner, Done done);
    void Begin(const Info& info, Type type);
    Info GetOrCreateResAssetInfo(const std::string& key);
    void CreateReference(const Info& info, const AssetOwner& owner);
    void RemoveReference(const Info& info, const AssetOwner& owner);

    std::vector<Info> m_listGlobalAssetInfos; // one entry for each load without an owner
    std::unordered_map<AssetOwner, std::vector<Info>, AssetOwner::Hash> m_dictReferAssetInfos;
    std::unordered_map<std::string, Info> m_dictResAssetInfos;
};

} // namespace client
