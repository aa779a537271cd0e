#include "client/framework/engine_object_extend.h"

#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_panel.h"

namespace client {

void SetActiveAnim(Object& object, bool value, std::function<void()> action) {
    auto* controller = object.Get<AnimationController>();
    if (!controller) controller = object.GetBelow<AnimationController>(engine::Which::All);
    if (!value && controller) { // it shows until its animation has ended
        controller->Disable([object = engine::Ref(object), action = std::move(action)] {
            if (object) object->SetActive(false);
            if (action) action();
        });
        return;
    }
    object.SetActive(value);
    if (action) action();
}

void Hide(Object& object, std::function<void()> call) { DuvPanel::Disable(&object, std::move(call)); }

} // namespace client
