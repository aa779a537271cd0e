#include "client/framework/asset_bundle_tools.h"

#include "engine/app/device.h"

namespace client::AssetBundleTools {

std::string BasePath() { return engine::Device::PackageFolder() + "/jj"; }

std::shared_ptr<engine::AssetBundle> LoadAssetBundle(const std::string& path) {
    auto bundle = engine::AssetBundle::Open(BasePath() + "/" + path);
    if (!bundle) common::SimLog::Error("AssetBundle({0}) is not found!!!", path);
    return bundle;
}

void ReportMissing(const std::string& name, bool hasBundle) {
    if (hasBundle)
        common::SimLog::Error("Object({0}) is not null!!!", name);
    else
        common::SimLog::Error("AssetBundle is not null!!!");
}

} // namespace client::AssetBundleTools
