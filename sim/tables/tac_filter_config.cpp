#include "sim/tables/tac_filter_config.h"

#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim {
namespace {

TableIndex<TacFilter> s_filterDict;
std::unordered_map<int32_t, std::vector<const TacFilter*>> s_dict; // by tactical prop id, in table order
TableStatics s_tacFilterStatics(s_filterDict, s_dict);

} // namespace

TABLE_ASSET(TacFilterConfig)

void TacFilterConfig::InitConfig(FrameCore& f) {
    if (s_filterDict) return;
    auto table = FindInvariantTable<TacFilterConfig>(f, "Filter/TacFilterConfig");
    TableIndex<TacFilter> filters(table);
    std::unordered_map<int32_t, std::vector<const TacFilter*>> byProp;
    for (TacFilter& filter : table->Filters) try {
            filter._TacIds = ParseInts(filter.TacIds);
            if (!filters.TryAdd(filter.Id, filter)) continue; // the first row with an id applies
            for (int32_t tacId : filter._TacIds) {
                std::vector<const TacFilter*>& list = byProp[tacId];
                if (list.empty() || list.back() != &filter) list.push_back(&filter);
            }
        } catch (const common::Error&) {
            FailAt(LocationOf(*table, LoadingField));
        }
    s_dict = std::move(byProp);
    s_filterDict = std::move(filters);
}

const TacFilter& TacFilterConfig::GetFilter(int32_t id) {
    return s_filterDict.Get(id, "TacFilterConfig__GetFilter__NotFound__");
}

const std::vector<const TacFilter*>& TacFilterConfig::GetFilterDIct(int32_t tacId) {
    auto found = s_dict.find(tacId);
    if (found == s_dict.end()) FailWithKey("TacFilterConfig__GetFilterDIct__NotFound__", KeyText(tacId));
    return found->second;
}

void TacFilterConfig::UpdateAllFilter(ThreadFrameView f, EntityHandle entity) {
    ProfilerScope scope("TacFilterConfig__UpdateAllFilter");
    Knapsack& knapsack = f->Get<Knapsack>(entity);
    if (knapsack.TacId == 0) return;
    FilterTerms coolDown, throwDistance;
    const FilterContainer* container = f->TryGet<FilterContainer>(entity);
    if (auto found = s_dict.find(knapsack.TacId); found != s_dict.end() && container) {
        FrameDictionary<int32_t, int32_t> held = f->Resolve(container->TacFilterDict);
        for (const TacFilter* filter : found->second)
            if (const int32_t* count = held.TryGet(filter->Id))
                (filter->Type == TacPropertyType::CoolDown ? coolDown : throwDistance).Add(*filter, *count);
    }
    ProfilerScope write("TacFilterConfig__UpdateAllFilter__222");
    const TacticalPropData& data = TacticalPropConfig::GetData(knapsack.TacId);
    knapsack.CoolDown = std::max(0, coolDown.Apply(data.CoolDown));
    knapsack.ThrowDistance = Max(0, throwDistance.Apply(data.ThrowDistance));
}

} // namespace sim
