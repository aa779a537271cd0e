#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"

namespace engine {
struct Image;
struct Text;
struct Group;
} // namespace engine
namespace client {

class ImageEffect;

// The heal button: what is left in the bottle, and the wait between two sips.
class UIBloodBottleControl : public SimViewCallbacks {
  public:
    static inline Ref<UIBloodBottleControl> Instance;
    Ref<Object> bottleNode, cancelNode; // its face, and that while the character heals
    Ref<engine::Image> bloodBottleImg, bloodBottleProgressImg, cancelImg;
    Ref<engine::Text> bloodBottleValText, cancelText;
    engine::Color textColor1{255, 0, 0, 255}, textColor2{255, 255, 255, 255}; // of 0, of more
    Ref<ImageEffect> an;
    Ref<engine::Group> canvasGroup;
    int useInterval = 30; // ticks

    void OnClickBloodBottleBtn();
    bool CanDrink() const { return m_canDrink; }

    void OnAwake() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    int m_bloodBottleVal = -1;
    bool m_canDrink = false;
};

} // namespace client
