#include "client/effects/path_arrows.h"

#include <glm/gtc/constants.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/render/ground_mark.h"
#include "engine/render/shader.h"
#include "engine/render/shader_text.h"
#include "engine/scene/maths.h"
#include "lockstep/nav/navigation.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using common::ObjectPoolItemType;
using glm::vec3;
namespace Pathfinding = lockstep::Pathfinder;

COMPONENT(ArrowTrail, Component, Speed, Interval)
COMPONENT(PathArrowController, ArrowTrail, ArrowRef, TargetRef, Type, ArrowInterval, Range)
COMPONENT(ScanGlowController, ArrowTrail, ArrowArr, Destination, EnableShowAnim, ShowAnimAlpha, BlendTime)

// --- Shared by both kinds

// The shader of an arrow on the ground, which lights up with the pulse.
static constexpr const char* PulsingArrow = R"(
uniform float _OffsetTime;
void main() {
    float rim = InArrow(vLocal.xy, vNormal.xy).Rim, edge = vNormal.z, blur = fwidth(rim) + 1e-4;
    float inside = smoothstep(0., blur, rim), border = inside * (1. - smoothstep(edge, edge + blur, rim));
    float pulse = pow(abs(sin(_OffsetTime)), 8.), shown = min(vTint.a * 1.5, 1.);
    float alpha = max(border * vGlow.a * shown, inside * mix(vTint.a, shown, pulse));
    oColor = vec4(Air(mix(vTint.rgb, vGlow.rgb, max(border, pulse * .85)), vPos) * alpha, alpha);
})";
static void AddArrowShaders() {
    if (FindShader("PulsingArrow")) return;
    AddProgram("pulsing arrow", std::string(engine::MarkShapesText) + PulsingArrow, "#define MARK\n");
    const PassState flat{.DepthWrite = false, .Mix = Blend::Over, .Sides = Cull::None};
    AddShader({.Name = "PulsingArrow",
               .Passes = {{"ToonRender", "pulsing arrow", flat}},
               .Properties = {BaseColor, Property("_OffsetTime")},
               .RenderQueue = 3000});
}

void ArrowTrail::FindReference() { m_reference = EntityViewUpdaterPool::ViewOf(CameraFollow::Followed()); }
void ArrowTrail::OnUpdateCamera(sim::Frame&) { FindReference(); }
void ArrowTrail::OnEnable() {
    AddArrowShaders();
    FindReference();
    CameraFollow::OnUpdateCamera.Add([this](sim::Frame& frame) { OnUpdateCamera(frame); }, this);
}
void ArrowTrail::OnDisable() { CameraFollow::OnUpdateCamera.RemoveOwner(this); }

void ArrowTrail::Pulse(Renderer& arrow, PropertyBlock& values, size_t index, size_t capacity) const {
    static const PropertyId offsetTime = Property("_OffsetTime");
    values.Set(offsetTime,
               float(Time::Now() * Speed - double(index) * Interval * glm::pi<double>() / double(capacity)));
    arrow.SetPropertyBlock(values);
}

// While the player stands between two arrows, m_index alternates between them, but their visibility doesn't change.
bool ArrowTrail::StepProgress(Renderer& arrow, const ArrowInfo& info, vec3 first, vec3 end, int last) {
    const vec3 player = m_reference->Owner().WorldPosition();
    const float beyond = glm::dot(player - info.Position, info.Vector), along = glm::dot(player - first, end - first);
    const int before = m_index;
    if (beyond > 0.5f && along >= info.Projection + 0.5f) {
        m_index = std::min(m_index + 1, last);
        SetShown(&arrow.Owner(), false);
    } else if (beyond <= -0.5f || along < info.Projection - 0.5f) {
        m_index = std::max(m_index - 1, 0);
        SetShown(&arrow.Owner(), true);
    }
    return m_index != before;
}

// --- PathArrowController

static Ref<PathArrowController> s_pathArrows;

void PathArrowController::Init() {
    if (s_pathArrows) return;
    if (Object* node = ObjectTools::AddGameObject(Path, nullptr, true)) s_pathArrows = node->Get<PathArrowController>();
}
void PathArrowController::SetTargetPoint(vec3 point) {
    Init();
    if (!s_pathArrows) return;
    const bool isShown = DuvSceneManager::InGameScene();
    if (s_pathArrows->Owner().IsActive() != isShown) s_pathArrows->Owner().SetActive(isShown);
    if (!isShown) return;
    s_pathArrows->m_targetPoint = point;
    if (point == vec3(0)) s_pathArrows->ClearArrows();
}

Ref<Renderer> PathArrowController::CreateArrowGameObject() {
    const Object* prefab = TryLoad<Object>(ArrowRef.Path);
    if (!prefab) throw common::Error("Instantiate ArrowPrefab failed");
    auto* renderer = Instantiate(*prefab, &Owner()).GetBelow<Renderer>();
    if (!renderer) throw common::Error("ArrowPrefab not exist Renderer");
    return renderer;
}

// The renderer is a child of the object that is placed, so that the prefab can rotate it.
void PathArrowController::SetArrowTransform(Renderer* arrow, bool show, vec3 position, vec3 forward) {
    Object* place = arrow ? arrow->Owner().Parent() : nullptr;
    if (!place) return;
    if (place->IsActive() != show) place->SetActive(show);
    if (!show) return;
    arrow->Owner().SetActive(true);
    place->SetWorldPosition(position);
    place->SetForward(forward);
}

void PathArrowController::ClearArrows() {
    for (const auto& arrow : m_arrows) SetArrowTransform(arrow.Get(), false);
    m_count = 0;
}
void PathArrowController::OnUpdateCamera(sim::Frame& frame) {
    ArrowTrail::OnUpdateCamera(frame);
    m_targetPoint = vec3(0);
    ClearArrows();
}
void PathArrowController::OnDisable() {
    for (const auto& arrow : m_arrows)
        if (arrow) arrow->ClearPropertyBlock();
    ArrowTrail::OnDisable();
}

void PathArrowController::OnFrame() {
    if (!DuvSceneManager::InGameScene()) return Owner().SetActive(false);
    m_commandInterval -= Time::Delta();
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    if (!Self()) FindReference();
    if (CheckPathPoints(*frame)) UpdatePath();
    UpdatePathPoints(*frame);
    for (size_t i = 0; i < size_t(m_count); ++i) Pulse(*m_arrows[i], m_blocks[i], i, m_arrows.size());
    UpdateProgress();
    UpdateTargetPrefab();
}

const lockstep::PathfinderComponent* PathArrowController::Pathfinder(sim::Frame& frame) const {
    return Self() ? frame.TryGet<lockstep::PathfinderComponent>(Self()->EntityHandle) : nullptr;
}

void PathArrowController::QLogPath(sim::Frame& frame) const {
    const auto* path = Pathfinder(frame);
    std::string text = "Waypoints: ";
    for (int i = path ? Pathfinding::WaypointCount(*path) - 1 : -1; i >= 0; --i)
        text += common::Format("[{0}][{1}]{2}", i, int(Pathfinding::GetWaypointFlags(*path, i)),
                               ToText(Pathfinding::GetWaypoint(*path, i))) +
                (i > 0 ? ", " : "");
    common::SimLog::Info(text);
}

// Whether the path must be computed again.
bool PathArrowController::CheckPathPoints(sim::Frame& frame) {
    bool leadsThere = true;
    if (Type == PathType::Dynamic) {
        if (m_commandInterval > 0) return false;
        m_commandInterval += CommandInterval;
        const auto* path = Pathfinder(frame);
        if (m_targetPoint == vec3(0) || !path) return false;
        const int count = Pathfinding::WaypointCount(*path);
        if (count == 0) return true;
        const int flags = int(Pathfinding::GetWaypointFlags(*path, count - 1)); // of the last waypoint
        leadsThere = (flags & int(lockstep::WaypointFlags::Target)) != 0;
    }
    if (m_count < 1) return true;
    if (!leadsThere) return m_repath;
    const vec3 away = m_targetPoint - m_arrowInfos[size_t(m_count - 1)].Position;
    return away.x * away.x + away.z * away.z > 1 || m_repath;
}
void PathArrowController::UpdatePath() {
    m_repath = false;
    ClearArrows();
    if (Type == PathType::Dynamic) LocalCommand::SendSearchPathCommand(ToSim(m_targetPoint));
}

// Places arrows at equal distances after `from`, the last one at `to`.
void PathArrowController::LayStretch(vec3 from, vec3 to, vec3 start, vec3 whole) {
    const int count = int(std::nearbyint(glm::distance(from, to) / ArrowInterval));
    for (int i = 1; i <= count; ++i) {
        const vec3 at = from + (to - from) * (float(i) / float(count));
        if (!m_arrowInfos.empty()) m_arrowInfos.back().Vector = at - m_arrowInfos.back().Position;
        // Vector: replaced if another arrow follows
        m_arrowInfos.push_back({at, to - from, glm::dot(at - start, whole)});
    }
}

void PathArrowController::UpdatePathPoints(sim::Frame& frame) {
    if (m_count > 0 || m_targetPoint == vec3(0) || !Self()) return;
    m_arrowInfos.clear();
    if (Type == PathType::Dynamic) {
        const auto* path = Pathfinder(frame);
        const int count = path && Pathfinding::IsActive(*path) ? Pathfinding::WaypointCount(*path) : 0;
        if (count < 1) return;
        auto point = [&](int index) { return ToScene(Pathfinding::GetWaypoint(*path, index)); };
        for (int i = 0; i + 1 < count; ++i) LayStretch(point(i), point(i + 1), point(0), point(count - 1) - point(0));
    } else {
        const vec3 start = Self()->Owner().WorldPosition();
        LayStretch(start, m_targetPoint, start, m_targetPoint - start);
    }
    const size_t count = m_arrowInfos.size();
    if (count > 1) m_arrowInfos.back().Vector = m_arrowInfos[count - 2].Vector;
    if (!m_arrowPool) {
        m_arrowPool = std::make_unique<Pool>(-1, 2);
        m_arrowPool->SetCtor([this] { return CreateArrowGameObject(); }).SetDispose([](const Ref<Renderer>& arrow) {
            if (arrow) arrow->Owner().Destroy();
        });
    }
    if (m_arrows.size() < count) {
        m_arrows.resize(count);
        m_blocks.resize(count);
    }
    for (size_t i = 0; i < m_arrows.size(); ++i) {
        if (i < count && !m_arrows[i]) m_arrows[i] = m_arrowPool->GetItemRef(ObjectPoolItemType::Persistent)->Item;
        if (i < count)
            SetArrowTransform(m_arrows[i].Get(), true, m_arrowInfos[i].Position, m_arrowInfos[i].Vector);
        else
            SetArrowTransform(m_arrows[i].Get(), false);
    }
    m_count = int(count);
    m_index = std::clamp(m_index, 0, std::max(0, m_count - 1));
}

void PathArrowController::UpdateProgress() {
    if (m_count < 1 || !Self()) return;
    const size_t at = size_t(m_index);
    const ArrowInfo& arrow = m_arrowInfos[at];
    const vec3 end = m_targetPoint == vec3(0) ? m_arrowInfos[size_t(m_count - 1)].Position : m_targetPoint;
    StepProgress(*m_arrows[at], arrow, m_arrowInfos[0].Position, end, m_count - 1);
    const vec3 away = Self()->Owner().WorldPosition() - arrow.Position;
    if (glm::dot(away, away) > Range * Range) m_repath = true;
}
void PathArrowController::UpdateTargetPrefab() {
    if (!m_targetPrefab && TargetRef.IsSet())
        if (const Object* prefab = TryLoad<Object>(TargetRef.Path)) m_targetPrefab = &Instantiate(*prefab, &Owner());
    if (!m_targetPrefab) return;
    const bool isShown = m_targetPoint != vec3(0);
    if (m_targetPrefab->IsActive() != isShown) m_targetPrefab->SetActive(isShown);
    if (isShown) m_targetPrefab->SetWorldPosition(m_targetPoint);
}

// --- ScanGlowController

float ScanGlowController::ShowAnimTotalTime() const {
    return m_singleTime > 0 ? m_singleTime + (m_singleTime - BlendTime) * float(ArrowArr.size() - 1) : 0;
}

void ScanGlowController::UpdateVecArray() {
    const size_t count = ArrowArr.size();
    m_vectors.assign(count, vec3(0));
    m_lengths.assign(count, 0);
    auto place = [&](size_t index) { return ArrowArr[index]->Owner().WorldPosition(); };
    auto name = [&](size_t index) { return ArrowArr[index]->Owner().Name; };
    for (size_t i = 0; i < count; ++i) {
        const bool isLast = i + 1 == count;
        if (!isLast)
            m_vectors[i] = place(i + 1) - place(i);
        else if (Destination)
            m_vectors[i] = Destination->WorldPosition() - place(i);
        else if (i > 0)
            m_vectors[i] = m_vectors[i - 1];
        if (glm::dot(m_vectors[i], m_vectors[i]) >= 1e-10f) continue;
        if (!isLast)
            common::SimLog::Error("ScanGlowController has same position at index {0} and {1} with name {2} and {3}", i,
                                  i + 1, name(i), name(i + 1));
        else if (Destination)
            common::SimLog::Error(
                "ScanGlowController has same position at index {0} and Destination with name {1} and {2}", i, name(i),
                Destination->Name);
    }
    if (count == 0) return;
    const vec3 first = place(0), end = Destination ? Destination->WorldPosition() : place(count - 1);
    for (size_t i = 0; i < count; ++i) m_lengths[i] = glm::dot(place(i) - first, end - first);
}

void ScanGlowController::OnEnable() {
    ArrowTrail::OnEnable();
    std::erase_if(ArrowArr, [](const auto& arrow) { return !arrow; });
    m_blocks.assign(ArrowArr.size(), {});
    UpdateVecArray();
    for (size_t i = 0; i < ArrowArr.size(); ++i) {
        glm::vec4 color = ArrowArr[i]->SharedMaterial().Values.Vector(engine::BaseColor, glm::vec4(1));
        if (const auto* model = dynamic_cast<const ModelRenderer*>(ArrowArr[i].Get())) color *= ToVector(model->color);
        if (const auto* mark = dynamic_cast<const GroundMark*>(ArrowArr[i].Get())) color *= ToVector(mark->color);
        color.a = EnableShowAnim ? 0 : 1;
        m_blocks[i].Set(engine::BaseColor, color);
    }
    if (EnableShowAnim) {
        m_singleTime = ShowAnimAlpha.EndTime();
        m_showEnd = Time::Now() + ShowAnimTotalTime();
    }
    // The player may start in the middle of the row.
    for (int i = 0; i < 34 && UpdateProgress(); ++i) {
    }
}
void ScanGlowController::OnDisable() {
    ArrowTrail::OnDisable();
    m_blocks.clear();
    for (const auto& arrow : ArrowArr)
        if (arrow) arrow->ClearPropertyBlock();
}

// Fades in one arrow after another, each BlendTime before the previous one is done.
void ScanGlowController::ShowAlpha() {
    if (!EnableShowAnim || Time::Now() > m_showEnd) return;
    for (size_t i = 0; i < m_blocks.size(); ++i) {
        const double start = m_showEnd - m_singleTime - (m_singleTime - BlendTime) * double(m_blocks.size() - 1 - i);
        const float part = m_singleTime > 0 ? Clamp01(float(Time::Now() - start) / m_singleTime) : 0;
        glm::vec4 color = m_blocks[i].Vector(engine::BaseColor);
        color.a = ShowAnimAlpha.At(part);
        m_blocks[i].Set(engine::BaseColor, color);
    }
}
void ScanGlowController::OnFrame() {
    ShowAlpha();
    for (size_t i = 0; i < m_blocks.size(); ++i)
        if (ArrowArr[i]) Pulse(*ArrowArr[i], m_blocks[i], i, m_blocks.size());
    UpdateProgress();
}
bool ScanGlowController::UpdateProgress() {
    if (ArrowArr.empty() || !Self()) return false;
    const size_t at = size_t(m_index);
    const Ref<Renderer>&first = ArrowArr.front(), &arrow = ArrowArr[at], &last = ArrowArr.back();
    if (!first || !arrow || !last) return false;
    const vec3 end = Destination ? Destination->WorldPosition() : last->Owner().WorldPosition();
    return StepProgress(*arrow, {arrow->Owner().WorldPosition(), m_vectors[at], m_lengths[at]},
                        first->Owner().WorldPosition(), end, int(ArrowArr.size()) - 1);
}

} // namespace client
