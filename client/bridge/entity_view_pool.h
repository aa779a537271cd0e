#pragma once
#include <deque>
#include <map>
#include <memory>
#include <unordered_map>

#include "client/bridge/entity_view_sync.h"
#include "client/framework/pool_base.h"
#include "common/pools/leased_pool.h"
#include "common/pools/object_pool.h"

// Recycles the battle's entity views through object pools, since creating one may delay a frame.
//     if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity)) ...
namespace client {

using engine::Ref;

class DUVEntityView;
class DuvFov;

struct CloneParam {
    const EntityViewBase* View = nullptr; // the template's
    glm::vec3 Position{0};
    glm::quat Rotation{0, 0, 0, 0};
};

class EntityViewUpdaterPool : public EntityViewSync {
  public:
    static EntityViewUpdaterPool* Instance() { return s_instance.Get(); } // null: no battle is shown
    static EntityViewBase* ViewOf(lockstep::EntityHandle entity) {        // null: it has none
        const EntityViewUpdaterPool* pool = Instance();
        return pool ? pool->GetView(entity) : nullptr;
    }

    // Fields of view by entity.
    void RegisterEntityFov(lockstep::EntityHandle entity, DuvFov& fov);
    void UnregisterEntityFov(lockstep::EntityHandle entity) { ActiveFovs.erase(entity); }
    DuvFov* GetEntityFov(lockstep::EntityHandle entity) const; // null: none
    std::unordered_map<lockstep::EntityHandle, Ref<DuvFov>> ActiveFovs;

    void OnFrame() override { CheckDelayDeactiveList(); }
    void OnEnable() override;
    void OnGameResync(SimGame& game) override;

  protected:
    EntityViewBase& CreateView(FrameCore& frame, lockstep::EntityHandle entity, const ViewTemplateAsset& asset,
                               std::optional<glm::vec3> position, std::optional<glm::quat> rotation) override;
    void DestroyView(FrameCore& frame, EntityViewBase& view) override;
    void DisableMapView(EntityViewBase& view) override;

  private:
    using CharacterPool = common::ObjectPoolInst<Ref<EntityViewBase>, CloneParam>;
    using ViewPool = common::ObjectPool<Ref<EntityViewBase>, CloneParam>;
    // Stored for each view, since it can't be determined once the entity is gone.
    enum class Kind : uint8_t { Player, Agent, Bullet, Other };
    struct DelayDeactive {
        int FrameCount; // engine frame from which the view is deactivated
        Ref<DUVEntityView> View;
    };
    static Kind KindOf(FrameCore& frame, lockstep::EntityHandle entity);
    static Ref<EntityViewBase> InstantiateEntityView(const CloneParam& param);
    CharacterPool& GetCharacterPool(Kind kind, const CloneParam& param);
    void CheckDelayDeactiveList();

    static inline Ref<EntityViewUpdaterPool> s_instance;
    std::map<AssetId, std::unique_ptr<ViewPool>> m_views;
    std::unique_ptr<CharacterPool> m_players, m_agents;      // shared by all templates
    std::unordered_map<const EntityViewBase*, Kind> m_kinds; // of the views in use
    std::deque<DelayDeactive> m_delayed;
};

} // namespace client
