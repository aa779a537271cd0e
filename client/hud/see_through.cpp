#include <glm/common.hpp>

#include "client/bridge/numbers.h"
#include "client/hud/marks.h"
#include "client/views/camera_follow.h"
#include "client/views/room_data.h"
#include "client/views/view_tools.h"
#include "engine/reflect/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "sim/model/combat_fsm.h"

namespace client {

// Beside a group: while an enemy stands behind it, he shows through.
class SeeThrough : public engine::Component {
  public:
    float alpha = 0.25f;

    void OnFrame() override {
        const auto corners = engine::CornersOf(Owner());
        const glm::vec2 low = engine::ToLocal(Owner(), corners[0]), high = engine::ToLocal(Owner(), corners[2]);
        bool hidesFoe = false;
        for (const auto& [entity, data] : RoomData::PlayerDict) {
            constexpr float Body = 50, Middle = 1;
            if (data->State == sim::CombatState::Death || CameraFollow::IsFlag(data->Flag, false) || !data->IsSeen())
                continue;
            const glm::vec2 at = UIViewTools::GetViewPoint(Owner(), ToScene(data->Point) + glm::vec3(0, Middle, 0));
            hidesFoe |= at == glm::clamp(at, low - Body, high + Body);
        }
        Marks::FadeTo(Owner().Get<engine::Group>(), hidesFoe ? alpha : 1);
    }
};
COMPONENT(SeeThrough, engine::Component, alpha)

} // namespace client
