#include "client/widgets/animated_node.h"

#include "client/framework/engine_object_extend.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/shared_clips.h"
#include "engine/reflect/register.h"
#include "engine/script/bind.h"
#include "engine/ui/group.h"

namespace client {

using engine::Object;

COMPONENT(AnimatedNode, engine::Component, openEnable, enableClip, openDisable, disableClip)
COMPONENT(DuvNode, AnimatedNode, IsDisabling)
COMPONENT(DuvPanel, AnimatedNode)

void AnimatedNode::OnAwake() {
    const Clips shared = SharedClips();
    auto choose = [](bool isOpen, const ClipAsset& own, const engine::ClipRef& usual) {
        return !isOpen ? nullptr : own.IsSet() ? engine::FindClip(own.Path) : usual;
    };
    engine::ClipRef enable = choose(openEnable, enableClip, shared.Enable);
    engine::ClipRef disable = choose(openDisable, disableClip, shared.Disable);

    if (auto* before = Owner().Get<AnimationController>()) before->Destroy();
    auto* an = Owner().Get<engine::Animation>();
    if (!an) an = &Owner().Add<engine::Animation>();
    an->RemoveAllClips();
    if (!enable && !disable) return;
    if (Owner().Rect && !Owner().Get<engine::Group>()) Owner().Add<engine::Group>(); // faded by the clips
    m_ac = &Owner().Add<AnimationController>();
    m_ac->SetEnableClip(std::move(enable), std::move(disable));
}

template <class T>
static T* Find(Object* go) {
    if (!go) return nullptr;
    T* own = go->Get<T>();
    return own ? own : go->GetBelow<T>();
}
template <class T>
static void Close(T* node, AnimatedNode::Call call) {
    if (node)
        node->Disable(std::move(call));
    else if (call)
        call();
}

// --- Nodes

AnimatedNode::Clips DuvNode::SharedClips() const {
    return {SharedClip(&ResourceAssetConfig::nodeEnableClip), SharedClip(&ResourceAssetConfig::nodeDisableClip)};
}
void DuvNode::Disable(Call call) {
    m_isDisabling = true;
    Call done = [self = engine::Ref<DuvNode>(this), call = std::move(call)] {
        if (self) self->m_isDisabling = false;
        if (call) call();
    };
    if (m_ac)
        m_ac->Disable(std::move(done));
    else
        done();
}
void DuvNode::Disable(DuvNode* panelAn, Call dc) { Close(panelAn, std::move(dc)); }
void DuvNode::Disable(Object* go, Call dc) { Close(Get(go), std::move(dc)); }
DuvNode* DuvNode::Get(Object* go) { return Find<DuvNode>(go); }
bool DuvNode::InDisabling(Object* go) {
    const DuvNode* node = Get(go);
    return node && node->IsDisabling();
}

// --- Panels

AnimatedNode::Clips DuvPanel::SharedClips() const {
    return {SharedClip(&ResourceAssetConfig::panelEnableClip), SharedClip(&ResourceAssetConfig::panelDisableClip)};
}
void DuvPanel::Disable(Call call) {
    if (m_ac)
        m_ac->Disable(std::move(call));
    else if (call)
        call();
}
void DuvPanel::Disable(DuvPanel* panelAn, Call dc) { Close(panelAn, std::move(dc)); }
void DuvPanel::Disable(Object* go, Call dc) { Close(Get(go), std::move(dc)); }
DuvPanel* DuvPanel::Get(Object* go) { return Find<DuvPanel>(go); }

// --- Showing and hiding any object

void SetActiveAnim(Object& object, bool value, std::function<void()> action) {
    auto* controller = object.Get<AnimationController>();
    if (!controller) controller = object.GetBelow<AnimationController>(engine::Which::All);
    if (!value && controller) { // stays active until its closing animation has ended
        controller->Disable([object = engine::Ref(object), action = std::move(action)] {
            if (object) object->SetActive(false);
            if (action) action();
        });
        return;
    }
    object.SetActive(value);
    if (action) action();
}

void Hide(Object& object, std::function<void()> call) { DuvPanel::Disable(&object, std::move(call)); }

static bool IsNull(lua_State* lua, int index) {
    const engine::AnyRef* ref = engine::FindRef(lua, index);
    return ref ? !*ref : lua_isnoneornil(lua, index);
}
static int PushIsNull(lua_State* lua) {
    lua_pushboolean(lua, IsNull(lua, 1));
    return 1;
}
// An empty name returns the object itself.
static engine::Object* FindNamed(engine::Object* object, const std::string& name, bool recursively) {
    return name.empty() ? object : FindChild(object, name, recursively);
}
SCRIPT_NAMESPACE(EngineObjectExtend)
    .Raw("IsNull", &PushIsNull)
    .Function("FindChild", &FindNamed)
    .Function("FindGameObject", &FindNamed)
    .Function("SetActiveAnim", &SetActiveAnim)
    .Function("Hide", &Hide);

} // namespace client
