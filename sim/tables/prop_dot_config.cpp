#include "sim/tables/prop_dot_config.h"

#include "sim/tables/table_load.h"
#include "sim/tables/weights.h"

namespace sim {
namespace {

PerScene<std::shared_ptr<const PropDotConfig>> s_propDotTable;

} // namespace

TABLE_ASSET(PropDotConfig)

void PropDotConfig::InitConfig(FrameCore& f) { s_propDotTable = FindSceneTable<PropDotConfig>(f); }

const std::vector<PropDotData>& PropDotConfig::GetPropDots() {
    return RecordsOf(*s_propDotTable, &PropDotConfig::PropDots);
}
const std::vector<PropBoxDotData>& PropDotConfig::GetPropBoxDots() {
    return RecordsOf(*s_propDotTable, &PropDotConfig::PropBoxDots);
}

int32_t PropDotConfig::GetCount(Frame& f, std::span<const int32_t> pairs) {
    int drawn = DrawWeighted(f, int(pairs.size() / 2), [&](int i) { return pairs[size_t(i) * 2 + 1]; });
    return drawn < 0 ? 0 : pairs[size_t(drawn) * 2];
}

int32_t PropDotConfig::GetCount(Frame& f, std::span<const ArgumentValue> pairs) {
    std::vector<int32_t> list;
    for (const ArgumentValue& value : pairs) list.push_back(ToInt(value));
    return GetCount(f, list);
}

} // namespace sim
