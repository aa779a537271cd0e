// Views of the props on the ground.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_main_player_info.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/prop_views.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/render/ground_mark.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using engine::Object, engine::Ref;

COMPONENT(PropNodeView, engine::Component, pbScale)
COMPONENT(PropNodeControl, SimViewCallbacks, onlyShowInCameraPropModel, viewItem)

static void Reset(Object* model, float scale = 1) {
    if (!model) return;
    model->Position = glm::vec3(0);
    model->Rotation = glm::quat(1, 0, 0, 0);
    model->Scale = glm::vec3(scale);
}

void ISetFactor::SetFactor(float factor, Object* parent) {
    if (factor == -1) {
        if (CountDownGo && CountDownGo->IsActive()) CountDownGo->SetActive(false);
        return;
    }
    if (!CountDownGo)
        CountDownGo = PropSkinAssetConfig::GetModel(PropAssetConfig::Instance().pickProgress, parent, false);
    if (!CountDownGo) return;
    if (!CountDownGo->IsActive()) CountDownGo->SetActive(true);
    if (auto* mark = CountDownGo->GetBelow<engine::GroundMark>()) mark->fill = factor;
}

// --- One prop node

static auto& s_nodeViews = common::PerGame<std::unordered_map<int32_t, Ref<PropNodeView>>>(); // by NodeId

PropNodeTempData PropNodeView::GetTemp(lockstep::FrameList<sim::PropInst> props) {
    PropNodeTempData temp;
    for (const sim::PropInst& prop : props) {
        if (prop.Value < 0) continue;
        const sim::PropData& data = sim::PropConfig::GetPropDataById(prop.PropId);
        temp.isBottleVolume = data.PropType == sim::PropType::BloodBottleVolume;
        temp.skinId = temp.isBottleVolume ? prop.PropId : prop.SkinId;
        temp.level = temp.isBottleVolume ? PropAssetConfig::GetBottleVolumeLevel(prop.Value) : data.Level;
        temp.propId = prop.PropId;
        temp.val = prop.Value;
        break;
    }
    return temp;
}

void PropNodeView::OnEnable() { m_held = Held::Unknown; }
void PropNodeView::OnDisable() {
    if (const auto found = s_nodeViews.find(nodeId); found != s_nodeViews.end() && found->second == this)
        s_nodeViews.erase(found);
    SetFactor(-1, nullptr);
}
void PropNodeView::RemoveModels() {
    for (Ref<Object>* each : {&m_model, &m_light}) {
        if (*each) (*each)->Destroy();
        *each = nullptr;
    }
}

void PropNodeView::InitView(sim::Frame& frame, const sim::PropNode& node) {
    if (!Owner().IsActive()) Owner().SetActive(true);
    nodeId = node.NodeId;
    s_nodeViews[nodeId] = this;
    Owner().Position = {ToFloat(node.Vector2.X), ToFloat(sim::PrototypeConfig::GetModelLimitY()),
                        ToFloat(node.Vector2.Y)};
    const PropNodeTempData temp = GetTemp(frame.Resolve(node.Props));
    if (temp.skinId == 0) return RemoveModels();
    const int32_t type = node.PropBoxInstId ? 2 : 1;
    if (temp.skinId == skinId && temp.level == level && temp.val == val && type == m_showModelType && m_model) return;
    skinId = temp.skinId;
    level = temp.level;
    propId = temp.propId;
    val = temp.val;
    m_showModelType = type;
    RemoveModels();
    if (type == 2) return; // the loot box shows its contents
    if (temp.isBottleVolume) {
        m_model =
            BattleAssetConfig::GetModel(PropAssetConfig::GetAssetBloodBottleVolumeData(level).model, &Owner(), false);
    } else {
        m_model = PropSkinAssetConfig::GetModel(PropSkinAssetConfig::GetPropSkinAssetData(skinId).sceneModel, &Owner(),
                                                false);
        if (m_model && PropAssetConfig::ShowSkinLevel) PropAssetConfig::ShowSkinLevel(*m_model, level);
    }
    Reset(m_model.Get());
    m_light = PropSkinAssetConfig::GetLight(level, &Owner());
    Reset(m_light.Get());
    m_held = Held::Unknown;
}

static bool IsHeldAsGood(const sim::Frame& frame, lockstep::EntityHandle player, const sim::PropData& prop) {
    if (prop.PropType != sim::PropType::Weapon) {
        const auto* bag = frame.TryGet<sim::Knapsack>(player);
        return prop.PropType == sim::PropType::Tactical && bag && bag->TacId == prop.Id;
    }
    const auto* hands = frame.TryGet<sim::WeaponContainer>(player);
    if (!hands) return false;
    return std::ranges::any_of(std::array{&hands->First, &hands->Second}, [&](const sim::WeaponInst* weapon) {
        if (weapon->WeaponId == 0) return false;
        const sim::WeaponData& data = sim::WeaponConfig::GetData(weapon->WeaponId);
        return data.KId == prop.KId && data.KLevel >= prop.Level;
    });
}

void PropNodeView::OnFrame() {
    if (!m_model) return;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle player = CameraFollow::Followed();
    if (!frame || !frame->Exists(player)) return;
    const Held held =
        IsHeldAsGood(*frame, player, sim::PropConfig::GetPropDataById(propId)) ? Held::AsGood : Held::Better;
    if (held == m_held) return;
    m_held = held;
    m_model->Scale = glm::vec3(held == Held::AsGood ? pbScale : 1);
    if (m_light) m_light->SetActive(held != Held::AsGood);
}

// --- All prop nodes

// By skin id.
static auto& s_nodePools =
    common::PerGame<std::unordered_map<int32_t, std::unique_ptr<common::ObjectPool<Ref<PropNodeView>>>>>();

void PropNodeControl::Show() {
    if (!Instance) ObjectTools::AddGameObject(Path, nullptr, true);
    if (Instance) Instance->Owner().SetActive(true);
}
void PropNodeControl::Hide() {
    if (Instance) Instance->Owner().SetActive(false);
}
PropNodeView* PropNodeControl::GetView(int32_t nodeId) {
    const auto found = s_nodeViews.find(nodeId);
    return found == s_nodeViews.end() ? nullptr : found->second.Get();
}

static void PushPropNodeView(PropNodeView& view) {
    const auto pool = s_nodePools.find(view.skinId);
    if (pool == s_nodePools.end()) return view.Owner().Destroy();
    view.Owner().SetActive(false);
    pool->second->Recycle(Ref<PropNodeView>(&view));
}
template <class Keep>
static void PushAllBut(const Keep& keep) {
    std::vector<Ref<PropNodeView>> gone;
    for (const auto& [id, view] : s_nodeViews)
        if (!keep(id)) gone.push_back(view);
    for (const auto& view : gone)
        if (view) PushPropNodeView(*view);
    if (!gone.empty()) std::erase_if(s_nodeViews, [](const auto& each) { return !each.second; });
}

void PropNodeControl::OnAwake() {
    Instance = this;
    s_nodePools.clear();
}
void PropNodeControl::OnEnable() {
    PushAllBut([](int32_t) { return false; });
    SimViewCallbacks::OnEnable();
}
void PropNodeControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    PushAllBut([](int32_t) { return false; });
}
void PropNodeControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
}

static PropNodeView* GetPropNodeView(sim::Frame& frame, const sim::PropNode& node) {
    constexpr int MaxPooled = 6;
    const int32_t skin = PropNodeView::GetTemp(frame.Resolve(node.Props)).skinId;
    if (skin == 0) return nullptr;
    auto& pool = s_nodePools[skin];
    if (!pool)
        pool = std::make_unique<common::ObjectPool<Ref<PropNodeView>>>(
            MaxPooled,
            [] {
                PropNodeControl& control = *PropNodeControl::Instance;
                return Ref<PropNodeView>(
                    engine::Instantiate(control.viewItem->Owner(), &control.Owner()).Get<PropNodeView>());
            },
            [](Ref<PropNodeView> view) {
                if (view) view->Owner().Destroy();
            });
    return pool->Get().Get();
}

void PropNodeControl::OnUpdateView(sim::Frame& frame) {
    const sim::GameStatus status = frame.GameStatus();
    const bool isOver = status == sim::GameStatus::End || BattleState::IsSelfEnd;
    std::vector<const sim::PropNode*> chosen;
    std::unordered_set<int32_t> ids;
    if (BattleState::IsLoaded && !isOver && status != sim::GameStatus::UnInit) {
        const DuvFov* fov = CameraFollow::PlayerFov();
        const float height = ToFloat(sim::PrototypeConfig::GetModelLimitY());
        for (const auto& nodes : sim::FrameExtensions::AllPropNode(frame))
            for (auto&& [key, node] : nodes) {
                if (node.NodeId == 0 || node.PropBoxInstId != 0) continue;
                if (onlyShowInCameraPropModel) {
                    const glm::vec3 at(ToFloat(node.Vector2.X), height, ToFloat(node.Vector2.Y));
                    if (!CheckInMainCamera(at, -0.1f, -0.1f) || (fov && !fov->IsPropInFov(key))) continue;
                }
                chosen.push_back(&node);
                ids.insert(node.NodeId);
            }
    }
    PushAllBut([&](int32_t id) { return ids.contains(id); });
    for (const sim::PropNode* node : chosen) {
        PropNodeView* view = GetView(node->NodeId);
        if (!view) view = GetPropNodeView(frame, *node);
        if (view) view->InitView(frame, *node);
    }
}

// Shows the progress of the followed player's pick-ups.
static void UpdatePickProgress(sim::Frame& frame, lockstep::EntityHandle entity) {
    static auto& picked = common::PerBattle<std::vector<Ref<ISetFactor>>>();
    static auto& lastPicked = common::PerBattle<std::vector<Ref<ISetFactor>>>();
    const auto* picker = frame.TryGet<sim::PropNodePicker>(entity);
    if (!picker) return;
    auto set = [](ISetFactor* target, float factor) {
        if (!target) return;
        std::erase(lastPicked, target);
        picked.push_back(target);
        target->SetFactor(factor, &target->Owner());
    };
    for (auto&& [inst, pick] : frame.Resolve(picker->PickInfos)) {
        const float factor = pick.MaxProgress ? float(pick.CurProgress) / float(pick.MaxProgress) : -1;
        set(PropNodeControl::GetView(pick.NodeId), factor);
        set(PropBoxControl::GetViewByPropNodeId(pick.NodeId), factor);
    }
    for (const auto& target : lastPicked)
        if (target) target->SetFactor(-1, &target->Owner());
    lastPicked.clear();
    std::swap(picked, lastPicked);
}

[[maybe_unused]] static const common::Connection s_shown = UIMainPlayerInfo::OnShown.Add(&UpdatePickProgress);

} // namespace client
