#include "client/hud/ui_poison_circle_control.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/effects/audio_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_map.h"
#include "client/net/battle_result_data.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/stack.h"
#include "engine/ui/text.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

COMPONENT(UIPoisonCircleControl, SimViewCallbacks, tipNode, waitNode, waitFillImg, shrinkNode, shrinkFill1Img,
          maxFillValue, timeNode, timeImg, timeText, timeAudio, timeAn, timeAns, warnNode, warnAudio, warnAn,
          sliderNode, fillNode, progressText, timeTipNode, sliderTipNode, showTimer1, showTimer2, showTimer3,
          lessonsHeight, said)

constexpr int TicksPerSecond = 30;

static bool IsShown(const Ref<Object>& node) { return node && node->IsActive(); }
static void ShowWithSound(const Ref<Object>& node, const Ref<AudioSourceInfo>& sound) {
    if (IsShown(node)) return;
    SetShown(node, true);
    if (sound) AudioManager::Instance().PlaySound(*sound);
}
static float Share(int rest, int whole) { return whole > 0 ? float(rest) / float(whole) : 0; }

void UIPoisonCircleControl::OnAwake() {
    Instance = this;
    m_place = Owner().Rect->Position;
}
void UIPoisonCircleControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    const bool hasLessons = sim::BirthConfig::GameModel1 == sim::GameModel::Challenge;
    Owner().Rect->Position = m_place - glm::vec2(0, hasLessons ? lessonsHeight : 0);
}

static bool SaysSomething(const Object& line) { // one that only holds others is always on
    return line.IsActive() && (line.Children().empty() ||
                               std::ranges::any_of(line.Children(), [](Object* part) { return part->IsActive(); }));
}
void UIPoisonCircleControl::OnFrame() {
    m_isTest = engine::Input::IsHeld(engine::Key::O);
    if (m_isTest) ShowWithSound(timeNode, timeAudio);
    if (!said) return;
    const bool isCovered = UIMap::Instance && UIMap::Instance->IsLive();
    said->alpha = RoomData::IsSelfDead() || isCovered ? 0 : 1;
    bool isFirst = true;
    for (Object* line : said->Owner().Children()) {
        const bool isShown = isFirst && SaysSomething(*line); // what comes on later in this frame waits for the next
        GetOrAddComponent<engine::Group>(*line).alpha = isShown;
        GetOrAddComponent<engine::LayoutItem>(*line).ignore = !isShown;
        isFirst &= !isShown;
    }
}

void UIPoisonCircleControl::OnUpdateView(SimGame& game) {
    if (m_isTest) return;
    if (BattleResultData::IsEnd) {
        for (const auto* node : {&timeNode, &tipNode, &warnNode, &timeTipNode, &sliderTipNode}) SetShown(*node, false);
        return;
    }
    auto& frame = static_cast<sim::Frame&>(*(game.PredictedFrame() ? game.PredictedFrame() : game.VerifiedFrame()));
    const auto* circle = frame.TryGet<sim::PoisonCircle>(frame.Global()->PoisonCircleEntity);
    if (!circle) return;
    const int now = frame.Number(), created = circle->CreateTime;
    const bool isFirst = circle->CurrIndex == 0;
    SetShown(tipNode, frame.GameStatus() == sim::GameStatus::Gaming && isFirst && created < now &&
                          now < created + showTimer3 * TicksPerSecond);

    int rest = 0;
    const sim::PoisonCircleData* stage = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex);
    if (stage && created != 0 && now >= created) {
        const int waits = stage->WaitingTime, shrinks = stage->ShrinkTime;
        rest = created + waits - now;
        const bool isWaiting = rest > 0, isShrinking = !isWaiting && rest + shrinks > 0;
        if (isWaiting || isShrinking) {
            SetShown(waitFillImg, isWaiting);
            SetShown(waitNode, isWaiting);
            SetShown(shrinkFill1Img, isShrinking);
            SetShown(shrinkNode, isShrinking);
        }
        if (isWaiting)
            UpdateWaiting(rest, waits);
        else {
            rest = isShrinking ? rest + shrinks : 0;
            if (isShrinking) shrinkFill1Img->fillAmount = Share(rest, shrinks) * maxFillValue;
            SetShown(warnNode, false);
            SetShown(timeNode, false);
        }
    }
    SetShown(sliderNode, rest > 0);
    SetShown(fillNode, rest > 0);
    if (rest > 0)
        UpdateTime(rest);
    else {
        SetShown(warnNode, false);
        SetShown(timeNode, false);
    }
    const bool hasTips = isFirst && CameraFollow::OpenNewbieTip();
    SetShown(timeTipNode, hasTips && IsShown(timeNode));
    SetShown(sliderTipNode, hasTips && IsShown(fillNode) && circle->InShrink);
}

void UIPoisonCircleControl::UpdateWaiting(int rest, int length) {
    waitFillImg->fillAmount = Share(rest, length) * maxFillValue;
    if (const int shown = showTimer1 * TicksPerSecond; rest >= TicksPerSecond && rest < shown) {
        ShowWithSound(timeNode, timeAudio);
        timeImg->fillAmount = Share(rest, shown);
        if (const int second = rest / sim::PrototypeConfig::UpdateFPS(); second != m_lastNum) {
            m_lastNum = second;
            timeText->text = std::to_string(second);
            if (timeAn && std::find(timeAns.begin(), timeAns.end(), second) != timeAns.end()) timeAn->Play();
        }
    } else
        SetShown(timeNode, false);
    if (rest < showTimer2 * TicksPerSecond) {
        ShowWithSound(warnNode, warnAudio);
        if (warnAn && !warnAn->IsPlaying()) warnAn->Play();
    } else
        SetShown(warnNode, false);
}

void UIPoisonCircleControl::UpdateTime(int rest) {
    const int second = rest / sim::PrototypeConfig::UpdateFPS();
    if (second == m_lastSecond) return;
    m_lastSecond = second;
    const int minutes = second / 60, left = second % 60;
    ProgressTime.clear();
    if (minutes < 10) ProgressTime += '0';
    ProgressTime += std::to_string(minutes);
    ProgressTime += ':';
    ProgressTime += char('0' + left / 10);
    ProgressTime += char('0' + left % 10);
    progressText->text = ProgressTime;
}

} // namespace client
