#include <algorithm>
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/framework/vorlan_tools.h"
#include "client/hud/marks.h"
#include "client/tables/prop_asset_config.h"
#include "client/views/camera_follow.h"
#include "client/views/entity_view_pool.h"
#include "client/views/view_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using engine::Object, engine::Ref, lockstep::EntityHandle;

// Who is hit sees from where, and by what: for a moment a sign with the weapon stands on the shooter's side of him.
class WoundSigns : public engine::Component {
  public:
    Ref<Object> sign; // to be copied
    float radius = 160, seconds = 1.1f;

    void OnAwake() override { m_pool = std::make_unique<Marks::Pool>(sign, &Owner(), 4); }
    void OnEnable() override {
        lockstep::SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(this,
                                                                                [this](auto& event) { OnHarm(event); });
    }
    void OnDisable() override {
        lockstep::SimEventDispatcher::UnsubscribeAll(this);
        for (Wound& wound : m_wounds) m_pool->Recycle(*wound.Sign);
        m_wounds.clear();
    }
    void OnFrame() override {
        std::erase_if(m_wounds, [this](Wound& wound) {
            wound.Left -= engine::Time::Delta();
            const bool isOver = wound.Left <= 0 || !Place(wound);
            if (isOver) m_pool->Recycle(*wound.Sign);
            return isOver;
        });
    }

  private:
    struct Wound {
        EntityHandle Source;
        Ref<Object> Sign;
        float Left;
    };

    void OnHarm(const sim::EventAvatarPropertyChange& event) {
        using enum sim::RecoverType;
        const bool isHarm = event.Val < 0 && (event.Type == Health || event.Type == Armor);
        if (!isHarm || event.Target != CameraFollow::GetEntity(false) || event.Source == event.Target) return;
        if (!EntityViewUpdaterPool::ViewOf(event.Source)) return; // the mist, a fire
        auto wound = std::ranges::find(m_wounds, event.Source, &Wound::Source);
        if (wound == m_wounds.end()) wound = m_wounds.insert(wound, {event.Source, &m_pool->Take(), 0});
        wound->Left = seconds;
        sim::Frame* frame = VorlanTools::GetFrame();
        const auto* weapons = frame ? frame->TryGet<sim::WeaponContainer>(event.Source) : nullptr;
        const int32_t weapon = weapons ? sim::WeaponUtils::Weapon(*weapons).WeaponId : 0;
        wound->Sign->Find("Icon")->Get<engine::Image>()->sprite =
            weapon != 0 ? PropAssetConfig::GetAssetPropData(weapon).sprite.Path : "Warning";
        wound->Sign->SetActive(Place(*wound));
    }

    bool Place(const Wound& wound) const { // false: one of both has gone
        EntityViewBase *own = EntityViewUpdaterPool::ViewOf(CameraFollow::GetEntity(false)),
                       *other = EntityViewUpdaterPool::ViewOf(wound.Source);
        if (!own || !other) return false;
        const glm::vec3 from = own->Owner().WorldPosition();
        glm::vec3 way = other->Owner().WorldPosition() - from;
        way.y = 0;
        const float length = glm::length(way);
        if (length < 0.1f) return false;
        const glm::vec2 middle = UIViewTools::GetViewPoint(Owner(), from + glm::vec3(0, 1, 0));
        const glm::vec2 side =
            Marks::Unit(UIViewTools::GetViewPoint(Owner(), from + glm::vec3(0, 1, 0) + way / length) - middle);
        wound.Sign->Rect->Position = middle + side * radius;
        Marks::Turn(*wound.Sign->Find("Turn"), Marks::Angle(side) - 45);
        return true;
    }

    std::unique_ptr<Marks::Pool> m_pool;
    std::vector<Wound> m_wounds;
};
COMPONENT(WoundSigns, engine::Component, sign, radius, seconds)

} // namespace client
