#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "client/framework/singleton.h"
#include "common/routine.h"

// Fills caches before a battle, so that its first shots and effects hold up no frame: effects and bullets in their
// pools, copies of the graphs, the bots' assets. Nobody waits for it.
namespace client {

class PreloadController : public UGlobalSingleton<PreloadController> {
  public:
    void PreloadAll(); // the first call does the work

    void PreloadAIAssetSync();
    void PreloadAIAssetAsync();                // in the next frame
    common::Routine PreloadAIAssetCoroutine(); // the same for who wants to wait

    // What the views of bullets bring to it: they make that many hidden instances in the background.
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
    float m_LastDumpTime = 0; // seconds until the next dump
    std::thread SubThread;    // makes the graphs' copies
    int32_t PreloadCount = 0; // of the bots' assets
    std::chrono::steady_clock::time_point m_aiStart;
};

} // namespace client
