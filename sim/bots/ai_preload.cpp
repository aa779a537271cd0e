#include "sim/bots/ai_preload.h"

#include "sim/bots/ai_function.h"
#include "sim/bots/goap.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_config.h"

namespace sim::AICoreSystem {

std::unordered_map<AssetId, const SimAsset*> AssetObjectCache;
std::vector<AssetLoadHandle> AssetResourceAsyncList;

namespace {

template <class Fn>
void ForEachRoot(const AssetRegistry& assets, const std::vector<AssetId>& ids, Fn&& fn) {
    for (AssetId id : ids)
        if (const SimAsset* root = assets.Find(id)) fn(AssetLoadHandle{id, root});
}

int32_t CacheFunctions(const AssetRegistry& assets, const AIAsset& asset) {
    int32_t count = 0;
    for (const AssetLink& link : asset.GetFunctionRefs()) count += CacheFunctionAsset(assets, link.Id);
    return count;
}

// A goal or an action: what its parameters and its lists of AI actions lead to.
int32_t CacheWithLists(const AssetRegistry& assets, const AIAsset& asset,
                       std::initializer_list<const AIActionList*> lists) {
    int32_t count = CacheFunctions(assets, asset);
    for (const AIActionList* list : lists)
        for (const AIAction* action : list->Actions) count += CacheAIAction(assets, *action);
    AssetObjectCache.emplace(asset.Id, &asset);
    return count;
}

} // namespace

int32_t CacheFunctionAsset(const AssetRegistry& assets, AssetId id) {
    if (!id.IsValid()) return 0;
    const auto* function = assets.Find<AIFunction>(AssetLink{id});
    if (!function) {
        SimLog::Error("Can't find FunctionAsset {0}", id);
        return 0;
    }
    AssetObjectCache.emplace(id, function);
    return 1 + CacheFunctions(assets, *function);
}

int32_t CacheAIAction(const AssetRegistry& assets, const AIAction& action) {
    AssetObjectCache.emplace(action.Id, &action);
    return 1 + CacheFunctions(assets, action);
}

int32_t CacheGOAPDefaultGoal(const AssetRegistry& assets, const GOAPDefaultGoal& goal) {
    return CacheWithLists(assets, goal, {&goal.OnInitPlanningLinks, &goal.OnActivateLinks, &goal.OnDeactivateLinks});
}
int32_t CacheGOAPDefaultAction(const AssetRegistry& assets, const GOAPDefaultAction& action) {
    return CacheWithLists(assets, action, {&action.OnActivateLinks, &action.OnUpdateLinks, &action.OnDeactivateLinks});
}

int32_t CacheGOAPAsset(const AssetRegistry& assets, const GOAPRoot& root) {
    int32_t count = 1;
    for (const GOAPGoal* each : root.Goals)
        if (const auto* goal = dynamic_cast<const GOAPDefaultGoal*>(each)) count += CacheGOAPDefaultGoal(assets, *goal);
    for (const GOAPAction* each : root.Actions)
        if (const auto* action = dynamic_cast<const GOAPDefaultAction*>(each))
            count += CacheGOAPDefaultAction(assets, *action);
    AssetObjectCache.emplace(root.Id, &root);
    return count;
}

void AssetResourceAsyncDone(const AssetRegistry& assets, const AssetLoadHandle& handle, int32_t& count) {
    if (const auto* root = dynamic_cast<const GOAPRoot*>(handle.Asset)) {
        count += CacheGOAPAsset(assets, *root);
        return;
    }
    if (const auto* other = dynamic_cast<const AIAsset*>(handle.Asset)) CacheFunctions(assets, *other);
    ++count;
}

void PreloadAIAssetsSync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs,
                         int32_t& count) {
    auto done = [&](const AssetLoadHandle& handle) { AssetResourceAsyncDone(assets, handle, count); };
    for (const AvatarData& data : avatars.Avatars) ForEachRoot(assets, data.GOAPRootGUID, done);
    for (const NpcData& data : npcs.NpcDatas) ForEachRoot(assets, data.GOAPRootGUID, done);
}

void PreloadAIAssetsAsync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs) {
    auto wait = [](const AssetLoadHandle& handle) { AssetResourceAsyncList.push_back(handle); };
    for (const AvatarData& data : avatars.Avatars) ForEachRoot(assets, data.GOAPRootGUID, wait);
    for (const NpcData& data : npcs.NpcDatas) ForEachRoot(assets, data.GOAPRootGUID, wait);
}

bool PreloadAIAssetsCoroutine::MoveNext() {
    const size_t avatars = m_avatars.Avatars.size();
    if (m_next >= avatars + m_npcs.NpcDatas.size()) return false;
    const std::vector<AssetId>& roots =
        m_next < avatars ? m_avatars.Avatars[m_next].GOAPRootGUID : m_npcs.NpcDatas[m_next - avatars].GOAPRootGUID;
    ++m_next;
    int32_t count = 0;
    ForEachRoot(m_assets, roots,
                [&](const AssetLoadHandle& handle) { AssetResourceAsyncDone(m_assets, handle, count); });
    return true;
}

} // namespace sim::AICoreSystem
