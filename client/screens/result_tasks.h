#pragma once
#include <vector>

#include "client/framework/game_data.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"
#include "wire/match_packets.h"

namespace engine {
class Animation;
struct Image;
struct Text;
} // namespace engine
namespace client {

using namespace wire;

class AnimationController;
class DuvText;

// One task of the result screen: its bar rolls from how far it was to how far it is.
class UIResultTaskItem : public engine::Component {
  public:
    static constexpr float FullWidth = 276;
    engine::Ref<AnimationController> animationController;
    engine::Ref<engine::Image> taskIcon;
    engine::Ref<DuvText> taskDescribeText;
    engine::Ref<engine::Text> taskProgressText;
    engine::Ref<engine::Image> taskProgressWhiteImage; // runs ahead
    engine::Ref<engine::Object> taskProgressImage;
    engine::Ref<engine::Object> doneBg, doneProgress, doneHook;
    float taskRollingTime = 0.2f; // seconds of each of the two

    engine::ComponentTask<> Show(ResultTaskData taskData, int32_t changeValue, int32_t waitTime); // ms until it rolls
    void Hide();
    void UpdateDoneUI();
    void OnFrame() override;

  private:
    void ShowProgress(float progress);
    enum class Phase : uint8_t { None, White, Color } m_phase = Phase::None;
    float m_time = 0;
    int32_t m_taskProgress = 0, m_taskMaxProgress = 0, m_taskChangeProgress = 0;
};

// Up to three tasks that the battle has brought on, one after the other.
class UIResultAnimationTask : public engine::Component {
  public:
    std::vector<engine::Ref<UIResultTaskItem>> taskItems;
    float taskShowTime = 120; // seconds that the whole list stays
    engine::Ref<engine::Animation> buttonAnimation;

    void InitData(const SettlePlayerPacket& packet);
    int32_t GetTaskChangeValueById(int32_t id) const;
    engine::ComponentTask<> Play();
    void InitTask();
    const std::vector<ResultTaskData>& Tasks() const { return m_taskDataList; }

  private:
    SettlePlayerPacket m_settlementPacket;
    std::vector<ResultTaskData> m_taskDataList;
    bool m_hasData = false;
    engine::Ref<engine::Object> m_taskNode;
};

} // namespace client
