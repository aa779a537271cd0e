#include "sim/tables/static_collider_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::vector<bool>> s_staticColliders; // by collider index, up to the last listed one

} // namespace

TABLE_ASSET(StaticColliderConfig)

void StaticColliderConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<StaticColliderConfig>(f);
    std::vector<bool> listed;
    for (const int32_t& index : table->StaticColliders) {
        if (index < 0 || index >= 1 << 20)
            throw common::DataError(LocationOf(*table, &index) + ": there is no static collider " +
                                    std::to_string(index));
        if (size_t(index) >= listed.size()) listed.resize(size_t(index) + 1);
        listed[size_t(index)] = true;
    }
    s_staticColliders = std::move(listed);
}

bool StaticColliderConfig::IsNotResist(int32_t index) {
    return index >= 0 && size_t(index) < s_staticColliders->size() && (*s_staticColliders)[size_t(index)];
}

} // namespace sim
