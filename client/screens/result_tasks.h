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

class AnimationController;
class DuvText;

// One task on the result screen. Its bar moves from the progress before the battle to the new one.
class UIResultTaskItem : public engine::Component {
  public:
    static constexpr float FullWidth = 276;
    engine::Ref<AnimationController> animationController;
    engine::Ref<engine::Image> taskIcon;
    engine::Ref<DuvText> taskDescribeText;
    engine::Ref<engine::Text> taskProgressText;
    engine::Ref<engine::Image> taskProgressWhiteImage; // moves first
    engine::Ref<engine::Object> taskProgressImage;
    engine::Ref<engine::Object> doneBg, doneProgress, doneHook;
    float taskRollingTime = 0.2f; // seconds for each of the two bars

    // waitTime: ms before the bars move
    engine::ComponentTask<> Show(ResultTaskData taskData, int32_t changeValue, int32_t waitTime);
    void Hide();
    void UpdateDoneUI();
    void OnFrame() override;

  private:
    void ShowProgress(float progress);
    enum class Phase : uint8_t { None, White, Color } m_phase = Phase::None;
    float m_time = 0;
    int32_t m_taskProgress = 0, m_taskMaxProgress = 0, m_taskChangeProgress = 0;
};

// Up to three tasks that progressed in the battle, shown one after the other.
class UIResultAnimationTask : public engine::Component {
  public:
    std::vector<engine::Ref<UIResultTaskItem>> taskItems;
    float taskShowTime = 120; // seconds that the list is shown
    engine::Ref<engine::Animation> buttonAnimation;

    void InitData(const wire::SettlePlayerPacket& packet);
    int32_t GetTaskChangeValueById(int32_t id) const;
    engine::ComponentTask<> Play();
    void InitTask();
    const std::vector<ResultTaskData>& Tasks() const { return m_taskDataList; }

  private:
    wire::SettlePlayerPacket m_settlementPacket;
    std::vector<ResultTaskData> m_taskDataList;
    bool m_hasData = false;
    engine::Ref<engine::Object> m_taskNode;
};

} // namespace client
