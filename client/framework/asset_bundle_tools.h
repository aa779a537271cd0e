#pragma once
#include <memory>
#include <string>

#include "common/log.h"
#include "engine/assets/bundle.h"

// Bundles that came with the program and are opened by name.
namespace client::AssetBundleTools {

std::string BasePath();
std::shared_ptr<engine::AssetBundle> LoadAssetBundle(const std::string& path); // null: logged
void ReportMissing(const std::string& name, bool hasBundle);

template <class T> // null: logged
const T* LoadObject(const std::shared_ptr<engine::AssetBundle>& bundle, const std::string& name) {
    const T* found = bundle ? bundle->Find<T>(name) : nullptr;
    if (!found) ReportMissing(name, bundle != nullptr);
    return found;
}

} // namespace client::AssetBundleTools
