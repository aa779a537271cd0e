#pragma once
#include "client/widgets/animated_node.h"

namespace client {

// A panel that opens and closes with a short animation. Whoever closes it goes on when that has ended:
//     DuvPanel::Disable(&box, [&box] { box.SetActive(false); });
class DuvPanel : public AnimatedNode {
  public:
    void Disable(Call call);
    static void Disable(DuvPanel* panelAn, Call dc); // null: at once
    static void Disable(engine::Object* go, Call dc);
    static DuvPanel* Get(engine::Object* go); // its own, else the first one that shows below it; null: none

  private:
    Clips SharedClips() const override;
};

// Shows or hides it with its own animation, where it has one. The action runs when that is done.
void SetActiveAnim(engine::Object& object, bool value, std::function<void()> action = {});
void Hide(engine::Object& object, std::function<void()> call = {}); // plays a panel's closing animation

} // namespace client
