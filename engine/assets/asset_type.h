#pragma once
// Implementation of the function templates in assets.h, which includes this file.

namespace engine {

// How assets of one class are loaded.
struct AssetType {
    std::string_view Name;
    const void* ClassTag = nullptr;
    std::function<std::shared_ptr<const void>(const std::string& key)> Read;
    std::function<std::shared_ptr<const void>()> MakePlaceholder;
    ReadOn Thread = ReadOn::MainThread;
    std::shared_ptr<const void> Placeholder; // created when first needed
};

const void* LoadAsset(AssetType& type, std::string_view key);    // never null: the placeholder if missing or broken
const void* TryLoadAsset(AssetType& type, std::string_view key); // null: missing or broken
const void* PlaceholderOf(AssetType& type);
AssetHandle StartLoadAsset(AssetType& type, std::string key);
void ReadData(std::string_view path, const Kind& kind, std::string_view className, void* value); // scene/template.h

template <class T>
AssetType& EmptyAssetType() {
    static AssetType type{common::TypeName<T>(), AssetHandle::ClassTag<T>(), {}, {}, ReadOn::MainThread, {}};
    return type;
}
template <>
AssetType& EmptyAssetType<Object>(); // reads templates

template <class T>
AssetType& AssetTypeOf() {
    AssetType& type = EmptyAssetType<T>();
    if constexpr (common::IsRecord<T>) {
        if (type.Read) return type;
        type.Read = [](const std::string& key) {
            auto value = std::make_shared<T>();
            ReadData(key, KindOf<T>, T::TypeName, value.get());
            return value;
        };
        type.MakePlaceholder = [] { return std::make_shared<T>(); };
    }
    return type;
}

template <class T>
bool AddAssetReader(AssetReader<T> read, AssetMaker<T> placeholder, ReadOn thread) {
    AssetType& type = EmptyAssetType<T>();
    type.Read = std::move(read);
    type.MakePlaceholder = std::move(placeholder);
    type.Thread = thread;
    return true;
}

template <class T>
const T& Load(std::string_view key) {
    return *static_cast<const T*>(LoadAsset(AssetTypeOf<T>(), key));
}
template <class T>
bool IsPlaceholder(const T& asset) {
    return AssetTypeOf<T>().Placeholder.get() == &asset;
}
template <class T>
const T* TryLoad(std::string_view key) {
    return static_cast<const T*>(TryLoadAsset(AssetTypeOf<T>(), key));
}
template <class T>
AssetHandle StartLoad(std::string key) {
    return StartLoadAsset(AssetTypeOf<T>(), std::move(key));
}
template <class T>
common::Task<const T*> LoadAsync(std::string key) {
    AssetHandle handle = StartLoad<T>(key);
    co_await handle.GetTask();
    if (const T* asset = handle.Get<T>()) co_return asset;
    co_return static_cast<const T*>(PlaceholderOf(AssetTypeOf<T>()));
}

} // namespace engine
