#pragma once
#include "client/screens/mode_end_panel.h"

// The end panel of the reward mode: the player's rank, then everyone's points.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class UIHead;

struct RewardResultItem : engine::Component {
    engine::Ref<engine::Text> playerName, score;
    engine::Ref<UIHead> head;
    engine::Ref<engine::Image> back;
    void SetInfo(const std::string& name, int32_t points, bool isSelf);
};
class UIRewardWatchControl : public ModeEnd<UIRewardWatchControl> {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Map/RewardWatchNode.prefab";

    engine::Ref<engine::Text> winnerName, lostText, otherRank;
    engine::Ref<engine::Object> rewardResult, rewardResultList, selfResult, self1st, selfOther;
    void UpdateEnd();
    void UpdateResults();
    void UpdateSelfResult();
    void OnEnable() override;

  protected:
    void ShowResults() override;
    common::Value LobbyOptionsAfter() const override;

  private:
    int32_t m_selfRank = -1;
};

} // namespace client
