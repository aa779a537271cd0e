#include "client/bridge/entity_view_sync.h"

#include <filesystem>

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/template.h"
#include "lockstep/assets/asset.h"
#include "lockstep/frame/components.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(EntityViewSync, SimViewCallbacks, ViewParent)

const ViewTemplateAsset* ViewTemplateAsset::Find(AssetId id) {
    static const auto paths = [] {
        std::unordered_map<uint64_t, std::string> byId;
        std::filesystem::path folder = std::filesystem::path(common::ContentFolder()) / "Views";
        if (!std::filesystem::is_directory(folder)) return byId;
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            std::string path = "Views/" + file.path().stem().string();
            byId[lockstep::AssetIdOf(path).Value] = path;
        }
        return byId;
    }();
    static std::unordered_map<uint64_t, ViewTemplateAsset> loaded;
    auto [it, isNew] = loaded.try_emplace(id.Value);
    if (isNew) {
        auto path = paths.find(id.Value);
        if (path == paths.end())
            common::SimLog::Error("No view template has the id {0}", id.Value);
        else
            it->second = {id, &engine::Template(path->second)};
    }
    return it->second.View ? &it->second : nullptr;
}

EntityViewBase* EntityViewSync::GetView(lockstep::EntityHandle entity) const {
    size_t index = size_t(entity.Index);
    return index < m_shown.size() && m_shown[index].Entity == entity ? m_shown[index].View.Get() : nullptr;
}

void EntityViewSync::OnUpdateView(sim::Frame& frame) {
    SimGame& game = *VorlanTools::GetVorlanGame();
    ++m_update;
    for (auto [entity, view] : frame.All<lockstep::EntityView>()) Show(frame, entity, view->Asset.Id);
    for (size_t i = 0; i < m_shown.size(); ++i) {
        if (!m_shown[i].Entity) continue;
        if (m_shown[i].Seen != m_update)
            Drop(frame, m_shown[i]);
        else if (EntityViewBase* view = m_shown[i].View.Get())
            view->Place(game, true, true);
    }
}

void EntityViewSync::Show(FrameCore& frame, lockstep::EntityHandle entity, AssetId asset) {
    size_t index = size_t(entity.Index);
    if (index >= m_shown.size()) m_shown.resize(index + 1);
    // After a resync, another thing may have the same handle.
    if (m_shown[index].Entity == entity && m_shown[index].Asset == asset) {
        m_shown[index].Seen = m_update;
        return;
    }
    if (m_shown[index].Entity) Drop(frame, m_shown[index]);
    m_shown[index] = {entity, asset, nullptr, m_update};
    if (EntityViewBase* placed = TakeMapView(frame, entity)) {
        m_shown[index].View = placed;
        return OnEntityInstantiated.Raise(*placed);
    }
    const ViewTemplateAsset* found = ViewTemplateAsset::Find(asset);
    if (!found) return;
    std::optional<glm::vec3> position;
    std::optional<glm::quat> rotation;
    if (const auto* pose = frame.TryGet<lockstep::Pose3D>(entity)) {
        position = ToScene(pose->Position);
        rotation = ToScene(pose->Rotation);
    }
    EntityViewBase& view = CreateView(frame, entity, *found, position, rotation);
    view.EntityHandle = entity;
    view.Asset = asset;
    m_shown[index].View = &view;
    OnEntityInstantiated.Raise(view);
}

EntityViewBase* EntityViewSync::TakeMapView(FrameCore& frame, lockstep::EntityHandle entity) {
    const auto* link = m_mapViews.empty() ? nullptr : frame.TryGet<lockstep::MapEntityLink>(entity);
    const auto found = link ? m_mapViews.find(link->Index) : m_mapViews.end();
    if (found == m_mapViews.end()) return nullptr;
    const Ref<EntityViewBase> view = found->second;
    m_mapViews.erase(found);
    if (!view) return nullptr;
    view->Owner().SetActive(false); // its components read the new entity when they are enabled again
    view->EntityHandle = entity;
    view->Owner().SetActive(true);
    return view.Get();
}

void EntityViewSync::Drop(FrameCore& frame, Shown& shown) {
    Ref<EntityViewBase> view = std::exchange(shown, {}).View;
    if (!view) return;
    OnEntityDestroyed.Raise(*view);
    if (!view || view->ManualDisposal) return;
    if (view->Asset.IsValid())
        DestroyView(frame, *view);
    else
        DisableMapView(*view);
}

void EntityViewSync::OnGameDestroyed(SimGame& game) {
    FrameCore* frame = game.VerifiedFrame();
    for (Shown& shown : m_shown)
        if (frame && shown.Entity) Drop(*frame, shown);
    m_shown.clear();
}

EntityViewBase& EntityViewSync::CreateView(FrameCore&, lockstep::EntityHandle, const ViewTemplateAsset& asset,
                                           std::optional<glm::vec3> position, std::optional<glm::quat> rotation) {
    Object& made = Instantiate(*asset.View, ViewParent.Get());
    if (position) made.Position = *position;
    if (rotation) made.Rotation = *rotation;
    return *made.Get<EntityViewBase>();
}
void EntityViewSync::DestroyView(FrameCore&, EntityViewBase& view) { view.Owner().Destroy(); }
void EntityViewSync::DisableMapView(EntityViewBase& view) { view.Owner().SetActive(false); }

} // namespace client
