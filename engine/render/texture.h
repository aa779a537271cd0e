#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

// A picture that shaders and the interface can show, and cameras can draw into. Freed with its last owner.
//     TexturePtr picture = MakeTexture({.Width = 512, .Height = 512, .Depth = true});
//     camera.targetTexture = picture;
namespace engine {

enum class TextureFormat : uint8_t { Color, Vectors, ShadowMap };
struct TextureSettings {
    int Width = 0, Height = 0;
    TextureFormat Format = TextureFormat::Color;
    bool Depth = false; // something will be drawn into it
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
    std::function<std::vector<uint8_t>()> Pixels; // for a later device; none: it is empty there
    uint32_t Id() const;                          // the device's
    int Width() const { return Settings.Width; }
    int Height() const { return Settings.Height; }

  private:
    mutable uint32_t m_id;
    mutable int m_device;
};
using TexturePtr = std::shared_ptr<Texture>;

// Pixels: 4 bytes each (Vectors: 4 floats), the bottom row first; none: empty.
TexturePtr MakeTexture(const TextureSettings& settings, const void* pixels = nullptr);
// One that is kept for the whole run: a game that was closed and is opened again has another device.
TexturePtr MakeLastingTexture(const TextureSettings& settings, std::function<std::vector<uint8_t>()> pixels);
// Keeps the texture unless the settings differ.
void EnsureTexture(TexturePtr& texture, const TextureSettings& settings);
const TexturePtr& WhiteTexture();
const TexturePtr& BlackTexture();

} // namespace engine
