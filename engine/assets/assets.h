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

// Assets by key: "Assets/Packages/Prefabs/UI/Game/InfoNode.prefab" lies in
// content/Packages/Prefabs/UI/Game/InfoNode.json, a built-in one, "Prefabs/UI/Welcome", in
// content/Prefabs/UI/Welcome.json.
//     const Object& node = Load<Object>("Assets/Packages/Prefabs/Match/ClientMatchManager.prefab");
// A key is read once for all who ask, and kept until each of them has released it. T is a template (Object), a
// TextAsset, a kind with an asset reader (see below) or any record with a RECORD line, for which
// engine/reflect/register.h must be included.
namespace engine {

// Holds up the frame. A missing or broken one: the plain stand-in of its kind, and one log line. InvalidCastError for a
// data asset of another class.
template <class T>
const T& Load(std::string_view key);
template <class T>
const T& Load(const Asset<T>& reference) {
    return Load<T>(std::string_view(reference.Path));
}
template <class T> // the same, but null for a missing or broken one; it is tried anew each time
const T* TryLoad(std::string_view key);
template <class T>
common::Task<const T*> LoadAsync(std::string key);
template <class T>
common::Task<const T*> LoadAsync(const Asset<T>& reference) {
    return LoadAsync<T>(reference.Path);
}
void Release(std::string_view key);   // once for each load
void ReleaseAsset(const void* asset); // the same by what a load gave
bool IsAsset(std::string_view key);   // is there a file for it?
template <class T>
bool IsStandIn(const T& asset); // that a load gave for a missing or broken one

// Sprites are drawn when they are needed and lie in no atlas file; whoever names one asks those who listen here.
struct SpriteAtlas {
    std::vector<std::string> sprites;
    RECORD(SpriteAtlas, 0, sprites)
};
using AtlasReceiver = std::function<void(const SpriteAtlas*)>;
extern common::Event<const std::string&, const AtlasReceiver&> AtlasRequested;
const SpriteAtlas* RequestAtlas(const std::string& name); // null: nobody has it

struct TextAsset { // a file's bytes: "Assets/LuaScripts/Main.lua.txt"
    std::string Text;
};

// A load that can be looked at, waited for and given back. Copies name the same one.
class AssetHandle {
  public:
    struct State;
    AssetHandle() = default; // none
    explicit AssetHandle(std::shared_ptr<State> state) : m_state(std::move(state)) {}

    bool IsValid() const; // until it is released
    bool IsDone() const;
    bool HasFailed() const; // done, but there is no such asset or it is broken
    template <class T>      // null: not done or failed. InvalidCastError for an asset of another class
    const T* Get() const {
        return static_cast<const T*>(Get(ClassTag<T>()));
    }
    Object* Instance() const;                                        // of StartInstantiate, unless it is destroyed
    void Wait() const;                                               // holds up the frame until it is done
    void OnDone(std::function<void(const AssetHandle&)> call) const; // at once when it is done
    common::Task<> GetTask() const;
    void Release(); // gives the asset back, and destroys an instance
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

// --- For the rooms that make kinds of assets, once beside the class:
//     static const bool IsMeshKnown = AddAssetReader<Mesh>(&ReadMesh, &MakeCube, ReadOn::AnyThread);
enum class ReadOn { MainThread, AnyThread };
template <class T>
using AssetReader =
    std::function<std::shared_ptr<const T>(const std::string& key)>; // throws for a missing or broken one
template <class T>
using AssetMaker = std::function<std::shared_ptr<const T>()>;
template <class T>
bool AddAssetReader(AssetReader<T> read, AssetMaker<T> standIn, ReadOn thread = ReadOn::MainThread);

} // namespace engine

#include "engine/assets/asset_type.h"
