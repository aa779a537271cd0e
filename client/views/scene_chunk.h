#pragma once
#include <functional>
#include <vector>

#include "client/tables/table.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"

namespace client {

struct ChunkLine { // edge of a polygon on the ground
    float startX = 0, startZ = 0, endX = 0, endZ = 0;
    RECORD(ChunkLine, 0, startX, startZ, endX, endZ)
};

// Loads a part of a large map when the followed player first is within both the circle and the polygon.
class GameSceneAssetLoad : public engine::Component {
  public:
    bool isEnable = true;
    ModelAsset assetReference;
    engine::Ref<engine::Object> testAsset; // preview for editing the map; destroyed in a battle
    std::vector<ChunkLine> lines;
    float centerX = 0, centerZ = 0, radius = 0;

    static bool HasLoad();    // whether any part has begun to load, or the map has no such parts
    static bool HasLoadEnd(); // HasLoad, and no part is still loading
    void LoadAsset(std::function<void()> callback);
    void CheckIn();

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    engine::ComponentTask<> Load(std::function<void()> callback);
    bool m_loadIsStart = false, m_loadIsEnd = false;
    double m_retryTime = 0; // earliest time of the next attempt, after a failed load
};

} // namespace client
