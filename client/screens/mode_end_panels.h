#pragma once
#include <string>
#include <vector>

#include "client/hud/battle_panel.h"
#include "client/net/battle_match_data.h"
#include "common/lasting.h"
#include "engine/animation/curve.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The ends of the two modes with scores: first whether one has won, then everybody's figures, then the lobby.
namespace engine {
class Animation;
struct Image;
struct Text;
} // namespace engine
namespace client {

class UIHead;

class ModeEndPanel : public engine::Component {
  public:
    engine::Ref<engine::Object> winNode, loseNode;
    float finishShowTime = 5; // seconds of the message
    void OnLobbyClick();
    void OnNextClick() { OnLobbyClick(); }
    void OnFrame() override;
    void OnDisable() override { m_left = 0; } // nothing follows on what was put away

  protected:
    void ShowMessage(const engine::Ref<engine::Object>& message);
    virtual void ShowResults() = 0; // when the message has had its time
    virtual common::Value LobbyOptionsAfter() const = 0;
    virtual void ShowIt() = 0;
    virtual void HideIt() = 0;

  private:
    void ShowAgain();
    void ShowResultNode();
    engine::Ref<engine::Object> m_message;
    float m_left = 0;
};

struct RewardResultItem : engine::Component {
    engine::Ref<engine::Text> playerName, score;
    engine::Ref<UIHead> head;
    engine::Ref<engine::Image> back;
    void SetInfo(const std::string& name, int32_t points, bool isSelf);
};
class UIRewardWatchControl : public ModeEndPanel {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Map/RewardWatchNode.prefab";
    static inline auto& IsShow = common::PerBattle<bool>();
    static void Show();
    static void ShowEnd();
    static void Hide();

    engine::Ref<engine::Text> lostText, otherRank;
    engine::Ref<engine::Object> rewardResult, rewardResultList, selfResult, self1st, selfOther;
    void UpdateEnd();
    void UpdateResults();
    void UpdateSelfResult();
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  protected:
    void ShowResults() override;
    common::Value LobbyOptionsAfter() const override;
    void ShowIt() override { Show(); }
    void HideIt() override { Hide(); }

  private:
    int32_t m_selfRank = -1;
};

struct VersusResultItem : engine::Component {
    engine::Ref<UIHead> head;
    engine::Ref<engine::Image> back;
    engine::Ref<engine::Text> name, score;
    void UpdateData(lockstep::EntityHandle entity, int32_t points, int32_t iconId, int32_t frameId);
};
// Part of the panel below, and also one of its own.
class UIVersusResult : public engine::Component, public BattlePanel<UIVersusResult> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusResultNode.prefab",
                                *Layer = "UIGame30";
    static void ShowEnd(); // with everybody's points

    engine::Ref<engine::Object> blueTeam, redTeam, blueProgress, redProgress, blueWinFx, redWinFx, blueFinal, redFinal,
        statisticsControl;
    engine::Ref<engine::Image> blueResult, redResult;
    engine::Ref<engine::Text> blueScore, redScore, time;
    engine::Ref<engine::Animation> blueAnimation, redAnimation;
    engine::Curve blueCurve = engine::Curve::EaseInOut(0, 0, 1, 1), redCurve = engine::Curve::EaseInOut(0, 0, 1, 1);
    std::string draw, winAnimation, loseAnimation; // a sprite, names of clips
    float progressBaseHeight = 381, maxAnimationTime = 5;

    void UpdateResults();
    void ShowStatistics();
    void OnAwake() override;
    void OnEnable() override;

  private:
    void Grow(bool isBlue, int32_t points, float width, bool isLast);
    std::string m_won, m_lost; // the sprites of the two results
};
class UIVersusWatchControl : public ModeEndPanel {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusWatchNode.prefab";
    static inline auto& IsShow = common::PerBattle<bool>();
    static void Show();
    static void ShowEnd();
    static void Hide();

    engine::Ref<engine::Object> drawNode, lobbyBtn;
    engine::Ref<UIVersusResult> versusResult;
    void UpdateEnd();
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  protected:
    void ShowResults() override;
    common::Value LobbyOptionsAfter() const override;
    void ShowIt() override { Show(); }
    void HideIt() override { Hide(); }
};

} // namespace client
