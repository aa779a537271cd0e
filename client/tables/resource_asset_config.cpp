#include "client/tables/resource_asset_config.h"

#include "client/tables/table_load.h"
#include "engine/ui/button.h"

namespace client {
CLIENT_TABLE(ResourceAssetConfig)

namespace {
struct RewardAnimations {
    std::vector<RAAnType> Types;
    RowIndex<RAAnType, RAAnData> ByType;
    void Build(ResourceAssetConfig& table) {
        for (const RAAnData& each : table.raAnList) {
            ByType.Add(each.type, each, "ResourceAssetConfig.raAnList.type");
            Types.push_back(each.type);
        }
    }
};
const RewardAnimations& Animations() { return IndexOf<RewardAnimations, ResourceAssetConfig>(); }
} // namespace

ResourceAssetConfig& ResourceAssetConfig::Instance() {
    ResourceAssetConfig& table = ClientTable::Instance();
    table.Init();
    return table;
}
void ResourceAssetConfig::Init() {
    engine::Button::DefaultSound = btnAudioRef.Path;
    Applied.Raise(*this);
}

const std::vector<RAAnType>& ResourceAssetConfig::AllRAAnTypes() { return Animations().Types; }
const ClipAsset* ResourceAssetConfig::GetRAAnAssetRef(RAAnType type) {
    const RAAnData* found = Animations().ByType.Find(type);
    return found ? &found->clip : nullptr;
}
const engine::AnimationClip* ResourceAssetConfig::GetRAAnClip(RAAnType type) {
    const ClipAsset* clip = GetRAAnAssetRef(type);
    return clip ? LoadNamed(*clip) : nullptr;
}

} // namespace client
