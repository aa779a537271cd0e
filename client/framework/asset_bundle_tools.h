#pragma once
#include <memory>
#include <string>

#include "common/log.h"
#include "engine/assets/bundle.h"

// Asset bundles in the program's package, opened by name.
namespace client::AssetBundleTools {

std::string BasePath();
std::shared_ptr<engine::AssetBundle> LoadAssetBundle(const std::string& path); // null: not found, logged
void ReportMissing(const std::string& name, bool hasBundle);

template <class T> // null: not found, logged
const T* LoadObject(const std::shared_ptr<engine::AssetBundle>& bundle, const std::string& name) {
    const T* found = bundle ? bundle->Find<T>(name) : nullptr;
    if (!found) ReportMissing(name, bundle != nullptr);
    return found;
}

} // namespace client::AssetBundleTools
