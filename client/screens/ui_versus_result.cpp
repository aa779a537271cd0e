#include "client/screens/ui_versus_result.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/screens/mode_waiting.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_head.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/animation/tween.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using common::Format, engine::Object, engine::Ref;

COMPONENT(VersusResultItem, engine::Component, head, name, score, back)
COMPONENT(UIVersusResult, engine::Component, blueTeam, redTeam, blueProgress, redProgress, blueWinFx, redWinFx,
          blueFinal, redFinal, statisticsControl, blueResult, redResult, blueScore, redScore, time, blueAnimation,
          redAnimation, blueCurve, redCurve, draw, winAnimation, loseAnimation, progressBaseHeight, maxAnimationTime,
          ShowStatistics)

void UIVersusResult::ShowEnd() {
    Show();
    if (UIVersusResult* panel = Find()) panel->UpdateResults();
}
void UIVersusResult::OnAwake() {
    m_won = blueResult->sprite;
    m_lost = redResult->sprite;
}
void UIVersusResult::OnEnable() {
    for (const auto& team : {blueTeam, redTeam})
        for (Object* row : team->Children()) row->SetActive(false);
    for (const auto& node : {blueWinFx, redWinFx, blueFinal, redFinal}) SetShown(node, false);
}
void UIVersusResult::ShowStatistics() { SetShown(statisticsControl, true); }

void UIVersusResult::UpdateResults() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    const int32_t perSecond = sim::PrototypeConfig::UpdateFPS();
    const int32_t ticks = frame->Global()->GameEndTick - frame->Global()->GameStartTick;
    const int32_t seconds = perSecond > 0 ? ticks / perSecond : 0;
    time->text = Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60);
    int32_t blue = 0, red = 0; // at the end of the battle: later points don't count
    for (const bool isRed : {false, true}) {
        const auto rows = (isRed ? redTeam : blueTeam)->Children();
        const auto people = PlayersOfSide(*frame, isRed);
        auto points = [&](lockstep::EntityHandle person) {
            const auto* kda = frame->TryGet<sim::KdaRecord>(person);
            return kda ? kda->ResultData.VersusScore : 0;
        };
        for (const lockstep::EntityHandle person : people) (isRed ? red : blue) += points(person);
        constexpr float Fitting = 8; // rows; more are scaled down
        (isRed ? redTeam : blueTeam)->Scale =
            glm::vec3(std::min(1.f, Fitting / float(std::max<size_t>(people.size(), 1))));
        for (size_t i = 0; i < std::min(rows.size(), people.size()); ++i) {
            const auto head = UIWatchControl::GetHeadInfo(frame->Get<sim::Avatar>(people[i]).UserId);
            rows[i]
                ->GetBelow<VersusResultItem>(engine::Which::All)
                ->UpdateData(people[i], points(people[i]), head.Icon, head.Frame);
            rows[i]->SetActive(true);
        }
    }
    const float width = engine::SizeOf(*blueProgress).x;
    Grow(true, blue, width, blue >= red);
    Grow(false, red, width, red > blue);
    blueResult->sprite = blue == red ? draw : blue > red ? m_won : m_lost;
    redResult->sprite = blue == red ? draw : red > blue ? m_won : m_lost;
    for (auto [animation, wins] : {std::pair(blueAnimation, blue > red), {redAnimation, red > blue}})
        if (animation) animation->Play(wins ? winAnimation : loseAnimation);
    SetShown(blueWinFx, blue > red);
    SetShown(redWinFx, red > blue);
}

// Animates a side's bar and number up to its share of the target score. Both bars rise at the same speed until the
// smaller one stops. The winner is shown when both have stopped.
void UIVersusResult::Grow(bool isBlue, int32_t points, float width, bool isLast) {
    const float share = std::min(float(points) / float(std::max(*sim::VersusGameConfig::TargetScore, 1)), 1.f);
    const float height = progressBaseHeight * share, seconds = std::max(maxAnimationTime * share, 0.01f);
    const Ref<Object>& bar = isBlue ? blueProgress : redProgress;
    const Ref<engine::Text>& number = isBlue ? blueScore : redScore;
    engine::SetWidth(*bar, width);
    engine::SetHeight(*bar, 0);
    engine::TweenValue(0, 1, seconds,
                       [=](float value) {
                           engine::SetHeight(*bar, height * value);
                           number->text = Format("{0}", int32_t(float(points) * value));
                       })
        .Ease(isBlue ? blueCurve : redCurve)
        .EndWith(Owner())
        .OnComplete([=, this] {
            if (!isLast) return;
            SetShown(blueFinal, true);
            SetShown(redFinal, true);
        });
}

void VersusResultItem::UpdateData(lockstep::EntityHandle entity, int32_t points, int32_t iconId, int32_t frameId) {
    constexpr engine::Color Own{0, 255, 79, 255};
    const RoomData* data = RoomData::GetData(entity);
    name->text = data ? data->Name : "";
    name->color = CameraFollow::IsSelf(entity) ? Own : engine::Color();
    back->sprite = CameraFollow::IsSelf(entity) ? "CardOn" : "Card";
    score->text = Format("{0}", points);
    head->UpdateImg(iconId, frameId);
}

} // namespace client
