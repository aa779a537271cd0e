// The lifecycle of components: when they wake, become live, run their steps and are destroyed.
#include <algorithm>

#include "common/log.h"
#include "common/profiler.h"
#include "engine/scene/lists.h"
#include "engine/scene/routines.h"

namespace engine {

void Component::Report(const char* callback, const char* problem) const {
    common::SimLog::Error("{0}.{1} of {2}: {3}", Class().Name, callback, m_owner->Path(), problem);
}

template <class... Args>
bool Component::Call(const char* name, void (Component::*callback)(Args...), Args... args) {
    common::ProfilerScope scope(Class().Name);
    try {
        (this->*callback)(args...);
        return true;
    } catch (const std::exception& error) {
        Report(name, error.what());
    } catch (...) {
        Report(name, "unknown error");
    }
    return false;
}

// --- Objects

bool Object::ShouldBeActive() const {
    return m_active && !m_ended && (m_parent ? m_parent->m_activeInScene : m_inScene);
}

void Object::SetActive(bool active) {
    m_active = active;
    UpdateActive();
}

void Object::UpdateActive() {
    if (ShouldBeActive() == m_activeInScene) return;
    std::vector<Component*> touched;
    SetActiveInScene(touched);
    Component::Reconcile(touched);
}

void Object::SetActiveInScene(std::vector<Component*>& touched) {
    bool active = ShouldBeActive();
    if (active == m_activeInScene) return;
    m_activeInScene = active;
    touched.insert(touched.end(), m_components.begin(), m_components.end());
    for (Object* child : m_children) child->SetActiveInScene(touched);
}

// --- Components

// Callbacks may move, add or destroy anything, so this walks a list made beforehand. Each component compares its
// current state with the required one when its turn comes; memory is freed only at the end of the frame.
void Component::Reconcile(const std::vector<Component*>& touched) {
    for (Component* component : touched) component->Wake();
    for (Component* component : touched) component->Switch();
}

void Component::SetEnabled(bool enabled) {
    m_enabled = enabled;
    Switch();
}

void Component::Wake() {
    if (m_awake || m_destroyed || !m_owner->m_activeInScene) return;
    m_awake = true;
    m_failed = !Call("OnAwake", &Component::OnAwake);
}

bool Component::ShouldLive() const {
    return m_enabled && !m_failed && !m_destroyed && !m_finished && m_owner->m_activeInScene;
}

void Component::Switch() {
    if (ShouldLive()) Wake();
    bool live = ShouldLive(); // waking may have changed it
    if (live == m_live) return;
    m_live = live;
    if (live) Lists.Enlist(*this);
    if ((m_listed & RoutineBit) && !m_owner->m_activeInScene) StopRoutines(*this);
    // OnEnable and OnDisable (and OnLive) alternate strictly, even if a callback switches the component back.
    auto turn = [this](uint8_t bit, bool on) {
        if (bool(m_listed & bit) == on) return false;
        m_listed ^= bit;
        return true;
    };
    if (live) {
        if (turn(LiveBit, true)) Call("OnLive", &Component::OnLive, true);
        if (m_live && turn(EnabledBit, true)) Call("OnEnable", &Component::OnEnable);
    } else {
        if (turn(EnabledBit, false)) Call("OnDisable", &Component::OnDisable);
        if (!m_live && turn(LiveBit, false)) Call("OnLive", &Component::OnLive, false);
    }
}

void Component::Finish() {
    if (!m_awake || m_finished) return;
    m_finished = true;
    if (m_listed & RoutineBit) StopRoutines(*this);
    Call("OnDestroy", &Component::OnDestroy);
}

// --- Destruction

void Object::Destroy() {
    if (!m_destroyed) Lists.Destroyed.push_back(this);
    m_destroyed = true;
}

void Component::Destroy() {
    if (!m_destroyed) Lists.Destroyed.push_back(this);
    m_destroyed = true;
}

void SceneLists::End(Component& component) {
    component.Switch();
    component.Finish();
}

void SceneLists::End(Object& object) {
    object.m_ended = true; // a callback can't activate it again
    object.UpdateActive();
    std::vector<Component*> all;
    object.EachBelow(Which::All, [&](Component& component) { all.push_back(&component); });
    for (Component* component : all) // a callback may rescue a child by moving it to another parent
        if (component->m_owner->IsBelow(object)) component->Finish();
    object.Detach();
}

void SceneLists::FreeDestroyed() {
    ASSERT(!Stepping, "objects are freed in the middle of the frame's callbacks");
    if (Destroyed.empty()) return;
    for (size_t i = 0; i < Destroyed.size(); ++i) { // callbacks may destroy more
        if (&Destroyed[i]->Class() == &ClassOf<Object>)
            End(static_cast<Object&>(*Destroyed[i]));
        else
            End(static_cast<Component&>(*Destroyed[i]));
    }
    for (StepList* list : {&Frame, &Late, &Fixed, &Starting}) list->DropIdle();
    std::vector<AnyRef> gone;
    for (Referable* each : Destroyed) gone.push_back(AnyRef(each));
    Destroyed.clear();
    for (AnyRef ref : gone) { // may have been freed with its object
        Referable* target = ref.Target();
        if (!target) continue;
        if (&target->Class() != &ClassOf<Object>)
            std::erase(static_cast<Component*>(target)->m_owner->m_components, target);
        delete target;
    }
    ForgetRoutines();
}

void SceneLists::DestroyScene(uint16_t scene) {
    for (Object* root : Roots)
        if (root->m_scene == scene) root->Destroy();
    FreeDestroyed();
}

void KeepOverLoads(Object& root) {
    if (root.m_parent) root.SetParent(nullptr, Keep::World);
    root.m_scene = 0;
}

// --- Steps

void StepList::Add(Component& component) {
    if (component.m_listed & Bit) return;
    component.m_listed |= Bit;
    if (Bit == LateStep && !Items.empty() && component.Class().LateOrder < Items.back()->Class().LateOrder)
        IsSorted = false;
    Items.push_back(&component);
}

void StepList::Run(const char* name, void (Component::*step)()) {
    if (!IsSorted)
        std::stable_sort(Items.begin(), Items.end(),
                         [](Component* a, Component* b) { return a->Class().LateOrder < b->Class().LateOrder; });
    IsSorted = true;
    size_t kept = 0, count = Items.size(); // components added by a step first run in the next walk
    for (size_t i = 0; i < count; ++i) {
        Component* component = Items[i];
        if (!component->m_live) {
            component->m_listed &= ~Bit;
            continue;
        }
        Items[kept++] = component;
        if (component->m_started) component->Call(name, step); // not started yet if it was enabled during this walk
    }
    Items.erase(Items.begin() + kept, Items.begin() + count);
}

void StepList::DropIdle() {
    std::erase_if(Items, [this](Component* component) {
        if (component->m_live) return false;
        component->m_listed &= ~Bit;
        return true;
    });
}

void SceneLists::Enlist(Component& component) {
    uint8_t steps = component.Class().Steps;
    if (steps & FrameStep) Frame.Add(component);
    if (steps & LateStep) Late.Add(component);
    if (steps & FixedStep) Fixed.Add(component);
    if (!component.m_started) Starting.Add(component);
}

void SceneLists::Start() {
    for (size_t i = 0; i < Starting.Items.size(); ++i) { // components added by OnStart are started, too
        Component* component = Starting.Items[i];
        component->m_listed &= ~Starting.Bit;
        if (!component->m_live || component->m_started) continue;
        component->m_started = true;
        component->Call("OnStart", &Component::OnStart);
    }
    Starting.Items.clear();
}

// --- Notices

std::vector<Ref<Component>> SceneLists::Listeners(uint8_t notice) const {
    std::vector<Ref<Component>> found;
    for (const Object* root : Roots)
        root->EachBelow(Which::Active, [&](Component& component) {
            if (component.IsLive() && (component.Class().Notices & notice)) found.push_back(&component);
        });
    return found;
}

void SceneLists::NotifyPause(bool isPaused) {
    for (const Ref<Component>& listener : Listeners(PauseNotice))
        if (listener && listener->IsLive()) listener->Call("OnPause", &Component::OnPause, isPaused);
}

void SceneLists::NotifyQuit() {
    for (const Ref<Component>& listener : Listeners(QuitNotice))
        if (listener && listener->IsLive()) listener->Call("OnQuit", &Component::OnQuit);
}

void Object::NotifyChildrenChanged() {
    for (size_t i = 0; i < m_components.size(); ++i) // a callback may add components
        if ((m_components[i]->m_listed & EnabledBit) && (m_components[i]->Class().Notices & ChildrenNotice))
            m_components[i]->Call("OnChildrenChanged", &Component::OnChildrenChanged);
}

} // namespace engine
