#include <algorithm>
#include <glm/common.hpp>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/input/desk_key.h"
#include "client/widgets/marks.h"
#include "common/lasting.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "sim/model/combat_fsm.h"

namespace client {

// Where those stand on whom a fight depends, from the pivot of that part of the interface: the enemies that the player
// sees, and himself, whom the camera leaves at its edge while he aims far. Found once a frame.
static const std::vector<glm::vec2>& Fighters(const engine::Object& root) {
    static auto& places = common::PerBattle<std::vector<glm::vec2>>();
    static const engine::Object* known = nullptr;
    static auto& frame = common::PerBattle<int>(-1);
    if (known == &root && frame == engine::Time::Frame()) return places;
    known = &root, frame = engine::Time::Frame();
    places.clear();
    for (const auto& [entity, data] : RoomData::PlayerDict())
        if (data->State != sim::CombatState::Death && data->IsSeen() &&
            (entity == CameraFollow::Followed() || !CameraFollow::IsFlag(data->Flag, false)))
            places.push_back(UIViewTools::GetViewPoint(root, ToScene(data->Point) + glm::vec3(0, 1, 0)));
    return places;
}

// Beside a group: while an enemy or the own hero stands behind it, he shows through. Where a key does what the
// control does, a click there is meant for him.
class SeeThrough : public engine::Component {
  public:
    float alpha = 0.25f;

    void OnFrame() override {
        constexpr float Body = 50;
        const engine::Object* root = &Owner();
        while (root->Parent()) root = root->Parent();
        const auto corners = engine::CornersOf(Owner());
        const glm::vec2 low = engine::ToLocal(*root, corners[0]) - Body,
                        high = engine::ToLocal(*root, corners[2]) + Body;
        const bool hidesAny = std::ranges::any_of(
            Fighters(*root), [&](glm::vec2 place) { return place == glm::clamp(place, low, high); });
        const engine::Ref<engine::Group> group = Owner().Get<engine::Group>();
        Marks::FadeTo(group, hidesAny ? alpha : 1);
        if (group && Owner().GetBelow<DeskKey>()) group->blocksRaycasts = !hidesAny || engine::Input::IsByTouch();
    }
};
COMPONENT(SeeThrough, engine::Component, alpha)

} // namespace client
