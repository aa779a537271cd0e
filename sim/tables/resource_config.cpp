#include "sim/tables/resource_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<ResourceData> s_resourceDb;
TableStatics s_resourceStatics(s_resourceDb);

} // namespace

TABLE_ASSET(ResourceConfig)

void ResourceConfig::InitConfig(FrameCore& f) {
    if (s_resourceDb) return;
    auto table = FindInvariantTable<ResourceConfig>(f, "ResourceConfig");
    s_resourceDb = BuildIndex(table, table->Resources, &ResourceData::Id, [](ResourceData& data) {
        for (ResItemData& item : data.Items) {
            item._Nums = ParseInts(item.Nums);
            item._Qualitites = ParseInts(item.Qualitites);
        }
    });
}

const ResourceData& ResourceConfig::GetResourceDataById(int32_t resourceId) {
    return s_resourceDb.Get(resourceId, "ResourceConfig__GetResourceDataById__NotFound__");
}

} // namespace sim
