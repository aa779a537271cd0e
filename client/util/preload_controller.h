#pragma once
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
    void PreloadAIAssetAsync();                // some in each frame
    common::Routine PreloadAIAssetCoroutine(); // the same for who wants to wait

    void OnFrame() override;
    void OnDestroy() override;

  private:
    void DumpCacheCounts();
    void PreloadEffect();
    void PreloadBullet();
    void PreloadSdGraphs();

    bool _isLoaded = false;
    float m_LastDumpTime = 0;
    std::thread SubThread;
    int32_t PreloadCount = 0;
    int64_t m_AIStart = 0;
};

} // namespace client
