#include "client/hud/ui_poison_circle_control.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/effects/audio_manager.h"
#include "client/framework/content_ticks.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_result_data.h"
#include "engine/animation/animation.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

COMPONENT(UIPoisonCircleControl, SimViewCallbacks, sliderNode, fillNode, waitNode, shrinkNode, waitFillImg,
          shrinkFill1Img, maxFillValue, progressText, timeNode, timeImg, timeText, timeAudio, timeAn, timeAns, tipNode,
          warnNode, warnAudio, warnAn, timeTipNode, sliderTipNode, showTimer1, showTimer2, showTimer3)

static bool IsShown(const Ref<Object>& node) { return node && node->IsActive(); }
static void ShowWithSound(const Ref<Object>& node, const Ref<AudioSourceInfo>& sound) {
    if (IsShown(node)) return;
    SetShown(node, true);
    if (sound) AudioManager::Instance().PlaySound(*sound);
}

void UIPoisonCircleControl::OnUpdateView(sim::Frame& frame) {
    if (LoggerManager::OpenTest && engine::Input::IsHeld(engine::Key::O)) // testers hold O to look at the number
        return ShowWithSound(timeNode, timeAudio);
    if (BattleResultData::IsEnd) {
        for (const auto* node : {&timeNode, &tipNode, &warnNode, &timeTipNode, &sliderTipNode}) SetShown(*node, false);
        return;
    }
    const auto* circle = frame.TryGet<sim::PoisonCircle>(frame.Global()->PoisonCircleEntity);
    if (!circle) return;
    const Stage stage = StageOf(frame, *circle);
    ShowClock(stage);
    ShowNumber(stage);
    ShowWarning(stage);

    const bool isFirst = circle->CurrIndex == 0, hasTips = isFirst && CameraFollow::OpenNewbieTip();
    const int age = frame.Number() - circle->CreateTime;
    SetShown(tipNode,
             frame.GameStatus() == sim::GameStatus::Gaming && isFirst && age > 0 && age < showTimer3 * ContentTicks);
    SetShown(timeTipNode, hasTips && IsShown(timeNode));
    SetShown(sliderTipNode, hasTips && IsShown(fillNode) && circle->InShrink);
}

UIPoisonCircleControl::Stage UIPoisonCircleControl::StageOf(const sim::Frame& frame, const sim::PoisonCircle& circle) {
    const auto* data = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle.CurrIndex);
    const int now = frame.Number();
    if (!data || circle.CreateTime == 0 || now < circle.CreateTime) return {};
    const int waits = circle.StartShrinkTime - now;
    if (waits > 0) return {waits, circle.StartShrinkTime - circle.CreateTime, true};
    const float total = ToFloat(circle.MaxRadius - data->MinRadius),
                rest = ToFloat(circle.CurrRadius - data->MinRadius);
    if (total <= 0) return {};
    // Calculated from the radius, as the shrinking may have paused.
    return {int(std::lround(float(data->ShrinkTime) * rest / total)), data->ShrinkTime, false};
}

void UIPoisonCircleControl::ShowClock(Stage stage) {
    if (stage.Left > 0) {
        SetShown(waitNode, stage.IsWaiting);
        SetShown(waitFillImg, stage.IsWaiting);
        SetShown(shrinkNode, !stage.IsWaiting);
        SetShown(shrinkFill1Img, !stage.IsWaiting);
        (stage.IsWaiting ? waitFillImg : shrinkFill1Img)->fillAmount =
            maxFillValue * float(stage.Left) / float(stage.Whole);
        ShowSecond(stage.Left / sim::PrototypeConfig::UpdateFPS());
    }
    SetShown(sliderNode, stage.Left > 0); // after its parts, otherwise the last stage's sound plays again
    SetShown(fillNode, stage.Left > 0);
}
void UIPoisonCircleControl::ShowSecond(int second) {
    if (std::exchange(m_lastSecond, second) == second) return;
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d", second / 60, second % 60);
    progressText->text = ProgressTime = text;
}

void UIPoisonCircleControl::ShowNumber(Stage stage) {
    const int whole = showTimer1 * ContentTicks;
    if (!stage.IsWaiting || stage.Left < ContentTicks || stage.Left >= whole) return SetShown(timeNode, false);
    ShowWithSound(timeNode, timeAudio);
    timeImg->fillAmount = float(stage.Left) / float(whole);
    const int second = stage.Left / sim::PrototypeConfig::UpdateFPS();
    if (std::exchange(m_lastNum, second) == second) return;
    timeText->text = std::to_string(second);
    if (timeAn && std::ranges::count(timeAns, second)) timeAn->Play();
}

void UIPoisonCircleControl::ShowWarning(Stage stage) {
    if (!stage.IsWaiting || stage.Left >= showTimer2 * ContentTicks) return SetShown(warnNode, false);
    ShowWithSound(warnNode, warnAudio);
    if (warnAn && !warnAn->IsPlaying()) warnAn->Play();
}

} // namespace client
