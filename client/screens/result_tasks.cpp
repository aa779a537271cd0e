#include "client/screens/result_tasks.h"

#include <algorithm>

#include "client/framework/logger_manager.h"
#include "client/framework/ui_manager.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_text.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

COMPONENT(UIResultTaskItem, engine::Component, animationController, taskIcon, taskDescribeText, taskProgressText,
          taskProgressWhiteImage, taskProgressImage, doneBg, doneProgress, doneHook, taskRollingTime)
COMPONENT(UIResultAnimationTask, engine::Component, taskItems, taskShowTime, buttonAnimation)

// --- One task

engine::ComponentTask<> UIResultTaskItem::Show(ResultTaskData taskData, int32_t changeValue, int32_t waitTime) {
    const AssetTaskData& record = TaskAssetConfig::GetData(taskData.Id);
    SetSprite(*taskIcon, LobbyAssetConfig::GetSprite(record.sprite));
    m_taskProgress = taskData.Progress;
    m_taskMaxProgress = std::max(record.totalValue, 1);
    m_taskChangeProgress = changeValue;
    taskDescribeText->SetTextKey(record.desc, {record.totalValue});
    taskProgressWhiteImage->fillAmount = float(m_taskProgress) / float(m_taskMaxProgress);
    ShowProgress(float(m_taskProgress));
    animationController->Owner().SetActive(true);
    co_await common::Delay(waitTime);
    m_phase = Phase::White;
}

void UIResultTaskItem::ShowProgress(float progress) {
    taskProgressText->text = common::Format("{0}/{1}", int32_t(progress), m_taskMaxProgress);
    engine::SetWidth(*taskProgressImage, progress * FullWidth / float(m_taskMaxProgress));
}

void UIResultTaskItem::OnFrame() {
    if (m_phase == Phase::None) return;
    const auto end = float(m_taskProgress + m_taskChangeProgress);
    auto rolled = [&] { return m_time * float(m_taskChangeProgress) / taskRollingTime + float(m_taskProgress); };
    if (m_phase == Phase::White) {
        m_time += engine::Time::Delta();
        const bool isOver = m_time >= taskRollingTime;
        taskProgressWhiteImage->fillAmount = (isOver ? end : rolled()) / float(m_taskMaxProgress);
        if (!isOver) return;
        m_time = 0;
        m_phase = Phase::Color;
    }
    m_time += engine::Time::Delta();
    if (m_time < taskRollingTime) return ShowProgress(rolled());
    m_time = 0;
    m_phase = Phase::None;
    ShowProgress(end);
    if (end >= float(m_taskMaxProgress)) UpdateDoneUI();
}

void UIResultTaskItem::UpdateDoneUI() {
    for (const auto& node : {doneBg, doneProgress, doneHook})
        if (node) node->SetActive(true);
}
void UIResultTaskItem::Hide() {
    animationController->Disable([row = engine::Ref<engine::Object>(&animationController->Owner())] {
        if (row) row->SetActive(false);
    });
}

// --- The list

void UIResultAnimationTask::InitTask() {
    if (m_taskNode || taskItems.empty()) return;
    m_taskNode = taskItems[0]->Owner().Parent();
    constexpr float Offset = 0.01f;
    engine::Object* above = m_taskNode->Parent();
    for (int i = 0; i < 2 && above; ++i, above = above->Parent())
        if (above->Rect) UIManager::Instance().SetAnchorsOffset(above, true, Offset);
}

int32_t UIResultAnimationTask::GetTaskChangeValueById(int32_t id) const {
    const auto& changes = m_settlementPacket.MissionChangeData;
    const auto found = std::ranges::find(changes, id, &wire::MissionChangePacket::MissionId);
    return found == changes.end() ? 0 : found->ChangeValue;
}

void UIResultAnimationTask::InitData(const wire::SettlePlayerPacket& packet) {
    constexpr size_t MaxShown = 3;
    InitTask();
    m_settlementPacket = packet;
    m_taskDataList = GameData::GetResultLuaData().TaskList;
    auto share = [this](const ResultTaskData& task) {
        const int32_t total = std::max(TaskAssetConfig::GetData(task.Id).totalValue, 1);
        return std::min(float(task.Progress + GetTaskChangeValueById(task.Id)) / float(total), 1.f);
    };
    // Only tasks with progress: completed ones first, then by the part that is done.
    std::erase_if(m_taskDataList, [this](const ResultTaskData& task) { return GetTaskChangeValueById(task.Id) < 1; });
    std::ranges::stable_sort(m_taskDataList, std::greater(), share);
    if (m_taskDataList.size() > MaxShown) m_taskDataList.resize(MaxShown);
    m_hasData = true;
}

engine::ComponentTask<> UIResultAnimationTask::Play() {
    if (buttonAnimation) buttonAnimation->Play();
    if (!m_hasData || taskItems.empty()) co_return;
    LoggerManager::UWarn("11--->: 播放任务动画: ", m_taskDataList.size());
    const auto* animation = taskItems[0]->animationController->Owner().Get<engine::Animation>();
    const engine::AnimationClip* clip = // the opening animation
        animation && !animation->clip.Path.empty() ? engine::TryLoad<engine::AnimationClip>(animation->clip.Path)
                                                   : nullptr;
    const int32_t step = clip ? int32_t(clip->length * 1000) : 0;
    const size_t shown = std::min(m_taskDataList.size(), taskItems.size());
    for (size_t i = 0; i < shown; ++i) {
        if (i > 0) co_await common::Delay(step);
        taskItems[i]->Show(m_taskDataList[i], GetTaskChangeValueById(m_taskDataList[i].Id), step);
    }
    co_await common::Delay(int32_t(taskShowTime * 1000) + int32_t(m_taskDataList.size()) * step);
    for (size_t i = 0; i < shown; ++i) {
        if (i > 0) co_await common::Delay(step);
        taskItems[i]->Hide();
    }
}

} // namespace client
