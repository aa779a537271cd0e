#pragma once
#include <unordered_map>
#include <vector>

#include "lockstep/assets/asset.h"
#include "sim/model/core.h"

// Preloads the bots' assets before the first battle. The tables that link to them have loaded them already, so this
// only collects and counts them. Call it on the client's main thread.
namespace sim {

class AIAction;
class AvatarConfig;
class GOAPDefaultAction;
class GOAPDefaultGoal;
class GOAPRoot;
class NpcConfig;

namespace AICoreSystem {

struct AssetLoadHandle {
    AssetId Id;
    const SimAsset* Asset = nullptr;
};

// All preloaded assets by id. The asset registry owns them.
extern std::unordered_map<AssetId, const SimAsset*> AssetObjectCache;
// Roots found by PreloadAIAssetsAsync, to be passed to AssetResourceAsyncDone.
extern std::vector<AssetLoadHandle> AssetResourceAsyncList;

// Preloads the planner roots of all avatars and NPCs. Adds the results of CacheGOAPAsset to count.
void PreloadAIAssetsSync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs,
                         int32_t& count);
// Only collects the roots in AssetResourceAsyncList.
void PreloadAIAssetsAsync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs);
// Preloads one root, and adds the result of CacheGOAPAsset to count.
void AssetResourceAsyncDone(const AssetRegistry& assets, const AssetLoadHandle& handle, int32_t& count);

// Preloads one table row per step, to spread the work over several rendered frames.
class PreloadAIAssetsCoroutine {
  public:
    // The registry and the tables must live until the last step.
    PreloadAIAssetsCoroutine(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs)
        : m_assets(assets), m_avatars(avatars), m_npcs(npcs) {}
    bool MoveNext(); // false: nothing was left to do

  private:
    const AssetRegistry& m_assets;
    const AvatarConfig& m_avatars;
    const NpcConfig& m_npcs;
    size_t m_next = 0;
};

// Add an asset, and all that it refers to, to AssetObjectCache. Return their number: an asset that several others
// use counts each time, the planner's goals and actions don't count.
int32_t CacheGOAPAsset(const AssetRegistry& assets, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(const AssetRegistry& assets, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(const AssetRegistry& assets, const GOAPDefaultAction& action);
int32_t CacheAIAction(const AssetRegistry& assets, const AIAction& action);
int32_t CacheFunctionAsset(const AssetRegistry& assets, AssetId id);

int32_t InitAIAssets(Frame& frame); // number of assets that the planner roots of all avatars use
// Return the number of assets that an asset of the frame refers to, itself included. AssetObjectCache isn't changed.
int32_t CacheGOAPAsset(Frame& frame, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(Frame& frame, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(Frame& frame, const GOAPDefaultAction& action);
int32_t CacheAIAction(Frame& frame, const AIAction& action);
int32_t CacheFunctionAsset(Frame& frame, AssetId id);

} // namespace AICoreSystem
} // namespace sim
