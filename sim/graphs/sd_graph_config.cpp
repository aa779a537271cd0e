#include "sim/graphs/sd_graph_config.h"

#include "sim/graphs/sd_graph.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

// Maps names to their indices. A duplicate name has the index of the first one.
struct Keys {
    Keys() = default;
    explicit Keys(const std::vector<std::string>& names) : Names(names) {
        for (size_t i = 0; i < names.size(); ++i) Positions.emplace(names[i], int32_t(i));
    }
    int32_t Find(std::string_view name) const {
        auto found = Positions.find(std::string(name));
        return found == Positions.end() ? -1 : found->second;
    }
    const std::string& Name(int32_t key) const {
        static const std::string none;
        return key < 0 || key >= int32_t(Names.size()) ? none : Names[size_t(key)];
    }
    std::vector<std::string> Names;
    std::unordered_map<std::string, int32_t> Positions;
};

std::shared_ptr<const SdGraphConfig> s_table;
TableIndex<SdGraph> s_dict;
std::vector<ExtraHarmKeyData> s_extraHarmKeys;
Keys s_varKeys, s_eventKeys, s_newbieKeys;
TableStatics s_sdGraphStatics(s_table, s_dict, s_extraHarmKeys, s_varKeys, s_eventKeys, s_newbieKeys,
                              SdGraphConfig::Count);

} // namespace

TABLE_ASSET(SdGraphConfig)

// Sets KeyId here rather than in InitConfig: graphs are copied before the first frame initializes the tables.
void SdGraphConfig::Loaded(AssetRegistry& assets) {
    m_graphs.clear();
    for (const AssetRef<SdGraph>& link : SdGraphs) {
        SimAsset* asset = assets.Find(link.Id);
        if (!asset || asset->ClassName() != "SdGraph")
            throw common::ArgumentError((asset ? asset->Path : ToText(link)) + " is no state graph");
        m_graphs.push_back(static_cast<SdGraph*>(asset));
        m_graphs.back()->KeyId = int32_t(m_graphs.size());
    }
}

void SdGraphConfig::InitConfig(FrameCore& f) {
    if (s_dict) return;
    auto table = FindInvariantTable<SdGraphConfig>(f, "SdGraphConfig");
    TableIndex<SdGraph> graphs(table);
    for (const SdGraph* graph : table->m_graphs) try {
            graphs.Add(graph->ID, *graph);
        } catch (const common::Error&) {
            FailAt(LocationOf(*graph, "ID"));
        }
    s_dict = std::move(graphs);
    s_table = table;
    Count = int32_t(table->m_graphs.size()) + 1;
    s_extraHarmKeys = table->ExtraHarmKeys;
    s_varKeys = Keys(table->VarKeys);
    s_eventKeys = Keys(table->EventKeys);
    s_newbieKeys = Keys(table->NewbieKeys);
    SdNodeClass::FindEventKeys();
}

const SdGraph& SdGraphConfig::GetSdGraph(int32_t id) { return s_dict.Get(id, "SdGraphConfig__GetSdGraph__NotFound__"); }
const std::vector<SdGraph*>& SdGraphConfig::AllGraphs() { return RecordsOf(s_table, &SdGraphConfig::m_graphs); }

int32_t SdGraphConfig::GetVarKey(std::string_view name) { return name.empty() ? -1 : s_varKeys.Find(name); }
const std::string& SdGraphConfig::GetVarKey(int32_t key) { return s_varKeys.Name(key <= 0 ? -1 : key); }
int32_t SdGraphConfig::GetEventKey(std::string_view className) {
    return className.empty() ? -1 : s_eventKeys.Find(className);
}
int32_t SdGraphConfig::GetNewbieKey(std::string_view name) { return s_newbieKeys.Find(name); }
const std::string& SdGraphConfig::GetNewbieKey(int32_t key) { return s_newbieKeys.Name(key); }
const std::vector<ExtraHarmKeyData>& SdGraphConfig::GetExtraHarmKeys() { return s_extraHarmKeys; }

} // namespace sim
