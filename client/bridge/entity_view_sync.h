#pragma once
#include <optional>
#include <unordered_map>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "common/event.h"
#include "engine/scene/object.h"

// Creates a view for each entity that names a view template, moves the views, and removes them with their entities.
// Shows the entities of the verified frame, not those that exist only in a prediction.
namespace lockstep {
class FrameCore;
}
namespace client {

using engine::Object, engine::Ref;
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
    // Registers a view that is a part of the scene, for the map's entity with this number (from 1).
    void SetMapView(int32_t mapEntity, EntityViewBase& view) { m_mapViews[mapEntity] = &view; }

    common::Event<EntityViewBase&> OnEntityInstantiated;
    common::Event<EntityViewBase&> OnEntityDestroyed; // before the view is removed

    void OnUpdateView(sim::Frame& frame) override;
    void OnGameDestroyed(SimGame& game) override; // removes all views
    int ViewOrder() const override { return SyncOrder; }

  protected:
    // Overridden by the view pool. The caller sets the new view's EntityHandle and Asset. An override that activates
    // the view sets EntityHandle before, since OnEnable of its components may read it.
    virtual EntityViewBase& CreateView(FrameCore& frame, lockstep::EntityHandle entity, const ViewTemplateAsset& asset,
                                       std::optional<glm::vec3> position, std::optional<glm::quat> rotation);
    virtual void DestroyView(FrameCore& frame, EntityViewBase& view);
    virtual void DisableMapView(EntityViewBase& view);

  private:
    struct Shown {
        lockstep::EntityHandle Entity;
        AssetId Asset;
        Ref<EntityViewBase> View; // null: it has none
        int Seen = 0;             // the update that last found the entity
    };
    void Show(FrameCore& frame, lockstep::EntityHandle entity, AssetId asset);
    EntityViewBase* TakeMapView(FrameCore& frame, lockstep::EntityHandle entity); // null: the map has none for it
    void Drop(FrameCore& frame, Shown& shown);

    std::vector<Shown> m_shown; // by entity index
    std::unordered_map<int32_t, Ref<EntityViewBase>> m_mapViews;
    int m_update = 0;
};

} // namespace client
