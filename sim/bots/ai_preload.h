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

// These add the number of assets visited to count. An asset that several others use counts each time.
void PreloadAIAssetsSync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs,
                         int32_t& count);
void PreloadAIAssetsAsync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs);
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

// Return how many assets each refers to; goals and actions themselves don't count.
int32_t CacheGOAPAsset(const AssetRegistry& assets, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(const AssetRegistry& assets, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(const AssetRegistry& assets, const GOAPDefaultAction& action);
int32_t CacheAIAction(const AssetRegistry& assets, const AIAction& action);
int32_t CacheFunctionAsset(const AssetRegistry& assets, AssetId id);

// The same for the assets of a frame. InitAIAssets counts those of all avatars. Here goals and actions themselves
// count, too, and AssetObjectCache isn't changed.
int32_t InitAIAssets(Frame& frame);
int32_t CacheGOAPAsset(Frame& frame, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(Frame& frame, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(Frame& frame, const GOAPDefaultAction& action);
int32_t CacheAIAction(Frame& frame, const AIAction& action);
int32_t CacheFunctionAsset(Frame& frame, AssetId id);

} // namespace AICoreSystem
} // namespace sim
