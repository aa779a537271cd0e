#include "sim/bots/ai_preload.h"

#include "sim/bots/ai_function.h"
#include "sim/bots/goap.h"
#include "sim/model/frame.h"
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

// Visits and counts all assets that an asset refers to.
struct Walk {
    const AssetRegistry& Assets;
    bool IsPreload; // whether to add the assets to AssetObjectCache; false: counts those of a frame

    void Note(const AIAsset& asset) const {
        if (IsPreload) AssetObjectCache.emplace(asset.Id, &asset);
    }
    int32_t Functions(const AIAsset& asset) const {
        int32_t count = 0;
        for (const AssetLink& link : asset.GetFunctionRefs()) count += Function(link.Id);
        return count;
    }
    int32_t Function(AssetId id) const {
        if (!id.IsValid()) return 0;
        const auto* function = Assets.Find<AIFunction>(AssetLink{id});
        if (!function) {
            SimLog::Error("Can't find FunctionAsset {0}", id);
            return 0;
        }
        Note(*function);
        return 1 + Functions(*function);
    }
    int32_t Action(const AIAction& action) const {
        Note(action);
        return 1 + Functions(action);
    }
    // Counts what the parameters and AI action lists of a planner's goal or action refer to.
    int32_t Lists(const AIAsset& asset, std::initializer_list<const AIActionList*> lists) const {
        Note(asset);
        int32_t count = (IsPreload ? 0 : 1) + Functions(asset);
        for (const AIActionList* list : lists)
            for (const AIAction* action : list->Actions) count += Action(*action);
        return count;
    }
    int32_t Goal(const GOAPDefaultGoal& goal) const {
        return Lists(goal, {&goal.OnInitPlanningLinks, &goal.OnActivateLinks, &goal.OnDeactivateLinks});
    }
    int32_t Action(const GOAPDefaultAction& action) const {
        return Lists(action, {&action.OnActivateLinks, &action.OnUpdateLinks, &action.OnDeactivateLinks});
    }
    int32_t Root(const GOAPRoot& root) const {
        Note(root);
        int32_t count = 1;
        for (const GOAPGoal* each : root.Goals)
            if (const auto* goal = dynamic_cast<const GOAPDefaultGoal*>(each)) count += Goal(*goal);
        for (const GOAPAction* each : root.Actions)
            if (const auto* action = dynamic_cast<const GOAPDefaultAction*>(each)) count += Action(*action);
        return count;
    }
};
Walk Preload(const AssetRegistry& assets) { return {assets, true}; }
Walk ForFrame(const Frame& frame) { return {frame.Assets(), false}; }

} // namespace

using Assets = const AssetRegistry&;
int32_t CacheFunctionAsset(Assets assets, AssetId id) { return Preload(assets).Function(id); }
int32_t CacheFunctionAsset(Frame& frame, AssetId id) { return ForFrame(frame).Function(id); }
int32_t CacheAIAction(Assets assets, const AIAction& action) { return Preload(assets).Action(action); }
int32_t CacheAIAction(Frame& frame, const AIAction& action) { return ForFrame(frame).Action(action); }
int32_t CacheGOAPDefaultGoal(Assets assets, const GOAPDefaultGoal& goal) { return Preload(assets).Goal(goal); }
int32_t CacheGOAPDefaultGoal(Frame& frame, const GOAPDefaultGoal& goal) { return ForFrame(frame).Goal(goal); }
int32_t CacheGOAPDefaultAction(Assets assets, const GOAPDefaultAction& action) {
    return Preload(assets).Action(action);
}
int32_t CacheGOAPDefaultAction(Frame& frame, const GOAPDefaultAction& action) { return ForFrame(frame).Action(action); }
int32_t CacheGOAPAsset(Assets assets, const GOAPRoot& root) { return Preload(assets).Root(root); }
int32_t CacheGOAPAsset(Frame& frame, const GOAPRoot& root) { return ForFrame(frame).Root(root); }

int32_t InitAIAssets(Frame& frame) {
    int32_t count = 0;
    for (const AvatarData& data : AvatarConfig::RoleDict())
        for (AssetId id : data.GOAPRootGUID)
            if (const auto* root = id.IsValid() ? frame.Assets().Find<GOAPRoot>(AssetLink{id}) : nullptr)
                count += CacheGOAPAsset(frame, *root);
    return count;
}

void AssetResourceAsyncDone(const AssetRegistry& assets, const AssetLoadHandle& handle, int32_t& count) {
    if (const auto* root = dynamic_cast<const GOAPRoot*>(handle.Asset)) {
        count += CacheGOAPAsset(assets, *root);
        return;
    }
    if (const auto* other = dynamic_cast<const AIAsset*>(handle.Asset)) Preload(assets).Functions(*other);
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
