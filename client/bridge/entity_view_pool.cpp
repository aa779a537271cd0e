#include "client/bridge/entity_view_pool.h"

#include "client/bridge/duv_entity_view.h"
#include "client/bridge/duv_fov.h"
#include "client/framework/game_event.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/frame/frame.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/component_list.h"
#include "sim/runtime/simple_frame.h"

namespace client {

using common::ObjectPoolItemType;
using lockstep::EntityHandle;

COMPONENT(EntityViewUpdaterPool, EntityViewSync)

// The recorded poses are cleared with each battle: entities of the next one have the same handles and would start at
// old positions.
struct RecordedPoses {
    ~RecordedPoses() { sim::SimpleFrameUtils::Reset(); }
};
[[maybe_unused]] static auto& s_recordedPoses = common::PerBattle<RecordedPoses>();

static constexpr int PreparedCharacters = 5, MaxPlayers = 44, MaxAgents = 42, MaxViews = 64;
static constexpr int DeactivationDelay = 4; // frames

void EntityViewUpdaterPool::OnEnable() {
    EntityViewSync::OnEnable();
    if (!s_instance) s_instance = this;
}

EntityViewUpdaterPool::Kind EntityViewUpdaterPool::KindOf(FrameCore& frame, EntityHandle entity) {
    if (!frame.Has<sim::Avatar>(entity)) return frame.Has<sim::Bullet>(entity) ? Kind::Bullet : Kind::Other;
    const auto* agent = frame.TryGet<sim::AIAgent>(entity);
    return agent && agent->AIType == sim::AvatarAIType::Training ? Kind::Agent : Kind::Player;
}

engine::Ref<EntityViewBase> EntityViewUpdaterPool::InstantiateEntityView(const CloneParam& param) {
    const Object& original = param.View->Owner();
    Object& made = glm::dot(param.Position, param.Position) < 1e-10f
                       ? Instantiate(original, glm::vec3(0), glm::quat(1, 0, 0, 0))
                       : Instantiate(original, param.Position, param.Rotation);
    return made.Get<EntityViewBase>();
}

// Creates some of the characters' views in advance.
EntityViewUpdaterPool::CharacterPool& EntityViewUpdaterPool::GetCharacterPool(Kind kind, const CloneParam& param) {
    std::unique_ptr<CharacterPool>& pool = kind == Kind::Agent ? m_agents : m_players;
    if (pool) return *pool;
    pool = std::make_unique<CharacterPool>(-1, 2);
    pool->SetCtor(InstantiateEntityView).SetMaxCount(kind == Kind::Agent ? MaxAgents : MaxPlayers);
    if (!ViewParent) return *pool;
    for (int i = 0; i < PreparedCharacters; ++i) {
        const Ref<EntityViewBase> view = InstantiateEntityView(param);
        view->Owner().SetParent(ViewParent.Get(), engine::Keep::World);
        view->Owner().SetActive(false);
        pool->RecycleItem(view, ObjectPoolItemType::Persistent);
    }
    return *pool;
}

EntityViewBase& EntityViewUpdaterPool::CreateView(FrameCore& frame, EntityHandle entity, const ViewTemplateAsset& asset,
                                                  std::optional<glm::vec3> position,
                                                  std::optional<glm::quat> rotation) {
    const CloneParam param{asset.View->Get<EntityViewBase>(), position.value_or(glm::vec3(0)),
                           rotation.value_or(glm::quat(0, 0, 0, 0))};
    const Kind kind = KindOf(frame, entity);
    EntityViewBase* view;
    if (kind == Kind::Player || kind == Kind::Agent) {
        view = GetCharacterPool(kind, param).GetItemRef(param, ObjectPoolItemType::Persistent)->Item.Get();
    } else {
        std::unique_ptr<ViewPool>& pool = m_views[asset.Id];
        if (!pool)
            pool = std::make_unique<ViewPool>(MaxViews, 1, InstantiateEntityView, [](Ref<EntityViewBase> old) {
                if (old) old->Owner().Destroy();
            });
        view = pool->Get(param).Get();
    }
    const bool isPlaced = position && rotation;
    view->Owner().Position = isPlaced ? *position : glm::vec3(0);
    view->Owner().Rotation = isPlaced ? *rotation : glm::quat(1, 0, 0, 0);
    view->SetTargetPosition(view->Owner().Position, true); // no interpolation from the view's previous position
    m_kinds[view] = kind;
    Object& object = view->Owner();
    if (auto* moving = object.Get<DUVEntityView>()) {
        moving->NeedDeactive = false;
        object.Scale = glm::vec3(1);
    }
    if (ViewParent) object.SetParent(ViewParent.Get(), engine::Keep::World);
    view->EntityHandle = entity; // before the activation: OnEnable of its components may read it
    object.SetActive(true);
    return *view;
}

void EntityViewUpdaterPool::DestroyView(FrameCore&, EntityViewBase& view) {
    sim::SimpleFrameUtils::ClearSimpleFrame(view.EntityHandle);
    Object& object = view.Owner();
    const auto found = m_kinds.find(&view);
    const Kind kind = found == m_kinds.end() ? Kind::Other : found->second;
    m_kinds.erase(&view);
    if (kind == Kind::Player || kind == Kind::Agent) {
        GetCharacterPool(kind, {}).RecycleItem(&view, ObjectPoolItemType::Persistent);
    } else {
        if (auto pool = m_views.find(view.Asset); pool != m_views.end()) pool->second->Recycle(&view);
        if (auto* moving = object.Get<DUVEntityView>()) {
            if (kind != Kind::Bullet) object.Scale = glm::vec3(0); // invisible at once, deactivated later
            m_delayed.push_back({engine::Time::Frame() + DeactivationDelay, moving});
            moving->NeedDeactive = true;
            return;
        }
    }
    object.SetActive(false);
}

// One per frame: spreads the cost when many bullets end together.
void EntityViewUpdaterPool::CheckDelayDeactiveList() {
    if (m_delayed.empty() || engine::Time::Frame() < m_delayed.front().FrameCount) return;
    if (DUVEntityView* view = m_delayed.front().View.Get()) {
        if (view->NeedDeactive && view->Owner().IsActive()) view->Owner().SetActive(false);
        view->NeedDeactive = false;
    }
    m_delayed.pop_front();
}

void EntityViewUpdaterPool::DisableMapView(EntityViewBase& view) {
    GameEvent::DispatchEvent("DisableMapEntityInstance", {common::Value::Handle{view.EntityHandle.Raw()}});
    if (view.Owner().IsActive()) view.Owner().SetActive(false);
}

void EntityViewUpdaterPool::OnGameResync(SimGame&) { sim::SimpleFrameUtils::ClearAll(); }

void EntityViewUpdaterPool::RegisterEntityFov(EntityHandle entity, DuvFov& fov) {
    if (entity)
        ActiveFovs[entity] = &fov;
    else
        common::SimLog::Error("EntityViewUpdaterPool RegisterEntityFov: [Entity_{0}] is invalid!", entity);
}

DuvFov* EntityViewUpdaterPool::GetEntityFov(EntityHandle entity) const {
    auto found = ActiveFovs.find(entity);
    return found == ActiveFovs.end() ? nullptr : found->second.Get();
}

} // namespace client
