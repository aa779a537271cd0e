#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/record.h"
#include "engine/reflect/kind.h"

// The client's data tables, for display and decisions outside the simulation. A table is a class with a RECORD line and
// a file of the same name below content/Packages/Configs.
//     const AssetBuffData& buff = BuffAssetConfig::Instance().GetBuffData(id);
// Look-ups return references into the table, valid until a hot update replaces it. Unless stated otherwise, those that
// throw use KeyNotFoundError, and empty records can be tested by IsNull. Main thread only.
namespace engine {
struct Sprite;
class Object;
struct AnimationClip;
struct SoundClip;
class Material;
struct Texture;
struct TextAsset;
} // namespace engine

namespace client {

// References to assets, which are loaded on demand.
using SpriteAsset = engine::Asset<engine::Sprite>;
using ModelAsset = engine::Asset<engine::Object>; // an object template
using ClipAsset = engine::Asset<engine::AnimationClip>;
using SoundAsset = engine::Asset<engine::SoundClip>;
using MaterialAsset = engine::Asset<engine::Material>;
using TextureAsset = engine::Asset<engine::Texture>;

// Common functions of all tables. T::Path is the asset's key.
template <class T>
class ClientTable {
  public:
    using IsHandled = void;  // scripts access the table itself, not a copy
    static T& Instance();    // loaded on first use; throws DataError if missing or invalid
    static T* TryInstance(); // null if missing or invalid
    static void SetInstance(T table);
    // Calls back once, even if loading fails; at once if already loaded.
    static void LoadAssetConfig(std::function<void()> back);
    static void Clear(); // reloads the table on next use
};

} // namespace client
