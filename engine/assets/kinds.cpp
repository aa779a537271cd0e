// Asset readers for the classes of other engine folders: textures, sprites, materials, animation clips and sounds.
#include <png.h>

#include "common/content.h"
#include "common/errors.h"
#include "common/file.h"
#include "common/json.h"
#include "engine/animation/clip.h"
#include "engine/assets/assets.h"
#include "engine/audio/sound_clip.h"
#include "engine/reflect/read_value.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/ui/sprite.h"

namespace engine {

namespace {

template <class T>
std::shared_ptr<const T> Found(std::shared_ptr<const T> asset) {
    if (!asset) throw common::DataError("missing or broken");
    return asset;
}
template <class T>
std::shared_ptr<const T> Unowned(const T* asset) { // owned by its own registry until the process ends
    return Found(std::shared_ptr<const T>(asset, [](const T*) {}));
}

// --- Pictures: PNG

png_image ReadHead(const std::string& bytes, const std::string& file) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size()))
        throw common::DataError(file + ": " + image.message);
    image.format = PNG_FORMAT_RGBA;
    return image;
}

std::vector<uint8_t> ReadPixels(const std::string& bytes, const std::string& file) {
    png_image image = ReadHead(bytes, file);
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    int upwards = -int(PNG_IMAGE_ROW_STRIDE(image)); // negative stride: bottom row first
    if (!png_image_finish_read(&image, nullptr, pixels.data(), upwards, nullptr))
        throw common::DataError(file + ": " + image.message);
    for (size_t i = 0; i < pixels.size(); i += 4) // premultiplied alpha
        for (size_t part = 0; part < 3; ++part) pixels[i + part] = uint8_t(pixels[i + part] * pixels[i + 3] / 255);
    return pixels;
}

std::shared_ptr<const Texture> ReadTexture(const std::string& key) {
    std::string file = common::ContentFile(key), bytes = common::ReadFile(file);
    png_image image = ReadHead(bytes, file);
    png_image_free(&image);
    constexpr uint32_t MaxSize = 8192; // pixels; the texture limit of many phones
    if (image.width > MaxSize || image.height > MaxSize) throw common::DataError(file + " is too large");
    return MakePersistentTexture({.Width = int(image.width), .Height = int(image.height)},
                                 [bytes, file] { return ReadPixels(bytes, file); });
}

// A vector icon is found by the key itself or by its file name ("Assets/Packages/Sprites/Coin.png" is "Coin");
// otherwise the key is a PNG file.
std::shared_ptr<const Sprite> ReadSprite(const std::string& key) {
    if (const Sprite* drawn = Sprites::Find(key)) return Unowned(drawn);
    std::string name = key.substr(key.rfind('/') + 1);
    if (const Sprite* drawn = Sprites::Find(name.substr(0, name.find('.')))) return Unowned(drawn);
    if (key.find_first_of("./") == key.npos) throw common::DataError("there is no such icon in UI/Look.json");
    Sprites::Add(key, std::const_pointer_cast<Texture>(ReadTexture(key)));
    return Unowned(Sprites::Find(key));
}

// --- Materials: {"Shader": "UI/Mask", "Queue": 3100, "Keywords": ["GLOW"],
//                 "Values": {"_Width": 0.2, "_Color": "#ffcc00", "_Area": [0, 0, 1, 1], "_Noise": "Effects/Noise.png"}}

void ReadProperty(const common::JsonValue& json, PropertyBlock& values) {
    PropertyId id = Property(json.Name());
    if (json.IsNumber()) return values.Set(id, float(json.AsDouble()));
    if (json.IsList()) {
        glm::vec4 vector(0);
        if (json.Count() > 4) json.Fail("expected up to four numbers");
        ReadFloats(json, {&vector.x, json.Count()});
        return values.Set(id, vector);
    }
    std::string_view text = json.AsText();
    if (text.find('.') != text.npos)
        return values.Set(id, std::const_pointer_cast<Texture>(ReadTexture(std::string(text))));
    Color color;
    std::vector<Link> links;
    ReadValue(json, KindOf<Color>, &color, links);
    values.Set(id, color);
}

std::shared_ptr<const Material> ReadMaterial(const std::string& key) {
    common::JsonDocument document = common::JsonDocument::Load(common::ContentFile(key));
    const common::JsonValue& json = document.Root();
    const common::JsonValue& shader = json.At("Shader");
    if (!FindShader(shader.AsText())) shader.Fail("no such shader");
    auto material = std::make_shared<Material>(shader.AsText());
    for (const common::JsonValue& member : json) {
        if (member.Name() == "Queue")
            material->RenderQueue = int(member.AsInt(0, 5000));
        else if (member.Name() == "Keywords")
            for (const common::JsonValue& each : member.AsList()) material->EnableKeyword(each.AsText());
        else if (member.Name() == "Values")
            for (const common::JsonValue& each : member.AsObject()) ReadProperty(each, material->Values);
        else if (member.Name() != "Shader")
            member.Fail("a material has no such field");
    }
    return material;
}

std::shared_ptr<const SoundClip> Silence() {
    auto clip = std::make_shared<SoundClip>();
    clip->IsReady = true;
    return clip;
}

[[maybe_unused]] const bool ReadsFiles = [] {
    // Load logs what is wrong with a broken file.
    Sprites::ReadFile = [](std::string_view name) { return IsAsset(name) ? &Load<Sprite>(name) : nullptr; };
    Renderer::ReadMaterial = [](const std::string& name) {
        return IsAsset(name) ? Unowned(&Load<Material>(name)) : nullptr;
    };
    return true;
}();

[[maybe_unused]] const bool AreKnown[] = {
    AddAssetReader<Texture>(&ReadTexture, &WhiteTexture),
    AddAssetReader<Sprite>(&ReadSprite, [] { return Unowned(&Sprites::Get("")); }),
    AddAssetReader<Material>(&ReadMaterial, [] { return std::make_shared<Material>(); }),
    AddAssetReader<AnimationClip>([](const std::string& key) { return Found<AnimationClip>(FindClip(key)); },
                                  [] { return std::make_shared<AnimationClip>(); }),
    AddAssetReader<SoundClip>([](const std::string& key) { return Found<SoundClip>(FindSound(key)); }, &Silence),
};

} // namespace
} // namespace engine
