#include "client/views/scene_chunk.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/tables/battle_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/interaction_config.h"

namespace client {

COMPONENT(GameSceneAssetLoad, engine::Component, isEnable, assetReference, testAsset, lines, centerX, centerZ, radius)

static std::vector<engine::Ref<GameSceneAssetLoad>> s_items;

bool GameSceneAssetLoad::HasLoad() {
    return s_items.empty() || std::ranges::any_of(s_items, [](const auto& item) { return item->m_loadIsStart; });
}
bool GameSceneAssetLoad::HasLoadEnd() {
    return HasLoad() &&
           std::ranges::all_of(s_items, [](const auto& item) { return !item->m_loadIsStart || item->m_loadIsEnd; });
}

void GameSceneAssetLoad::OnAwake() {
    if (!isEnable) return;
    if (testAsset) testAsset->Destroy();
    s_items.emplace_back(this);
}
void GameSceneAssetLoad::OnDestroy() {
    std::erase_if(s_items, [this](const auto& item) { return !item || item == this; });
}
void GameSceneAssetLoad::OnFrame() {
    if (isEnable && !m_loadIsStart && engine::Time::Now() >= m_retryTime) CheckIn();
}

void GameSceneAssetLoad::CheckIn() {
    if (m_loadIsStart) return;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* pose = frame ? frame->TryGet<lockstep::Pose3D>(CameraFollow::Followed()) : nullptr;
    if (!pose) return;
    const glm::vec3 at = ToScene(pose->Position);
    const float x = at.x - centerX, z = at.z - centerZ;
    if (x * x + z * z > radius * radius) return;
    std::vector<sim::LineData> edges;
    for (const ChunkLine& line : lines)
        edges.push_back(
            {{FromFloat(line.startX), FromFloat(line.startZ)}, {FromFloat(line.endX), FromFloat(line.endZ)}});
    if (sim::InteractionConfig::IntersectionIsSingular(edges, pose->Position.XZ())) LoadAsset({});
}

void GameSceneAssetLoad::LoadAsset(std::function<void()> callback) {
    if (m_loadIsStart) return;
    m_loadIsStart = true;
    m_loadIsEnd = false;
    Load(std::move(callback));
}
engine::ComponentTask<> GameSceneAssetLoad::Load(std::function<void()> callback) {
    engine::Object* made = co_await BattleAssetConfig::GetModelAsync(assetReference, &Owner(), false);
    if (!made) { // failed: try again in 5 s
        m_loadIsStart = false;
        m_retryTime = engine::Time::Now() + 5;
        co_return;
    }
    m_loadIsEnd = true;
    made->Position = glm::vec3(0);
    made->Rotation = glm::quat(1, 0, 0, 0);
    made->Scale = glm::vec3(1);
    if (callback) callback();
}

} // namespace client
