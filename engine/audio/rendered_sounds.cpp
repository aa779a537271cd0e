#include "engine/audio/rendered_sounds.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <cstring>

namespace engine {

// Cache key. SOUND_MAKER is a checksum of the code that renders sounds, defined in CMakeLists.txt.
static uint64_t KeyOf(std::string_view recipes) {
    return XXH64(recipes.data(), recipes.size(), XXH64(SOUND_MAKER, sizeof(SOUND_MAKER), 0));
}

namespace {

struct Writer {
    std::string Bytes;
    template <class T>
    void Add(const T& value) {
        Bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
    }
    template <class List>
    void AddList(const List& list) {
        Add(uint32_t(list.size()));
        Bytes.append(reinterpret_cast<const char*>(list.data()), list.size() * sizeof(list[0]));
    }
};

struct Reader {
    std::string_view Left;
    bool IsWhole = true;
    template <class T>
    T Take() {
        T value{};
        Copy(&value, sizeof(T));
        return value;
    }
    template <class List>
    List TakeList() {
        const size_t count = Take<uint32_t>();
        List list;
        if (count > Left.size() / sizeof(list[0])) IsWhole = false;
        if (!IsWhole) return list;
        list.resize(count);
        Copy(list.data(), count * sizeof(list[0]));
        return list;
    }

  private:
    void Copy(void* to, size_t size) {
        if (size > Left.size()) IsWhole = false;
        if (!IsWhole || size == 0) return;
        std::memcpy(to, Left.data(), size);
        Left.remove_prefix(size);
    }
};

} // namespace

std::string WriteRenderedSounds(const RenderedSounds& sounds, std::string_view recipes) {
    Writer body;
    body.Add(uint32_t(sounds.size()));
    for (const auto& [name, sound] : sounds) {
        body.AddList(name);
        body.Add(sound.Gain);
        body.Add(uint32_t(sound.Samples.size()));
        for (const std::vector<int16_t>& samples : sound.Samples) body.AddList(samples);
    }
    Writer file;
    file.Add(KeyOf(recipes));
    file.Add(uint64_t(XXH64(body.Bytes.data(), body.Bytes.size(), 0)));
    return file.Bytes + body.Bytes;
}

RenderedSounds ReadRenderedSounds(std::string_view file, std::string_view recipes) {
    Reader reader{file};
    if (reader.Take<uint64_t>() != KeyOf(recipes)) return {};
    if (const auto sum = reader.Take<uint64_t>(); sum != XXH64(reader.Left.data(), reader.Left.size(), 0)) return {};
    RenderedSounds sounds;
    for (uint32_t i = reader.Take<uint32_t>(); i > 0 && reader.IsWhole; --i) {
        RenderedSound& sound = sounds[reader.TakeList<std::string>()];
        sound.Gain = reader.Take<float>();
        for (uint32_t j = reader.Take<uint32_t>(); j > 0 && reader.IsWhole; --j)
            sound.Samples.push_back(reader.TakeList<std::vector<int16_t>>());
    }
    return reader.IsWhole ? sounds : RenderedSounds();
}

} // namespace engine
