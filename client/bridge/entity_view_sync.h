#pragma once
#include <optional>
#include <unordered_map>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "common/event.h"
#include "engine/scene/object.h"

// Gives every entity that names a view template its view, moves the views, and takes them away with their entities.
// What the verified frame holds is shown; entities that only a prediction made are not.
namespace lockstep {
class FrameCore;
}
namespace client {

using namespace engine;
using lockstep::FrameCore;

// A view template is an object in content/Views: an entity names it by the id of its path ("Views/Player").
struct ViewTemplateAsset {
    AssetId Id;
    const Object* View = nullptr;                     // has an EntityViewBase
    static const ViewTemplateAsset* Find(AssetId id); // null: none, which is logged once
};

class EntityViewSync : public SimViewCallbacks {
  public:
    Ref<Object> ViewParent; // none: the scene's root

    EntityViewBase* GetView(lockstep::EntityHandle entity) const; // null: none
    // This one stands in the scene for the map's entity of that number, from 1 on.
    void SetMapView(int32_t mapEntity, EntityViewBase& view) { m_mapViews[mapEntity] = &view; }

    common::Event<EntityViewBase&> OnEntityInstantiated;
    common::Event<EntityViewBase&> OnEntityDestroyed; // just before it is dropped

    void OnUpdateView(sim::Frame& frame) override;
    void OnGameDestroyed(SimGame& game) override; // drops all
    int ViewOrder() const override { return SyncOrder; }

  protected:
    // The steps that a pool takes over. A new view is bound to its entity only after CreateView.
    virtual EntityViewBase& CreateView(FrameCore& frame, lockstep::EntityHandle entity, const ViewTemplateAsset& asset,
                                       std::optional<glm::vec3> position, std::optional<glm::quat> rotation);
    virtual void DestroyView(FrameCore& frame, EntityViewBase& view);
    virtual void DisableMapView(EntityViewBase& view);

  private:
    struct Shown {
        lockstep::EntityHandle Entity;
        Ref<EntityViewBase> View; // null: it has none
        int Seen = 0;             // the update that last found its entity
    };
    void Show(FrameCore& frame, lockstep::EntityHandle entity, AssetId asset);
    EntityViewBase* TakeMapView(FrameCore& frame, lockstep::EntityHandle entity); // null: none stands there
    void Drop(FrameCore& frame, Shown& shown);

    std::vector<Shown> m_shown; // by entity index
    std::unordered_map<int32_t, Ref<EntityViewBase>> m_mapViews;
    int m_update = 0;
};

} // namespace client
