#pragma once
#include <string>

#include "client/framework/battle_panel.h"
#include "engine/animation/curve.h"
#include "lockstep/frame/handles.h"

// The points of both sides after a battle in the versus mode, and of each player.
namespace engine {
class Animation;
struct Image;
struct Text;
} // namespace engine
namespace client {

class UIHead;

struct VersusResultItem : engine::Component {
    engine::Ref<UIHead> head;
    engine::Ref<engine::Image> back;
    engine::Ref<engine::Text> name, score;
    void UpdateData(lockstep::EntityHandle entity, int32_t points, int32_t iconId, int32_t frameId);
};
// Part of UIVersusWatchControl, and also a panel of its own.
class UIVersusResult : public engine::Component, public BattlePanel<UIVersusResult> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/Map/VersusResultNode.prefab",
                                *Layer = "UIGame30";
    static void ShowEnd(); // opens the panel with the final points

    engine::Ref<engine::Object> blueTeam, redTeam, blueProgress, redProgress, blueWinFx, redWinFx, blueFinal, redFinal,
        statisticsControl;
    engine::Ref<engine::Image> blueResult, redResult;
    engine::Ref<engine::Text> blueScore, redScore, time;
    engine::Ref<engine::Animation> blueAnimation, redAnimation;
    engine::Curve blueCurve = engine::Curve::Linear(0, 0, 1, 1), redCurve = engine::Curve::Linear(0, 0, 1, 1);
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
} // namespace client
