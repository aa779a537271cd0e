#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "common/event.h"
#include "common/record.h"
#include "common/task.h"
#include "engine/reflect/kind.h"
#include "engine/scene/object.h"
#include "engine/scene/ref.h"

// Loading and caching of assets by key. "Assets/Packages/Prefabs/UI/Game/InfoNode.prefab" is the file
// content/Packages/Prefabs/UI/Game/InfoNode.json; a built-in asset such as "Prefabs/UI/Welcome" is
// content/Prefabs/UI/Welcome.json.
//     const Object& node = Load<Object>("Assets/Packages/Prefabs/Match/ClientMatchManager.prefab");
// Assets are cached and reference-counted: each load needs one Release. T is a template (Object), a TextAsset, a class
// with an asset reader (see below) or any record with a RECORD line, for which engine/reflect/register.h must be
// included.
namespace engine {

// Blocks the frame. If the asset is missing or broken, this logs it once and returns the placeholder of its class.
// Throws InvalidCastError for a data asset of another class.
template <class T>
const T& Load(std::string_view key);
template <class T>
const T& Load(const Asset<T>& reference) {
    return Load<T>(std::string_view(reference.Path));
}
template <class T> // like Load, but null for a missing or broken asset; each call tries again
const T* TryLoad(std::string_view key);
template <class T>
common::Task<const T*> LoadAsync(std::string key);
template <class T>
common::Task<const T*> LoadAsync(const Asset<T>& reference) {
    return LoadAsync<T>(reference.Path);
}
void Release(std::string_view key);   // once for each load
void ReleaseAsset(const void* asset); // like Release, by the pointer that a load returned
bool IsAsset(std::string_view key);   // whether a file exists for the key
template <class T>
bool IsPlaceholder(const T& asset); // whether a load returned it in place of a missing or broken asset

// Sprites are drawn on demand, and there are no atlas files. A request for an atlas is passed on to the listeners of
// AtlasRequested.
struct SpriteAtlas {
    std::vector<std::string> sprites;
    RECORD(SpriteAtlas, 0, sprites)
};
using AtlasReceiver = std::function<void(const SpriteAtlas*)>;
extern common::Event<const std::string&, const AtlasReceiver&> AtlasRequested;
const SpriteAtlas* RequestAtlas(const std::string& name); // null: no listener provides it

struct TextAsset { // the bytes of a file: "Assets/LuaScripts/Main.lua.txt"
    std::string Text;
};

// An asynchronous load. Copies share the same load.
class AssetHandle {
  public:
    struct State;
    AssetHandle() = default; // invalid
    explicit AssetHandle(std::shared_ptr<State> state) : m_state(std::move(state)) {}

    bool IsValid() const; // false once released
    bool IsDone() const;
    bool HasFailed() const; // done, but the asset is missing or broken
    template <class T>      // null: not done, or failed. Throws InvalidCastError for an asset of another class.
    const T* Get() const {
        return static_cast<const T*>(Get(ClassTag<T>()));
    }
    Object* Instance() const; // the object created by StartInstantiate; null: destroyed or not done
    void Wait() const;        // blocks the frame until it is done
    void OnDone(std::function<void(const AssetHandle&)> call) const; // called at once if already done
    common::Task<> GetTask() const;
    void Release(); // releases the asset, and destroys the instance
    bool operator==(const AssetHandle&) const = default;

    template <class T>
    static const void* ClassTag() {
        static const char tag = 0;
        return &tag;
    }

  private:
    const void* Get(const void* classTag) const;
    std::shared_ptr<State> m_state;
};
template <class T>
AssetHandle StartLoad(std::string key);
AssetHandle StartInstantiate(std::string key, Object* parent = nullptr, Keep keep = Keep::Local);

// --- Adding a class of assets, with a static variable beside the class:
//     static const bool IsMeshKnown = AddAssetReader<Mesh>(&ReadMesh, &MakeCube, ReadOn::AnyThread);
enum class ReadOn { MainThread, AnyThread };
// Throws if the asset is missing or broken.
template <class T>
using AssetReader = std::function<std::shared_ptr<const T>(const std::string& key)>;
template <class T>
using AssetMaker = std::function<std::shared_ptr<const T>()>;
template <class T>
bool AddAssetReader(AssetReader<T> read, AssetMaker<T> placeholder, ReadOn thread = ReadOn::MainThread);

} // namespace engine

#include "engine/assets/asset_type.h"
