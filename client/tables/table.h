#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/record.h"
#include "engine/reflect/kind.h"

// What the client shows and decides outside the simulation lies in tables: a class, a file of the same name below
// content/Packages/Configs, and a RECORD line that says which fields the file has.
//     const AssetBuffData& buff = BuffAssetConfig::Instance().GetBuffData(id);
// Look-ups give references into the table: they hold until a hot update brings a newer one. A look-up that "fails"
// throws KeyNotFoundError, others give the empty record (IsNull), null or what they say. For the main thread.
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

// Named in a table, loaded when needed.
using SpriteAsset = engine::Asset<engine::Sprite>;
using ModelAsset = engine::Asset<engine::Object>; // an object template
using ClipAsset = engine::Asset<engine::AnimationClip>;
using SoundAsset = engine::Asset<engine::SoundClip>;
using MaterialAsset = engine::Asset<engine::Material>;
using TextureAsset = engine::Asset<engine::Texture>;

// What all tables can do. T::Path is the asset's key.
template <class T>
class ClientTable {
  public:
    using IsHandled = void;  // scripts get the table itself, not a copy
    static T& Instance();    // loaded at first use. DataError: there is none, or it is wrong; the log says where
    static T* TryInstance(); // null instead
    static void SetInstance(T table);
    static void LoadAssetConfig(std::function<void()> back); // calls it once, whatever comes; at once when it is there
    static void Clear();                                     // the next use reads it anew
};

} // namespace client
