#include "tests/client/covered_buttons.h"

#include <glm/vector_relational.hpp>

#include "client/input/joystick.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/scene/scene.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "engine/ui/layout.h"
#include "engine/ui/mask.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object, glm::vec2;

static vec2 MiddleOf(const Object& object) { // in canvas units
    const auto corners = engine::CornersOf(object);
    return (corners[0] + corners[2]) / 2.f;
}
static bool FillsScreen(const Object& object) {
    const auto corners = engine::CornersOf(object);
    return glm::all(glm::greaterThanEqual(corners[2] - corners[0], engine::Screen::Size() * 0.9f));
}

static bool IsToBePressed(const Object& object) {
    if (!engine::ShowsInScene(object)) return false;
    float alpha = 1;
    for (const Object* each = &object; each; each = each->Parent()) {
        if (const auto* mask = each->Get<engine::Mask>(); mask && !mask->Area().Contains(MiddleOf(object)))
            return false; // scrolled out of its list
        const auto* group = each->Get<engine::Group>();
        if (!group) continue;
        if (!group->blocksRaycasts || !group->interactable) return false;
        alpha *= group->alpha;
    }
    return alpha > 0.1f;
}

static bool StopsAll(const Object& panel) { // whether one of its elements takes all presses on the screen
    if (!panel.IsActiveInScene()) return false;
    for (const engine::Component* part : panel.Components()) {
        const auto* graphic = dynamic_cast<const engine::Graphic*>(part);
        const bool takes = dynamic_cast<const engine::Pressable*>(part) || (graphic && graphic->raycastTarget);
        if (takes && FillsScreen(panel)) return true;
    }
    for (const Object* child : panel.Children())
        if (StopsAll(*child)) return true;
    return false;
}
// Whether the covering element belongs to a modal page or dialog, which takes all presses on the screen.
static bool IsPage(const Object& cover, const Object& below) {
    const Object* page = &cover;
    while (page->Parent() && !below.IsBelow(*page->Parent())) page = page->Parent();
    return StopsAll(*page);
}

static void Check(const Object& object, const char* screen, std::string& found) {
    // A screen-sized button lies behind a page by design: presses outside the page close it.
    if (!IsToBePressed(object) || FillsScreen(object)) return;
    const Object* top = engine::Pointers::At(engine::Screen::FromCanvas(MiddleOf(object)));
    if (top && (top == &object || top->IsBelow(object) || IsPage(*top, object))) return;
    found += std::string(screen) + ": " + object.Path() + " is " +
             (top ? "covered by " + top->Path() : std::string("unreachable by touch")) + "\n";
}

std::string CoveredButtons() {
    const int width = engine::Screen::Width(), height = engine::Screen::Height();
    const struct {
        int Width, Height;
        const char* Name;
    } screens[] = {{1280, 720, "16:9"}, {1600, 720, "20:9"}, {960, 720, "4:3"}};
    std::string found;
    const bool isByTouch = engine::Input::UsesTouch();
    for (int i = 0; i < 2 * int(std::size(screens)); ++i) {
        const auto& screen = screens[i / 2];
        engine::Input::SetUsesTouch(i % 2 == 0);
        engine::Screen::Set(screen.Width, screen.Height);
        for (int frame = 0; frame < 2; ++frame) { // not Application::Frame, which sets the window's size again
            engine::Scene::BeginFrame(0);
            engine::Scene::Step(0);
            engine::Interface::Step(0);
        }
        const Object* root = engine::Scene::Find("MainUINode");
        for (const auto* button : root->AllBelow<engine::Button>())
            if (button->IsLive() && button->IsInteractable()) Check(button->Owner(), screen.Name, found);
        for (const auto* stick : root->AllBelow<Joystick>())
            if (stick->IsLive()) Check(stick->Owner(), screen.Name, found);
    }
    engine::Input::SetUsesTouch(isByTouch);
    engine::Screen::Set(width, height);
    engine::Application::Current()->Frame(0);
    return found;
}

} // namespace client
