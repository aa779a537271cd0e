#include "client/widgets/ui_an_node.h"

#include "client/widgets/shared_clips.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace client {

COMPONENT(UIAnNode, engine::Component, state, defaultClip, canGetClip, gotClip, ToDefault, ToCanGet, ToGot, SetState,
          PlayClip)

static constexpr const char *Default = "default", *CanGet = "canGet", *Got = "got";

void UIAnNode::OnAwake() {
    InitAnimation();
    BindAnimationClip(ChooseClip(defaultClip, &ResourceAssetConfig::prizeDefaultClip), Default);
    BindAnimationClip(ChooseClip(canGetClip, &ResourceAssetConfig::prizeCanGetClip), CanGet);
    BindAnimationClip(ChooseClip(gotClip, &ResourceAssetConfig::prizeGotClip), Got);
    if (state.empty()) state = Default;
}
void UIAnNode::OnEnable() { PlayClip(); }

void UIAnNode::InitAnimation() {
    m_animation = Owner().Get<engine::Animation>();
    if (!m_animation) m_animation = &Owner().Add<engine::Animation>();
    m_animation->RemoveAllClips();
}
void UIAnNode::BindAnimationClip(const engine::ClipRef& clip, const char* clipName) {
    m_animation->AddClip(engine::CopyOf(clip), clipName);
}

void UIAnNode::PlayClip() {
    if (state.empty() || !m_animation) return;
    m_animation->Rewind();
    m_animation->Play(state);
}

void UIAnNode::To(const char* look, bool isForce) {
    if (state == look && !isForce) return;
    state = look;
    if (m_animation && m_animation->State(look)) PlayClip();
}
void UIAnNode::ToDefault(bool isForce) { To(Default, isForce); }
void UIAnNode::ToCanGet(bool isForce) { To(CanGet, isForce); }
void UIAnNode::ToGot(bool isForce) { To(Got, isForce); }
void UIAnNode::SetState(bool isGot, bool canGet, bool isForce) { To(isGot ? Got : canGet ? CanGet : Default, isForce); }

} // namespace client
