#include "client/effects/runtime_info.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/effects/graphics_controller.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/logger_manager.h"
#include "client/framework/ui_manager.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(RuntimeInfo, engine::Component)

static engine::Ref<RuntimeInfo> s_running; // null: not started

void RuntimeInfo::Start() { RuntimeInfo::Instance().OnFrame(); }
bool RuntimeInfo::ShowsFrameRate() { return s_running && s_running->IsShowFPS; }
void RuntimeInfo::SetShowsFrameRate(bool isShown) {
    if (s_running) s_running->IsShowFPS = isShown;
}
void RuntimeInfo::SetIsInGame(bool isInGame) {
    if (!s_running || s_running->_isInGame == isInGame) return;
    s_running->Optimize(); // the render scale changes with the next change of the level
    s_running->_isInGame = isInGame;
}

void RuntimeInfo::Init() {
    s_running = this;
    m_RuntimeInfoView = std::make_shared<RuntimeInfoView>();
    UIManager::Instance().OpenUI(m_RuntimeInfoView, "UITest");
}
void RuntimeInfo::OnTestToggleChanged(bool isShown) { m_RuntimeInfoView->SetVisible(isShown); }

void RuntimeInfo::OnFrame() {
    Measure(engine::Time::UnscaledDelta());
    Optimize();
    CheckCameras();
}

void RuntimeInfo::Measure(float seconds) {
    if (m_FrameCount > 9) {
        m_Fps = float(m_FrameCount) / m_FrameTime;
        m_FPSCache[m_FPSCacheIndex] = m_Fps;
        m_FPSCacheIndex = (m_FPSCacheIndex + 1) % m_FPSCache.size();
        const auto add = [this](float sum, float each) { return sum + (each > 0 ? each : m_Fps); };
        m_Average = std::accumulate(m_FPSCache.begin(), m_FPSCache.end(), 0.f, add) / float(m_FPSCache.size());
        OnAverageChanged.Raise(m_Average);
        m_FrameTime = 0.00001f;
        m_FrameCount = 1;
    } else {
        ++m_FrameCount;
    }
    m_FrameTime += seconds;
}

void RuntimeInfo::Optimize() {
    const GraphicsController& graphics = GraphicsController::Instance();
    if (graphics.AutoOptimize) return DynamicOptimize();
    const int level = std::clamp(graphics.OptimizeLevel, 0, OptimizeLevelMax);
    if (level == OptimizeLevel) return;
    OptimizeLevel = OptimizeLevelLast = level;
    OptimizeType = OptimizeTypeLast = 1;
    DynamicRenderScale(level);
}

// The levels' bounds are for 60 frames per second. They are scaled down when the target frame rate is lower, as in an
// idle lobby, so that this doesn't count as slow.
static float TargetFraction() {
    constexpr int FullFrameRate = 60;
    const auto* application = engine::Application::Current();
    int wanted = application ? application->TargetFrameRate : 0;
    if (application && application->IdleFrameRate > 0) wanted = std::min(wanted, application->IdleFrameRate);
    return wanted > 0 ? std::min(1.f, float(wanted) / FullFrameRate) : 1;
}

int RuntimeInfo::CalcDynamicOptimizeLevel() {
    const DynamicOptimizeRange& range = DynamicOptimizeRanges[size_t(OptimizeLevel)];
    const float wanted = TargetFraction();
    if (std::exchange(m_targetFraction, wanted) != wanted)
        m_DynamicIgnoreCount = DynamicIgnoreThreshold; // wait for new measurements
    if (m_Average > float(range.Max) * wanted) {
        m_DynamicIncreaseCount = std::max(m_DynamicIncreaseCount - 1, 0);
        m_DynamicReduceCount = DynamicReduceThreshold;
    } else if (m_Average < float(range.Min) * wanted) {
        m_DynamicReduceCount = std::max(m_DynamicReduceCount - 1, 0);
        m_DynamicIncreaseCount = DynamicIncreaseThreshold;
    }
    if (m_DynamicIgnoreCount > 0) {
        --m_DynamicIgnoreCount;
        return 0;
    }
    int change = 0;
    if (m_DynamicIncreaseCount < 1) {
        change = 1;
        if (OptimizeType == 1) {
            OptimizeType = 0;
        } else if (OptimizeLevel < OptimizeLevelMax) {
            ++OptimizeLevel;
            OptimizeType = 1;
        }
    } else if (m_DynamicReduceCount < 1) {
        change = -1;
        if (OptimizeType == 0) {
            OptimizeType = 1;
        } else if (OptimizeLevel > 0) {
            --OptimizeLevel;
            OptimizeType = 0;
        }
    } else {
        return 0;
    }
    m_DynamicReduceCount = DynamicReduceThreshold;
    m_DynamicIncreaseCount = DynamicIncreaseThreshold;
    m_DynamicIgnoreCount = DynamicIgnoreThreshold;
    return change;
}

void RuntimeInfo::DynamicOptimize() {
    constexpr DynamicOptimizeType Steps[] = {DynamicOptimizeType::RenderScale, DynamicOptimizeType::TargetFPS};
    const int change = CalcDynamicOptimizeLevel();
    if (OptimizeLevel == OptimizeLevelLast && OptimizeType == OptimizeTypeLast) return;
    const DynamicOptimizeType step = Steps[OptimizeType];
    common::SimLog::Info("DynamicOptimize OptimizeLevel: {0}, optimizeType: {1}, ret: {2}", OptimizeLevel, ToText(step),
                         change);
    if (step == DynamicOptimizeType::RenderScale) DynamicRenderScale(OptimizeLevel);
    OptimizeLevelLast = OptimizeLevel;
    OptimizeTypeLast = OptimizeType;
}

void RuntimeInfo::DynamicRenderScale(int level) {
    if (level < 0) level = OptimizeLevelLast;
    const DynamicOptimizeRange& range = DynamicOptimizeRanges[size_t(level)];
    GraphicsController& graphics = GraphicsController::Instance();
    graphics.SetRenderScale(_isInGame ? range.GameSC : range.LobbySC);
    graphics.SetDetail(level >= FullDetailFrom);
    graphics.EnableOutline = range.EnableOutline;
    graphics.EnableSketch = range.EnableSketch;
    graphics.EnablePostProcessing = range.EnablePostProcessing;
    OnRenderScaleChanged.Raise(graphics.RenderScale());
}
void RuntimeInfo::DynamicTargetFPS(int level) {
    if (auto* application = engine::Application::Current())
        application->TargetFrameRate = DynamicOptimizeRanges[size_t(level < 0 ? OptimizeLevelLast : level)].FPS;
}

// Prevents a black screen, if an error has left both cameras disabled.
void RuntimeInfo::CheckCameras() {
    GraphicsController& graphics = GraphicsController::Instance();
    const engine::Camera *main = graphics.MainCamera(), *ui = graphics.UICamera();
    if (!main || !ui || main->IsLive() || ui->IsLive()) return;
    common::SimLog::Error("Camera is not active!");
    graphics.SetRenderType(CameraRenderType::All);
}

// --- The figures

void RuntimeInfoView::OnEnter(engine::Object& uiObj) {
    UICsView::OnEnter(uiObj);
    const char* const nodes[] = {"Control", "Control2"};
    for (size_t i = 0; i < m_figures.size(); ++i) {
        engine::Object* node = uiObj.FindBelow(nodes[i]);
        auto value = [node](const char* name) {
            return node->FindBelow(name)->FindBelow("Value")->Get<engine::Text>();
        };
        m_figures[i] = {node, value("FPSNode"), value("RenderNode"), value("FovNode")};
    }
    RuntimeInfo& info = RuntimeInfo::Instance();
    info.OnAverageChanged.Add(
        [this](float average) {
            for (Figures& each : m_figures) each.FPS->text = common::Format("{0:F2}", average);
        },
        this);
    info.OnRenderScaleChanged.Add(
        [this](float scale) {
            for (Figures& each : m_figures) each.SC->text = common::Format("{0:F2}", scale);
        },
        this);
}
void RuntimeInfoView::OnUpdate() {
    const bool isShown = LoggerManager::OpenTest && s_running && s_running->IsShowFPS,
               inGame = DuvSceneManager::InGameScene();
    for (size_t i = 0; i < m_figures.size(); ++i)
        if (const bool shows = isShown && inGame == (i == 0); m_figures[i].Node->IsActive() != shows)
            m_figures[i].Node->SetActive(shows);
    if (!isShown) return;
    const DuvFov* fov = CameraFollow::PlayerFov();
    if (!fov) return;
    const std::string count = std::to_string(fov->BlindSpotBoxCount() + fov->BlindSpotCylinderCount());
    for (Figures& each : m_figures)
        if (each.Fov->text != count) each.Fov->text = count;
}
void RuntimeInfoView::OnExit() {
    if (!s_running) return;
    s_running->OnAverageChanged.RemoveOwner(this);
    s_running->OnRenderScaleChanged.RemoveOwner(this);
}
void RuntimeInfoView::SetVisible(bool isVisible) {
    if (MuiObj && MuiObj->IsActive() != isVisible) MuiObj->SetActive(isVisible);
}

} // namespace client
