#include <algorithm>
#include <cmath>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/harm_causes.h"
#include "client/hud/ui_map.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using engine::Object, engine::Ref, glm::vec3;

// Who is hurt sees from where, and by what: for a moment a sign with its picture stands on that side of him. What has
// no side, as fire and the mist, stands below him.
class WoundSigns : public engine::Component {
  public:
    Ref<Object> sign; // to be copied
    float radius = 160, seconds = 1.1f;
    // Of what has no side: how far below him, from one to the next, and its size. All others stand further out.
    float below = 100, step = 42, size = 0.62f;

    void OnAwake() override { m_pool = std::make_unique<Marks::Pool>(sign, &Owner(), 4); }
    void OnEnable() override {
        lockstep::SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(this,
                                                                                [this](auto& event) { OnHarm(event); });
    }
    void OnDisable() override {
        lockstep::SimEventDispatcher::UnsubscribeAll(this);
        for (Wound& wound : m_wounds) m_pool->Recycle(*wound.Sign);
        m_wounds.clear();
        m_causes.Forget();
    }
    void OnFrame() override {
        if (sim::Frame* frame = VorlanTools::GetFrameVerified()) m_causes.Remember(*frame);
        for (Wound& wound : m_wounds) wound.Left -= engine::Time::Delta();
        PlaceAll();
    }

  private:
    struct Wound {
        HarmCause Cause;
        Ref<Object> Sign;
        float Left;
        bool IsBeyond = false; // the one who shoots stands between him and the sign
    };

    void OnHarm(const sim::EventAvatarPropertyChange& event) {
        using enum sim::RecoverType;
        const bool isHarm = event.Val < 0 && (event.Type == Health || event.Type == Armor || event.Type == BaseArmor);
        if (!isHarm || event.Target != CameraFollow::Followed() || event.Source == event.Target) return;
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const EntityViewBase* own = EntityViewUpdaterPool::ViewOf(event.Target);
        if (!frame || !own) return;
        const HarmCause cause = m_causes.Find(*frame, event, own->Owner().WorldPosition());
        // One sign for each who shoots, and one for each thing that has no side.
        auto wound = std::ranges::find_if(m_wounds, [&](const Wound& each) {
            if (each.Cause.HasSide != cause.HasSide) return false;
            return cause.HasSide ? each.Cause.Source == cause.Source : each.Cause.Picture == cause.Picture;
        });
        if (wound == m_wounds.end()) wound = m_wounds.insert(wound, {cause, &m_pool->Take(), 0});
        wound->Cause = cause;
        wound->Left = seconds;
        SetSprite(*wound->Sign->Find("Icon")->Get<engine::Image>(), cause.Picture);
        SetShown(wound->Sign->Find("Turn"), cause.HasSide);
        wound->Sign->Scale = sign->Scale * (cause.HasSide ? 1 : size);
        PlaceAll();
    }

    void PlaceAll() {
        std::erase_if(m_wounds, [this](Wound& wound) {
            const bool isOver = wound.Left <= 0 || (wound.Cause.HasSide && !PlaceAtSide(wound));
            if (isOver)
                m_pool->Recycle(*wound.Sign);
            else
                SetShown(wound.Sign, !UIMap::IsOpen());
            return isOver;
        });
        const EntityViewBase* own = EntityViewUpdaterPool::ViewOf(CameraFollow::Followed());
        if (!own) return;
        const auto hasNoSide = [](const Wound& wound) { return !wound.Cause.HasSide; };
        float x = -step / 2 * float(std::ranges::count_if(m_wounds, hasNoSide) - 1);
        for (const Wound& wound : m_wounds) {
            if (!hasNoSide(wound)) continue;
            wound.Sign->Rect->Position = Middle(*own) + glm::vec2(x, -below);
            x += step;
        }
    }
    glm::vec2 Middle(const EntityViewBase& own, vec3 way = vec3(0)) const {
        return UIViewTools::GetViewPoint(Owner(), own.Owner().WorldPosition() + vec3(0, 1, 0) + way);
    }
    // How far beside a hero's middle a sign leaves him free, with his name and his health above him.
    static float Clear(glm::vec2 side) { return 105 + 75 * std::max(side.y, 0.f); }
    static bool IsSeen(lockstep::EntityHandle foe) {
        const RoomData* data = RoomData::GetData(foe);
        return !data || data->IsSeen();
    }
    bool PlaceAtSide(Wound& wound) const { // false: one of both has gone
        const EntityViewBase *own = EntityViewUpdaterPool::ViewOf(CameraFollow::Followed()),
                             *other = EntityViewUpdaterPool::ViewOf(wound.Cause.Source);
        if (!own || !(other || wound.Cause.Place)) return false;
        vec3 way =
            (wound.Cause.Place ? *wound.Cause.Place : other->Owner().WorldPosition()) - own->Owner().WorldPosition();
        way.y = 0;
        const float length = glm::length(way);
        if (length < 0.1f) return false;
        const glm::vec2 middle = Middle(*own), side = Marks::Unit(Middle(*own, way / length) - middle);
        glm::vec2 at = middle + side * radius, pointed = side;
        const glm::vec2 foe = Middle(*own, way);
        const float distance = glm::distance(foe, middle), before = distance - Clear(-side);
        constexpr float Kept = 40, Edge = 36; // it doesn't jump to and fro, and stays on the screen
        const bool isSeen = !wound.Cause.Place && IsSeen(wound.Cause.Source);
        wound.IsBeyond = isSeen && before < Clear(side) + (wound.IsBeyond ? Kept : 0);
        if (wound.IsBeyond) {
            at = middle + side * std::max(radius, distance + Clear(side));
            if (std::abs(at.y) > engine::SizeOf(Owner()).y / 2 - Edge) at = foe + glm::vec2(Clear({}), 0);
            pointed = Marks::Unit(foe - at);
        } else if (isSeen) {
            at = middle + side * std::min(radius, before);
        }
        wound.Sign->Rect->Position = at;
        Marks::Turn(*wound.Sign->Find("Turn"), Marks::Angle(pointed) - 45);
        return true;
    }

    HarmCauses m_causes;
    std::unique_ptr<Marks::Pool> m_pool;
    std::vector<Wound> m_wounds;
};
COMPONENT(WoundSigns, engine::Component, sign, radius, seconds, below, step, size)

} // namespace client
