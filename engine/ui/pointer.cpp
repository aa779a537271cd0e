#include "engine/ui/pointer.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/mask.h"
#include "engine/ui/rectangle.h"

namespace engine {

vec2 Pointer::In(const Object& object) const { return ScreenToLocal(object, Position); }

namespace {

// --- Which components handle which events

enum EventKinds : uint8_t { Presses = 1, Drags = 2, Drops = 4, Hovers = 8, Wheels = 16 };
template <class T>
constexpr EventKinds BitOf = Presses;
template <>
constexpr EventKinds BitOf<Draggable> = Drags;
template <>
constexpr EventKinds BitOf<DropTarget> = Drops;
template <>
constexpr EventKinds BitOf<Hoverable> = Hovers;
template <>
constexpr EventKinds BitOf<WheelTarget> = Wheels;

uint8_t EventsOf(Component& component) { // cached per class
    static std::unordered_map<const ClassInfo*, uint8_t> known;
    auto [place, isNew] = known.try_emplace(&component.Class());
    if (!isNew) return place->second;
    uint8_t bits = 0;
    if (dynamic_cast<Pressable*>(&component)) bits |= Presses;
    if (dynamic_cast<Draggable*>(&component)) bits |= Drags;
    if (dynamic_cast<DropTarget*>(&component)) bits |= Drops;
    if (dynamic_cast<Hoverable*>(&component)) bits |= Hovers;
    if (dynamic_cast<WheelTarget*>(&component)) bits |= Wheels;
    return place->second = bits;
}

// True even for disabled buttons: they still block presses from the objects behind.
bool StopsPresses(const Object& object) {
    for (Component* component : object.Components()) {
        if (EventsOf(*component)) return true;
        if (!component->IsEnabled() || !component->Class().IsA(ClassOf<Graphic>)) continue;
        if (static_cast<Graphic&>(*component).raycastTarget) return true;
    }
    return false;
}

// The topmost object at a point. Children and later siblings are drawn on top, so they are tested first.
Object* FindAt(Object& object, vec2 at, bool isOpen, const Object& layer) {
    if (!Shows(object)) return nullptr;
    bool isInside = true;
    for (Component* component : object.Components()) {
        if (!component->IsEnabled()) continue;
        if (auto* canvas = &component->Class() == &ClassOf<Canvas> ? static_cast<Canvas*>(component) : nullptr)
            if (canvas->overrideSorting && &object != &layer) return nullptr;
        if (component->Class().IsA(ClassOf<Group>)) {
            auto& group = static_cast<Group&>(*component);
            isOpen = (isOpen || group.ignoreParentGroups) && group.blocksRaycasts;
        }
        if (component->Class().IsA(ClassOf<Mask>)) isInside &= static_cast<Mask&>(*component).Area().Contains(at);
    }
    if (isInside) {
        auto children = object.Children();
        for (size_t i = children.size(); i-- > 0;)
            if (Object* found = FindAt(*children[i], at, isOpen, layer)) return found;
    }
    return isOpen && Contains(object, at) && StopsPresses(object) ? &object : nullptr;
}

template <class T>
Object* FindHandler(Object* from) { // the nearest object that handles the event, from `from` upwards
    for (Object* it = from; it; it = it->Parent())
        for (Component* component : it->Components())
            if (component->IsLive() && EventsOf(*component) & BitOf<T>) return it;
    return nullptr;
}

// Calls all components of the object that handle the event. Each may change or destroy anything.
template <class T, class Fn>
void Send(Object* to, Fn&& call) {
    if (!to) return;
    constexpr int MaxHandlers = 16;
    Ref<Component> handlers[MaxHandlers];
    int count = 0;
    for (Component* component : to->Components())
        if (count < MaxHandlers && EventsOf(*component) & BitOf<T>) handlers[count++] = component;
    for (int i = 0; i < count; ++i) {
        Component* handler = handlers[i].Get();
        if (!handler || !handler->IsLive()) continue;
        try {
            call(dynamic_cast<T&>(*handler));
        } catch (const std::exception& error) {
            common::SimLog::Error("{0} failed to handle a pointer event: {1}", handler->Class().Name, error.what());
        }
    }
}

// --- The pointers

struct Press {
    Pointer Data;
    bool IsHeld = false; // the finger or the mouse button is down
    bool IsDown = false; // and the interface handles this press
    Ref<Object> Hovered;
};
auto& s_presses = common::PerGame<std::vector<Press>>(); // one per finger seen so far, and the mouse

Press& PressOf(int id) {
    for (Press& press : s_presses)
        if (press.Data.Id == id) return press;
    s_presses.emplace_back().Data.Id = id;
    return s_presses.back();
}

void Hover(Press& press, Object* over) {
    Object* handler = FindHandler<Hoverable>(over);
    if (press.Hovered == handler) return;
    Pointer pointer = press.Data; // copied: handlers may add pointers and reallocate the list
    Object* before = press.Hovered.Get();
    press.Hovered = handler;
    Send<Hoverable>(before, [&](Hoverable& it) { it.OnPointerExit(pointer); });
    Send<Hoverable>(handler, [&](Hoverable& it) { it.OnPointerEnter(pointer); });
}

void MoveTo(Press& press, vec2 screen) {
    press.Data.Delta = screen - press.Data.Position;
    press.Data.Position = screen;
    press.Data.Over = Pointers::At(screen);
}

bool IsActive(const Ref<Object>& object) { return object && object->IsActiveInScene(); }

// --- Accidental double taps. When a tap closes a panel, a second tap would press whatever lies below it. A panel
// that has just appeared therefore ignores presses near the last click for a moment.

// Seconds: delay before a new panel takes presses; how long the last click matters.
constexpr double NewPanelDelay = 0.5, ClickExpiry = 5;
constexpr float SamePlace = 60; // units

struct LastClick {
    vec2 At{0};
    double Time = 0;
    Ref<Object> Root, Panel; // the interface of the click, and the panel now at that position
    double Since = 0;        // Time::UnscaledNow() when the panel appeared there
} s_click;

// The panel that contains an object. Panels are grandchildren of the canvas: its children are layout slots.
Object* PanelOf(Object* object) {
    Object *panel = nullptr, *place = nullptr;
    for (Object* it = object; it && !it->Get<Canvas>(); it = it->Parent()) panel = std::exchange(place, it);
    return panel ? panel : place;
}
bool HasRecentClick() { return s_click.Root && Time::UnscaledNow() - s_click.Time < ClickExpiry; }
void WatchPanel() {
    if (!HasRecentClick()) return;
    Object* panel = PanelOf(Pointers::At(s_click.At));
    if (s_click.Panel == panel) return;
    s_click.Panel = panel;
    s_click.Since = Time::UnscaledNow();
}
void RecordClick(vec2 at, Object* pressed) {
    Object* root = pressed;
    while (root->Parent()) root = root->Parent();
    s_click = {at, Time::UnscaledNow(), root, PanelOf(pressed), Time::UnscaledNow() - NewPanelDelay};
}
bool IsAccidentalTap(vec2 screen) {
    if (!HasRecentClick() || glm::distance(screen, s_click.At) > SamePlace * Screen::Unit()) return false;
    WatchPanel();
    return Time::UnscaledNow() - s_click.Since < NewPanelDelay;
}

// Ends the press and returns its last state for the callbacks.
Pointer EndPress(Press& press) {
    Pointer was = press.Data;
    press.IsDown = false;
    press.Data.IsDragging = false;
    press.Data.Pressed = press.Data.Dragged = nullptr;
    return was;
}

} // namespace

Object* Pointers::At(vec2 screen) {
    vec2 at = Screen::ToCanvas(screen);
    auto layers = InterfaceLayers();
    for (size_t i = layers.size(); i-- > 0;) {
        Object* root = layers[i].Root.Get();
        if (!root || !root->IsActiveInScene()) continue;
        if (Object* found = FindAt(*root, at, true, *root)) return found;
    }
    return nullptr;
}

bool Pointers::IsDown(int id) {
    return std::any_of(s_presses.begin(), s_presses.end(),
                       [id](const Press& press) { return press.Data.Id == id && press.IsDown; });
}

bool Pointers::Hold(const Object& object) {
    return std::ranges::any_of(s_presses, [&](const Press& press) {
        const Object* pressed = press.Data.Pressed.Get();
        return pressed && (pressed == &object || pressed->IsBelow(object));
    });
}

double Pointers::SinceLastPress() {
    double last = 0;
    for (const Press& press : s_presses) last = std::max(last, press.Data.PressTime);
    return Time::UnscaledNow() - last;
}

bool Pointers::Down(int id, vec2 screen, int button) {
    if (IsDown(id)) Cancel(id); // its end was never reported
    Press& press = PressOf(id);
    MoveTo(press, screen);
    press.Data.Delta = vec2(0);
    press.Data.PressPosition = screen;
    press.Data.PressTime = Time::UnscaledNow();
    press.Data.Button = button;
    Object* over = press.Data.Over.Get();
    Object* handler = FindHandler<Pressable>(over);
    if (InputField* focus = Keyboard::Focus(); focus && &focus->Owner() != handler) focus->Deactivate();
    press.IsHeld = true;
    if (!over) return false;
    press.IsDown = true;
    press.Data.Dragged = FindHandler<Draggable>(over);
    // Only buttons ignore such a press: dragged controls such as sticks react at once.
    if (handler != press.Data.Dragged.Get() && IsAccidentalTap(screen)) handler = nullptr;
    press.Data.Pressed = handler;
    Hover(press, over);
    Pointer pointer = PressOf(id).Data;
    Send<Pressable>(handler, [&](Pressable& it) { it.OnPointerDown(pointer); });
    return true;
}

static float Threshold(const Pointer& pointer) {
    constexpr float Roll = 2; // factor for fingers, which roll by about a millimetre during a tap
    float least = 1e9f;
    Send<Draggable>(pointer.Dragged.Get(), [&](Draggable& it) { least = std::min(least, it.DragThreshold()); });
    return least * Screen::Unit() * (pointer.Id == Pointer::Mouse ? 1 : Roll);
}

bool Pointers::Move(int id, vec2 screen) {
    Press& press = PressOf(id);
    MoveTo(press, screen);
    Hover(press, press.Data.Over.Get());
    Press& now = PressOf(id);
    if (!now.IsDown) return false;
    Object* dragged = now.Data.Dragged.Get();
    if (!dragged) return true;
    if (!now.Data.IsDragging) {
        if (glm::distance(screen, now.Data.PressPosition) <= Threshold(now.Data)) return true;
        now.Data.IsDragging = true;
        Pointer pointer = now.Data;
        // The drag cancels the press of another object.
        if (Object* pressed = pointer.Pressed.Get(); pressed && pressed != dragged) {
            now.Data.Pressed = nullptr;
            Send<Pressable>(pressed, [&](Pressable& it) { it.OnPointerCancel(pointer); });
        }
        Send<Draggable>(pointer.Dragged.Get(), [&](Draggable& it) { it.OnBeginDrag(pointer); });
    }
    Pointer pointer = PressOf(id).Data;
    Send<Draggable>(pointer.Dragged.Get(), [&](Draggable& it) { it.OnDrag(pointer); });
    return true;
}

bool Pointers::Up(int id, vec2 screen) {
    Press& press = PressOf(id);
    press.IsHeld = false;
    if (id != Pointer::Mouse) Hover(press, nullptr);
    if (!IsDown(id)) return false;
    MoveTo(PressOf(id), screen);
    Pointer pointer = EndPress(PressOf(id));
    Send<Pressable>(pointer.Pressed.Get(), [&](Pressable& it) { it.OnPointerUp(pointer); });
    if (pointer.Pressed && FindHandler<Pressable>(pointer.Over.Get()) == pointer.Pressed.Get()) {
        RecordClick(screen, pointer.Pressed.Get());
        Send<Pressable>(pointer.Pressed.Get(), [&](Pressable& it) { it.OnPointerClick(pointer); });
    }
    if (!pointer.IsDragging) return true;
    Send<DropTarget>(FindHandler<DropTarget>(pointer.Over.Get()), [&](DropTarget& it) { it.OnDrop(pointer); });
    Send<Draggable>(pointer.Dragged.Get(), [&](Draggable& it) { it.OnEndDrag(pointer); });
    return true;
}

void Pointers::Cancel(int id) {
    PressOf(id).IsHeld = false;
    if (!IsDown(id)) return;
    Pointer pointer = EndPress(PressOf(id));
    Send<Pressable>(pointer.Pressed.Get(), [&](Pressable& it) { it.OnPointerCancel(pointer); });
    if (pointer.IsDragging) Send<Draggable>(pointer.Dragged.Get(), [&](Draggable& it) { it.OnEndDrag(pointer); });
}

bool Pointers::Wheel(vec2 screen, vec2 notches) {
    Object* over = At(screen);
    Pointer pointer = PressOf(Pointer::Mouse).Data;
    pointer.Position = screen;
    pointer.Over = over;
    Send<WheelTarget>(FindHandler<WheelTarget>(over), [&](WheelTarget& it) { it.OnWheel(pointer, notches); });
    return over != nullptr;
}

// Gives a finger that holds no object to one that wants it (Draggable::GoesOn) and has appeared where the finger was
// put down: the object is pressed there, and dragged to where the finger is now. So a stick that is shown late, or
// shown again, moves at once in the direction of the push, and nothing reacts to a finger that has slid onto it.
static void PressAgain(int id) {
    const Pointer finger = PressOf(id).Data;
    bool goesOn = false;
    Send<Draggable>(FindHandler<Draggable>(Pointers::At(finger.PressPosition)),
                    [&](Draggable& it) { goesOn |= it.GoesOn(); });
    if (!goesOn) return;
    Pointers::Down(id, finger.PressPosition, finger.Button);
    Pointers::Move(id, finger.Position);
}

// Ends presses on objects that were destroyed or deactivated. The finger still belongs to the interface until it is
// lifted.
void Pointers::Step() {
    WatchPanel();
    std::vector<int> idle;
    for (Press& press : s_presses) {
        if (!IsActive(press.Data.Pressed)) press.Data.Pressed = nullptr;
        if (!IsActive(press.Data.Dragged)) {
            press.Data.Dragged = nullptr;
            press.Data.IsDragging = false;
        }
        const bool isIdle = press.IsHeld && !press.Data.Pressed && !press.Data.Dragged;
        if (isIdle && press.Data.Id != Pointer::Mouse) idle.push_back(press.Data.Id);
    }
    for (const int id : idle) PressAgain(id);
}

} // namespace engine
