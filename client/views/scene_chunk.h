#pragma once
#include <functional>
#include <vector>

#include "client/tables/table.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"

namespace client {

struct ChunkLine { // on the ground: east and north
    float startX = 0, startZ = 0, endX = 0, endZ = 0;
    RECORD(ChunkLine, 0, startX, startZ, endX, endZ)
};

// A part of a map that is made when the followed player first comes near: into the circle and, within it, the polygon.
class GameSceneAssetLoad : public engine::Component {
  public:
    bool isEnable = true;
    ModelAsset assetReference;
    engine::Ref<engine::Object> testAsset; // stands there while the map is drawn up, and goes when it is played
    std::vector<ChunkLine> lines;
    float centerX = 0, centerZ = 0, radius = 0;

    static bool HasLoad(); // one has begun; true without any
    static bool HasLoadEnd();
    void LoadAsset(std::function<void()> callback);
    void CheckIn();

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    engine::ComponentTask<> Load(std::function<void()> callback);
    bool m_loadIsStart = false, m_loadIsEnd = false;
    double m_retryTime = 0; // after a failed load
};

} // namespace client
