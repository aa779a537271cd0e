#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

// A GPU texture, for shaders and the interface, or as a camera's render target. Reference-counted.
//     TexturePtr picture = MakeTexture({.Width = 512, .Height = 512, .Depth = true});
//     camera.TargetTexture = picture;
namespace engine {

enum class TextureFormat : uint8_t { Color, Vectors, ShadowMap };
struct TextureSettings {
    int Width = 0, Height = 0;
    TextureFormat Format = TextureFormat::Color;
    bool Depth = false; // can be a render target
    int Samples = 1;
    bool Repeat = false;
    bool Smooth = true;
    bool operator==(const TextureSettings&) const = default;
};

struct Texture {
    explicit Texture(const TextureSettings& settings, const void* pixels = nullptr);
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;
    ~Texture();

    const TextureSettings Settings;
    std::function<std::vector<uint8_t>()> Pixels; // restores the content on a later device; unset: empty there
    uint32_t Id() const;                          // on the graphics device
    int Width() const { return Settings.Width; }
    int Height() const { return Settings.Height; }

  private:
    mutable uint32_t m_id;
    mutable int m_device;
};
using TexturePtr = std::shared_ptr<Texture>;

// pixels: 4 bytes each (Vectors: 4 floats), bottom row first; null: empty.
TexturePtr MakeTexture(const TextureSettings& settings, const void* pixels = nullptr);
// For textures kept for the whole process: the function restores the content when the game is reopened with a new
// device.
TexturePtr MakePersistentTexture(const TextureSettings& settings, std::function<std::vector<uint8_t>()> pixels);
// Creates the texture again only if the settings differ.
void EnsureTexture(TexturePtr& texture, const TextureSettings& settings);
const TexturePtr& WhiteTexture();
const TexturePtr& BlackTexture();

} // namespace engine
