#pragma once
#include <string>

#include "client/hud/count_down.h"
#include "engine/animation/tween.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The versus mode's part of the info panel: both teams' scores, the price of each fruit, and effects for delivered
// fruit.
namespace engine {
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class ParticleController;

class UIVersusInfo : public engine::Component {
  public:
    Ref<Object> priceboard, pricePrefab; // parent and template of the price slots, one for each fruit
    Ref<engine::Text> targetScore, timeLeft, BlueScore, RedScore;
    Ref<engine::Image> BlueProgress, RedProgress;
    Ref<Object> blueProgressHead, redProgressHead; // targets of the flying fruit icons
    Ref<Object> blueFx, redFx;                     // scaled to the length of the score bars
    float fxBaseScale = 184;
    Ref<ParticleController> blueBlast, blueFull, redBlast, redFull;
    Ref<Object> progressHeadEffectBlue, progressHeadEffectRed;
    Ref<Object> blueOwn, redOwn; // marks of the player's team
    Ref<engine::Animation> slotsAnimation;
    Ref<engine::Text> countDown;
    int32_t raNum = 3; // number of flying fruit icons
    std::string raName = "水果条带";
    float yOffset = 2;

    void OnUpdate(sim::Frame& frame); // at each view update
    void UpdatePrice(sim::Frame& frame);
    void OnEnable() override;
    void OnDisable() override;

  private:
    struct Side {
        int32_t Score, Other;
        bool IsRed;
    };
    static Side SideOf(sim::Frame& frame, lockstep::EntityHandle entity);
    void RollPrices(sim::Frame& frame);
    void OnSettle(sim::Frame& frame, lockstep::EntityHandle entity);
    void OnFruitReach();
    void Celebrate(bool isRed, bool isFull);

    CountDown m_countDown;
    bool m_updatePrice = true;
    int32_t m_blue = -1, m_red = -1, m_target = -1, m_second = -1;
};

} // namespace client
