#pragma once
#include <unordered_map>
#include <vector>

#include "lockstep/assets/asset.h"
#include "sim/model/core.h"

// The bots' assets, gone through before the first battle. Loading a table loads all that it links to, so what is left
// is to gather and to count them. For the client's main thread.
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

// All that was gone through, by id. The assets belong to their registry.
extern std::unordered_map<AssetId, const SimAsset*> AssetObjectCache;
// Roots that PreloadAIAssetsAsync found and nobody has passed to AssetResourceAsyncDone yet.
extern std::vector<AssetLoadHandle> AssetResourceAsyncList;

// Each raises the count by the assets gone through; one that several others use counts each time.
void PreloadAIAssetsSync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs,
                         int32_t& count);
void PreloadAIAssetsAsync(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs);
void AssetResourceAsyncDone(const AssetRegistry& assets, const AssetLoadHandle& handle, int32_t& count);

// One record of the tables with each step, so that it can be spread over several pictures.
class PreloadAIAssetsCoroutine {
  public:
    // The registry and the tables must live until the last step.
    PreloadAIAssetsCoroutine(const AssetRegistry& assets, const AvatarConfig& avatars, const NpcConfig& npcs)
        : m_assets(assets), m_avatars(avatars), m_npcs(npcs) {}
    bool MoveNext(); // false: all was done before

  private:
    const AssetRegistry& m_assets;
    const AvatarConfig& m_avatars;
    const NpcConfig& m_npcs;
    size_t m_next = 0;
};

// How many assets each of them leads to; goals and actions themselves don't count.
int32_t CacheGOAPAsset(const AssetRegistry& assets, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(const AssetRegistry& assets, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(const AssetRegistry& assets, const GOAPDefaultAction& action);
int32_t CacheAIAction(const AssetRegistry& assets, const AIAction& action);
int32_t CacheFunctionAsset(const AssetRegistry& assets, AssetId id);

// The same for the assets that a frame uses: all avatars' roots, then step by step. Goals and actions count too, and
// AssetObjectCache stays as it is.
int32_t InitAIAssets(Frame& frame);
int32_t CacheGOAPAsset(Frame& frame, const GOAPRoot& root);
int32_t CacheGOAPDefaultGoal(Frame& frame, const GOAPDefaultGoal& goal);
int32_t CacheGOAPDefaultAction(Frame& frame, const GOAPDefaultAction& action);
int32_t CacheAIAction(Frame& frame, const AIAction& action);
int32_t CacheFunctionAsset(Frame& frame, AssetId id);

} // namespace AICoreSystem
} // namespace sim
