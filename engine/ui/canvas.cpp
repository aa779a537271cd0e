#include "engine/ui/canvas.h"

#include <algorithm>
#include <vector>

#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/layout.h"
#include "engine/ui/lens.h"
#include "engine/ui/particle_quads.h"
#include "engine/ui/pointer.h"

namespace engine {
COMPONENT(Canvas, Component, sortingOrder, overrideSorting)
COMPONENT(SafeArea, Graphic, left, right, top, bottom)

// --- The window

namespace {
struct Window {
    vec2 Pixels{1280, 720};
    vec4 Safe{0, 0, 1280, 720};
    bool IsLandscapeLeft = true;
    float Unit = 1;
} s_window;
} // namespace

void Screen::Set(int width, int height) {
    s_window.Pixels = {std::max(1, width), std::max(1, height)};
    s_window.Safe = {0, 0, s_window.Pixels.x, s_window.Pixels.y};
    s_window.Unit = std::min(s_window.Pixels.x / 1280, s_window.Pixels.y / 720);
}
void Screen::SetSafeArea(float x, float y, float width, float height) { s_window.Safe = {x, y, width, height}; }
void Screen::SetLandscapeLeft(bool isIt) { s_window.IsLandscapeLeft = isIt; }
int Screen::Width() { return int(s_window.Pixels.x); }
int Screen::Height() { return int(s_window.Pixels.y); }
vec4 Screen::SafeArea() { return s_window.Safe; }
bool Screen::IsLandscapeLeft() { return s_window.IsLandscapeLeft; }
vec2 Screen::Size() { return s_window.Pixels / s_window.Unit; }
float Screen::Unit() { return s_window.Unit; }

static glm::mat3 s_lens(1);
const glm::mat3& Interface::Lens() { return s_lens; }
void Interface::SetLens(const glm::mat3& lens) { s_lens = lens; }
static vec2 Through(const glm::mat3& lens, vec2 point, vec2 half) { // from the flat interface to the screen
    const glm::vec3 seen = lens * glm::vec3(point / half, 1);
    return seen.z != 0 ? vec2(seen) / seen.z * half : point;
}
vec2 Screen::ToCanvas(vec2 screen) {
    const vec2 point = (screen - s_window.Pixels * 0.5f) / s_window.Unit;
    return Interface::IsFlat() ? point : Through(glm::inverse(s_lens), point, Size() * 0.5f);
}
vec2 Screen::FromCanvas(vec2 point) {
    if (!Interface::IsFlat()) point = Through(s_lens, point, Size() * 0.5f);
    return point * s_window.Unit + s_window.Pixels * 0.5f;
}

void SafeArea::Adapt() {
    const vec4 safe = Screen::SafeArea() / Screen::Unit();
    const vec2 size = Screen::Size();
    Rect& rect = Area();
    vec2 min(left ? safe.x : 0, bottom ? safe.y : 0);
    vec2 max(right ? safe.x + safe.z - size.x : 0, top ? safe.y + safe.w - size.y : 0);
    rect.AnchorMin = vec2(0);
    rect.AnchorMax = vec2(1);
    rect.SizeDelta = max - min;
    rect.Position = min + rect.SizeDelta * rect.Pivot;
}

// --- Canvases

Canvas* Canvas::Main;

static std::vector<Canvas*>& Live() { // in the order of their activation
    static std::vector<Canvas*> live;
    return live;
}

static bool IsOutermost(const Canvas& canvas) { return !canvas.Owner().Parent() || !canvas.Owner().Parent()->Rect; }
static void ChooseMain() {
    auto found = std::find_if(Live().begin(), Live().end(), [](Canvas* canvas) { return IsOutermost(*canvas); });
    Canvas::Main = found == Live().end() ? nullptr : *found;
}

void Canvas::OnAwake() {
    if (!Owner().Rect) Owner().Rect = std::make_unique<Rect>();
}
void Canvas::OnEnable() {
    Live().push_back(this);
    ChooseMain();
}
void Canvas::OnDisable() {
    std::erase(Live(), this);
    ChooseMain();
}

// --- Painting

static Painter s_painter;
Painter& Interface::Picture() { return s_painter; }

static std::vector<InterfaceLayer> s_layers;
std::span<const InterfaceLayer> InterfaceLayers() { return s_layers; }

// A canvas with its own sorting order is drawn later, as a separate layer, without the masks above it.
static bool BeginsLayer(const Component& component) {
    return &component.Class() == &ClassOf<Canvas> && static_cast<const Canvas&>(component).overrideSorting;
}

static void Report(const Component& component, const std::exception& error) {
    common::SimLog::Error("{0} of {1}: {2}", component.Class().Name, component.Owner().Name, error.what());
}

// Particle systems made for the 3D world have no rectangles.
static void PaintParticles(Object& object, const DrawState& state) {
    if (!object.IsActive() || object.Rect || object.Get<Camera>()) return;
    for (Component* component : object.Components())
        if (component->IsEnabled() && component->Class().IsA(ClassOf<ParticleSystem>))
            DrawParticles(static_cast<ParticleSystem&>(*component), state);
    for (Object* child : object.Children()) PaintParticles(*child, state);
}

static void PaintObject(Object& object, DrawState state, const Object& layer) {
    constexpr int MaxGraphics = 16;
    Graphic* graphics[MaxGraphics];
    int count = 0;
    ParticleSystem* particles = nullptr;
    for (Component* component : object.Components()) {
        if (!component->IsEnabled()) continue;
        if (component->Class().IsA(ClassOf<Graphic>)) {
            if (count < MaxGraphics) graphics[count++] = static_cast<Graphic*>(component);
        } else if (&object != &layer && BeginsLayer(*component)) {
            s_layers.push_back({&object, static_cast<Canvas*>(component)->sortingOrder, state.Alpha});
            return;
        } else if (component->Class().IsA(ClassOf<ParticleSystem>))
            particles = static_cast<ParticleSystem*>(component);
    }
    auto guard = [&](void (Graphic::*step)(DrawState&)) {
        for (int i = 0; i < count; ++i) try {
                (graphics[i]->*step)(state);
            } catch (const std::exception& error) {
                Report(*graphics[i], error);
            }
    };
    guard(&Graphic::Enter);
    if (state.Alpha <= 0.003f) return;
    for (int i = 0; i < count; ++i) {
        state.Paint.SetMaterial(graphics[i]->Material.get());
        try {
            graphics[i]->Draw(state);
        } catch (const std::exception& error) {
            Report(*graphics[i], error);
        }
    }
    state.Paint.SetMaterial(nullptr);
    if (particles) DrawParticles(*particles, state);
    guard(&Graphic::Below);
    for (Object* child : object.Children())
        if (Shows(*child))
            PaintObject(*child, state, layer);
        else if (!child->Rect)
            PaintParticles(*child, state);
}

void Interface::Step(float seconds) {
    StepSeconds = seconds;
    s_layers.clear();
    for (Canvas* canvas : Live()) {
        canvas->Size = Screen::Size();
        if (!IsOutermost(*canvas)) continue;
        PlaceRoot(canvas->Owner());
        PlaceChildren(canvas->Owner());
        s_layers.push_back({&canvas->Owner(), canvas->sortingOrder, 1});
    }
    s_painter.Begin();
    for (size_t i = 0; i < s_layers.size(); ++i) { // painting adds nested canvases to the list
        InterfaceLayer layer = s_layers[i];
        s_painter.BeginLayer(layer.Order);
        PaintObject(*layer.Root, {s_painter, {}, layer.Alpha}, *layer.Root);
    }
    s_painter.End();
    for (size_t i = 1; i < s_layers.size(); ++i)
        for (size_t k = i; k > 0 && s_layers[k].Order < s_layers[k - 1].Order; --k)
            std::swap(s_layers[k], s_layers[k - 1]);
    Pointers::Step();
}

} // namespace engine
