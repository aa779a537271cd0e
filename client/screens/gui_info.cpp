#include "client/screens/gui_info.h"

#include <algorithm>

#include "client/bridge/vorlan_constants.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/toon_render_feature.h"
#include "client/framework/debug_gui.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/tables/game_asset_config.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "sim/runtime/simple_frame.h"

namespace client {

COMPONENT(GUIInfo, engine::Component)

[[maybe_unused]] static const common::Connection s_applied = GameAssetConfig::Applied.Add([](const GameAssetConfig&) {
    if (GameAssetConfig::apiData().openGuiData) GUIInfo::Instance().InitInfo();
});

using engine::Camera, engine::Object;

static constexpr const char* QualityNames[] = {"Lowest", "Low", "Medium", "High", "Best"};
static constexpr const char* DetailNames[] = {"Low", "High"};
static constexpr const char* MSAANames[] = {"Off", "2x", "4x", "8x"};
static constexpr int MSAALevels[] = {1, 2, 4, 8};
static constexpr int AveragedFrames = 60, UICameraIndex = 1;
static constexpr const char* OwnLayer = "UITest"; // the layer of this overlay

template <size_t N>
static int Wrapped(int level, const char* const (&)[N]) {
    return level >= int(N) ? 0 : std::max(level, 0);
}

// --- Switches

static Object* UICameraObject() { // a sibling of the main camera
    const Camera* main = GraphicsController::Instance().MainCamera();
    const Object* rig = main ? main->Owner().Parent() : nullptr;
    return rig && rig->Children().size() > UICameraIndex ? rig->Children()[UICameraIndex] : nullptr;
}

void GUIInfo::InitInfo() {
    GraphicsController& graphics = GraphicsController::Instance();
    m_ShowCamera = true;
    m_ShowOverdraw = false;
    m_QualityLevel = std::clamp(engine::Settings::GetInt("VisualsType", 3) - 1, 0, 4); // as the settings screen does
    graphics.OptimizeLevel = m_QualityLevel;
    m_DetailLevel = graphics.Detail();
    const auto* samples = std::ranges::find(MSAALevels, graphics.MsaaSampleCount());
    if (samples != std::end(MSAALevels)) m_MSAALevel = int(samples - MSAALevels);
    m_FovBlindSpot = graphics.EnableFov();
}

void GUIInfo::SetShowCamera(bool shows) {
    if (shows == m_ShowCamera) return;
    m_ShowCamera = shows;
    if (Object* camera = UICameraObject()) camera->SetActive(shows);
    if (!engine::Canvas::Main) return;
    for (Object* layer : engine::Canvas::Main->Owner().Children())
        if (layer->Rect && layer->Name != OwnLayer) layer->Rect->Visible = shows;
}
void GUIInfo::SetShowOverdraw(bool shows) {
    if (shows == m_ShowOverdraw) return;
    m_ShowOverdraw = shows;
    using Feature = ToonRenderFeature;
    GraphicsController& graphics = GraphicsController::Instance();
    Camera *main = graphics.MainCamera(), *ui = graphics.UICamera();
    if (main) main->rendererIndex = shows ? Feature::OverdrawIndex : Feature::DefaultIndex;
    if (ui)
        ui->rendererIndex = shows                       ? Feature::OverdrawIndex
                            : main && main->IsEnabled() ? Feature::UIIndex
                                                        : Feature::DefaultIndex;
}
void GUIInfo::SetQuality(int level) {
    level = Wrapped(level, QualityNames);
    if (level == m_QualityLevel) return;
    m_QualityLevel = level;
    GraphicsController::Instance().OptimizeLevel = level;
}
void GUIInfo::NextQuality() {
    GraphicsController& graphics = GraphicsController::Instance();
    if (std::exchange(graphics.AutoOptimize, false)) return SetQuality(0);
    SetQuality(m_QualityLevel + 1);
    graphics.AutoOptimize = m_QualityLevel == 0;
}
void GUIInfo::SetDetail(int level) {
    level = Wrapped(level, DetailNames);
    if (level == m_DetailLevel) return;
    m_DetailLevel = level;
    GraphicsController::Instance().SetDetail(level);
}
void GUIInfo::SetMSAA(int level) {
    level = Wrapped(level, MSAANames);
    if (level == m_MSAALevel) return;
    m_MSAALevel = level;
    GraphicsController::Instance().SetMsaaSampleCount(MSAALevels[level]);
}
void GUIInfo::SetFovBlindSpot(bool enable) {
    m_FovBlindSpot = enable;
    GraphicsController::Instance().SetEnableFov(enable);
}

// --- Measurements

void GUIInfo::Measure(float seconds, float lag) {
    if (m_FrameCount >= AveragedFrames) {
        m_Fps = float(m_FrameCount) / std::max(m_FrameTime, 1e-6f);
        m_FrameCount = 0;
        m_FrameTime = 0;
    }
    ++m_FrameCount;
    m_FrameTime += seconds;
    if (m_LagCount >= AveragedFrames) {
        m_Lag = m_LagTime / float(m_LagCount);
        m_LagCount = 0;
        m_LagTime = 0;
    }
    ++m_LagCount;
    m_LagTime += lag;
}
std::string GUIInfo::FpsStr() { return common::Format("{0:F2}", m_Fps); }
std::string GUIInfo::PingStr() { return std::to_string(VorlanConstants::Ping()); }
std::string GUIInfo::LagStr() { return common::Format("{0:F0}", m_Lag); }

// --- Drawing

namespace {

constexpr float Space = 10, Height = 44, ValueWidth = 120;

// Places elements from left to right, in units of the user interface. A width of 0 fits the text.
struct Row {
    float Y, X = 30;
    void Label(std::string_view text, float width = 0) {
        const auto [at, wide, unit, sized] = Next(text, width);
        DebugGui::Label(at * unit, Y * unit, wide * unit, Height * unit, sized);
    }
    bool Button(std::string_view text, float width = 0) {
        const auto [at, wide, unit, sized] = Next(text, width);
        return DebugGui::Button(at * unit, Y * unit, wide * unit, Height * unit, sized);
    }

  private:
    struct Place {
        float X, Width, Unit;
        std::string Text;
    };
    Place Next(std::string_view text, float width) {
        if (width == 0) width = 26 + 12 * float(text.size());
        const Place place{X, width, engine::Screen::Unit(), common::Format("<size=22>{0}</size>", text)};
        X += width;
        return place;
    }
};

} // namespace

void GUIInfo::DrawBase(float y) {
    Row row{y};
    row.Label("Version");
    row.Label(VersionInfo::LocalVersion());
    row.X += Space;
    if (row.Button(m_ShowCamera ? "Hide UI" : "Show UI")) SetShowCamera(!m_ShowCamera);
    if (row.Button(m_ShowOverdraw ? "Hide overdraw" : "Show overdraw")) SetShowOverdraw(!m_ShowOverdraw);
    for (const std::string& figure : {"FPS: " + FpsStr(), "Ping: " + PingStr(), "Lag: " + LagStr()}) {
        row.X += Space;
        row.Label(figure, 160);
    }
}

void GUIInfo::DrawSettings(float y) {
    Row row{y};
    row.Label("Render");
    row.Label("quality");
    const bool isAuto = GraphicsController::Instance().AutoOptimize;
    if (row.Button(isAuto ? "Auto" : QualityNames[m_QualityLevel], ValueWidth)) NextQuality();
    row.X += Space;
    row.Label("Detail");
    if (row.Button(DetailNames[m_DetailLevel], ValueWidth)) SetDetail(m_DetailLevel + 1);
    row.X += Space;
    row.Label("MSAA");
    if (row.Button(MSAANames[m_MSAALevel], ValueWidth)) SetMSAA(m_MSAALevel + 1);
    row.X += Space;
    row.Label("Blind spots");
    if (row.Button(m_FovBlindSpot ? "Hide" : "Show", ValueWidth)) SetFovBlindSpot(!m_FovBlindSpot);
}

void GUIInfo::DrawPasses(float y) {
    Row row{y};
    row.Label("Render");
    row.Label("passes");
    GraphicsController& graphics = GraphicsController::Instance();
    const bool hasShadows = graphics.EnableShadows();
    if (row.Button(hasShadows ? "Hide shadows" : "Show shadows")) graphics.SetEnableShadows(!hasShadows);
    struct Pass {
        bool GraphicsController::* IsOn;
        const char *Off, *On;
    };
    static constexpr Pass passes[] = {
        {&GraphicsController::EnableToonShadowMap, "Hide own shadows", "Show own shadows"},
        {&GraphicsController::EnableToon, "Hide models", "Show models"},
        {&GraphicsController::EnableOutline, "Hide outlines", "Show outlines"},
        {&GraphicsController::EnableSketch, "Hide sketch", "Show sketch"},
        {&GraphicsController::EnablePostProcessing, "Hide post", "Show post"}};
    for (const Pass& pass : passes)
        if (row.Button(graphics.*pass.IsOn ? pass.Off : pass.On)) graphics.*pass.IsOn ^= true;
}

void GUIInfo::Draw() {
    float y = 4;
    if (isShow) {
        DrawBase(y);
        DrawSettings(y += Height + Space);
        DrawPasses(y += Height);
        y += Height;
    }
    Row row{y + Space};
    if (row.Button(isShow ? "Hide info" : "Show info")) isShow = !isShow;
}

void GUIInfo::OnFrame() {
    if (isShow) Measure(engine::Time::UnscaledDelta(), float(sim::SimpleFrameUtils::Input2ViewLag));
    if (UIManager::Instance().Root(OwnLayer)) Draw();
}

} // namespace client
