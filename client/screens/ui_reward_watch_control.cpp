#include "client/screens/ui_reward_watch_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/net/battle_match_data.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_head.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/stack.h"
#include "engine/ui/text.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"

namespace client {

using common::Format, engine::Object;

COMPONENT(RewardResultItem, engine::Component, playerName, score, head, back)
COMPONENT(UIRewardWatchControl, ModeEndPanel, winnerName, lostText, otherRank, rewardResult, rewardResultList,
          selfResult, self1st, selfOther)

void UIRewardWatchControl::OnEnable() {
    ModeEnd::OnEnable();
    for (const auto& node : {winNode, loseNode, rewardResult, selfResult}) SetShown(node, false);
    SetShown(rewardResultList, true);
    for (Object* row : rewardResultList->Children()) row->SetActive(false);
}

static int32_t CountPlayers(sim::Frame& frame) {
    int32_t players = 0;
    for ([[maybe_unused]] auto [entity, each] : frame.All<sim::KdaRecord>()) ++players;
    return players;
}
void UIRewardWatchControl::UpdateEnd() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(CameraFollow::Self()) : nullptr;
    if (!kda) return;
    const int32_t rank = kda->CurrData.RewardRank;
    if (rank == 0) return ShowMessage(winNode);
    for (auto [entity, other] : frame->All<sim::KdaRecord>()) // the winner, whom the camera shows
        if (const RoomData* data = RoomData::GetData(entity); data && other->CurrData.RewardRank == 0)
            winnerName->text = data->Name;
    lostText->text =
        Format("#<color=#00DBFF><size=98>{0}<color=#FFFFFF><size=44> / {1}", rank + 1, CountPlayers(*frame));
    ShowMessage(loseNode);
}
void UIRewardWatchControl::ShowResults() {
    Panels::Info.Hide();
    SetShown(rewardResult, true);
    UpdateResults();
}
void UIRewardWatchControl::UpdateResults() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    const auto rows = rewardResultList->Children();
    constexpr int32_t FewPlayers = 14; // up to here the rows are taller
    if (auto* grid = rewardResultList->Get<engine::Grid>())
        grid->cellSize.y = CountPlayers(*frame) > FewPlayers ? 42 : 56;
    for (auto [entity, kda] : frame->All<sim::KdaRecord>()) {
        const int32_t rank = kda->CurrData.RewardRank;
        const RoomData* data = RoomData::GetData(entity);
        if (size_t(rank) >= rows.size() || !data) continue;
        auto* row = rows[size_t(rank)]->GetBelow<RewardResultItem>(engine::Which::All);
        row->SetInfo(data->Name, kda->CurrData.RewardScore, CameraFollow::IsSelf(entity));
        if (const auto* avatar = frame->TryGet<sim::Avatar>(entity))
            row->head->UpdateImg(UIWatchControl::GetHeadInfo(avatar->UserId).Icon, 0);
        if (CameraFollow::IsSelf(entity)) m_selfRank = rank;
        row->Owner().SetActive(true);
        rows[size_t(rank)]->SetActive(true);
    }
}
void UIRewardWatchControl::UpdateSelfResult() {
    SetShown(self1st, m_selfRank == 0);
    SetShown(selfOther, m_selfRank != 0);
    if (m_selfRank == 0) return;
    const char* ending = m_selfRank == 1 ? "nd" : m_selfRank == 2 ? "rd" : "th";
    otherRank->text = Format("<size=72>{0}</size>{1}", m_selfRank + 1, ending);
}
common::Value UIRewardWatchControl::LobbyOptionsAfter() const {
    return BattleMatchData::ModeData.roomSize == 1 ? BattleData::BackLobbyData : common::Value();
}
void RewardResultItem::SetInfo(const std::string& name, int32_t points, bool isSelf) {
    constexpr engine::Color SelfCol{42, 223, 46, 255};
    playerName->text = name;
    playerName->color = isSelf ? SelfCol : engine::Color();
    back->sprite = isSelf ? "CardOn" : "Card";
    score->text = Format("{0}", points);
}

} // namespace client
