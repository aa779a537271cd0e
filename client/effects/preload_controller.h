#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "client/framework/singleton.h"
#include "common/routine.h"

// Fills caches before a battle, so that its first shots and effects delay no frame: the pools of effects and bullets,
// copies of the state graphs, and the bots' assets. Only the graphs are copied on a thread of their own.
namespace client {

class PreloadController : public UGlobalSingleton<PreloadController> {
  public:
    void PreloadAll(); // later calls only log the cache sizes, if that is due

    void PreloadAIAssetSync();
    void PreloadAIAssetAsync();                // in the next frame
    common::Routine PreloadAIAssetCoroutine(); // spread over several frames

    // Set by the views of bullets: each creates this many hidden instances in the background.
    struct BulletPools {
        std::function<void(int32_t id, int32_t count)> PreloadBullet, PreloadHitEffect, PreloadOutEffect;
    };
    static BulletPools& Pools();

    void OnFrame() override;
    void OnDestroy() override;

  private:
    void DumpCacheCounts();
    void PreloadEffect();
    void PreloadBullet();
    void PreloadViews();
    void PreloadSdGraphs();

    bool _isLoaded = false;
    float m_LastDumpTime = 0; // s until the cache sizes are logged again; runs only in calls of PreloadAll
    std::thread SubThread;    // copies the state graphs
    int32_t PreloadCount = 0; // loaded assets of bots
    std::chrono::steady_clock::time_point m_aiStart;
};

} // namespace client
