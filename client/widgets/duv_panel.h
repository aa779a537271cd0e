#pragma once
#include "client/widgets/animated_node.h"

namespace client {

// A panel that opens and closes with an animation. The callback runs when it is closed:
//     DuvPanel::Disable(&box, [&box] { box.SetActive(false); });
class DuvPanel : public AnimatedNode {
  public:
    void Disable(Call call);
    static void Disable(DuvPanel* panelAn, Call dc); // null: calls back at once
    static void Disable(engine::Object* go, Call dc);
    // On the object itself, otherwise the first active one below it; null: none.
    static DuvPanel* Get(engine::Object* go);

  private:
    Clips SharedClips() const override;
};

// Shows or hides an object, with its animation if it has one. The action runs afterwards.
void SetActiveAnim(engine::Object& object, bool value, std::function<void()> action = {});
void Hide(engine::Object& object, std::function<void()> call = {}); // plays a panel's closing animation

} // namespace client
