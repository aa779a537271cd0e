#include "sim/graphs/sd_var_filter_config.h"

#include "common/log.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<SdVarFilter> s_filterDict;
std::unordered_map<int32_t, std::vector<const SdVarFilter*>> s_keyDict; // filters by variable key
TableStatics s_sdVarFilterStatics(s_filterDict, s_keyDict);

} // namespace

TABLE_ASSET(SdVarFilterConfig)

void SdVarFilterConfig::InitConfig(FrameCore& f) {
    if (s_filterDict) return;
    SdGraphConfig::InitConfig(f); // for the keys of the variables
    auto table = FindInvariantTable<SdVarFilterConfig>(f, "Filter/SdVarFilterConfig");
    std::unordered_map<int32_t, std::vector<const SdVarFilter*>> byKey;
    s_filterDict = BuildIndex(table, table->SdVarFilters, &SdVarFilter::Id, [&](SdVarFilter& filter) {
        std::string_view names = filter.KeyNames; // matched exactly, blanks included
        for (size_t start = 0; start <= names.size();) {
            std::string_view name = names.substr(start, names.find(',', start) - start);
            start += name.size() + 1;
            int32_t key = SdGraphConfig::GetVarKey(name);
            if (key < 0 && !name.empty())
                common::SimLog::Warn("{0}: there is no variable {1}", LocationOf(*table, &filter.KeyNames), name);
            std::vector<const SdVarFilter*>& list = byKey[key];
            if (list.empty() || list.back() != &filter) list.push_back(&filter);
        }
    });
    s_keyDict = std::move(byKey);
}

const SdVarFilter& SdVarFilterConfig::GetFilter(int32_t id) {
    return s_filterDict.Get(id, "SdVarFilterConfig__GetFilter__NotFound__");
}

FixedNum SdVarFilterConfig::GetSdVar(Frame& f, EntityHandle entity, int32_t key, SdVarType type, FixedNum val) {
    auto found = key < 0 ? s_keyDict.end() : s_keyDict.find(key); // key -1 collects names of unknown variables
    const FilterContainer* container = f.TryGet<FilterContainer>(entity);
    if (found == s_keyDict.end() || !container) return val;
    FrameDictionary<int32_t, int32_t> held = f.Resolve(container->SdVarFilterDict);
    FilterTerms terms;
    for (const SdVarFilter* filter : found->second)
        if (filter->Type == type)
            if (const int32_t* count = held.TryGet(filter->Id)) terms.Add(*filter, *count);
    return terms.ApplyFactor(val);
}

} // namespace sim
