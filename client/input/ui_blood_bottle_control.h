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

// The heal button, with the bottle's content and the cooldown between two uses.
class UIBloodBottleControl : public SimViewCallbacks {
  public:
    static inline Ref<UIBloodBottleControl> Instance;
    Ref<Object> bottleNode, cancelNode; // normal content of the button; content while the character heals
    Ref<engine::Image> bloodBottleImg, bloodBottleProgressImg, cancelImg;
    Ref<engine::Text> bloodBottleValText, cancelText;
    engine::Color textColor1{255, 0, 0, 255}, textColor2{255, 255, 255, 255}; // for an empty bottle; for any other
    Ref<ImageEffect> an;
    Ref<engine::Group> canvasGroup;
    int useInterval = 30; // ticks between two uses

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
