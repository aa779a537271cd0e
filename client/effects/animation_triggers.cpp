#include "client/effects/animation_triggers.h"

#include <cmath>

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/framework/animation_extend.h"
#include "common/log.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/movable.h"

namespace client {

using namespace engine;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(AnimationTrigger, Component, root, TriggerID, m_showAnimClip, m_AnimationClips, m_AudioSourceInfos,
          m_SuffHarmAnimClip, m_ShStopAtEnd)
COMPONENT(AnimatorTrigger, Component, root, TriggerID, m_RuntimeAcs)
COMPONENT(AnimationEffect, Component, m_StartAnimClip, m_LoopAnimClip)
COMPONENT(AnimatorReset, Component, ResetList, Rebind)
COMPONENT(AnimationTools, Component, an, stopAn, PlayAnimation, StopAnimation, PlayEndTest)

static std::string NameOf(const Asset<AnimationClip>& clip) {
    const ClipRef found = FindClip(clip.Path);
    return found && !found->name.empty() ? found->name : clip.Path;
}

// --- Single clips

void AnimationTrigger::InitView() {
    if (root && root->Parent()) m_View = Owner().GetAbove<EntityViewBase>();
}
bool AnimationTrigger::IsOwn(lockstep::EntityHandle entity) const { return m_View && m_View->EntityHandle == entity; }

void AnimationTrigger::BindAnimationClip(const ClipRef& clip, const std::string& name) {
    if (!clip) return;
    m_Animation->RemoveClip(name);
    m_Animation->AddClip(clip, name);
    m_ClipNames.push_back(name);
}
void AnimationTrigger::BindAnimation() {
    if (m_AnimationClips.empty() && !m_showAnimClip.IsSet() && !m_SuffHarmAnimClip.IsSet()) return;
    m_ClipNames.clear();
    for (const auto& each : m_AnimationClips) BindAnimationClip(CopyOf(FindClip(each.Path)), NameOf(each));
    if (m_showAnimClip.IsSet()) BindAnimationClip(CopyOf(FindClip(m_showAnimClip.Path)), NameOf(m_showAnimClip));
    if (m_SuffHarmAnimClip.IsSet())
        BindAnimationClip(CopyOf(FindClip(m_SuffHarmAnimClip.Path)), NameOf(m_SuffHarmAnimClip));
    m_StopAtEnd = false;
    m_Init = true;
}

void AnimationTrigger::OnEnable() {
    InitView();
    m_Animation = &Owner().GetOrAdd<Animation>();
    if (!m_Init) BindAnimation();
    if (m_showAnimClip.IsSet())
        AnimationExtend::GotoAndPlay(*m_Animation, NameOf(m_showAnimClip), 0, [this] { PlayIdle(); });
    Subscribe<sim::EventTriggerAnimation>(this, [this](sim::EventTriggerAnimation& event) {
        if (!IsOwn(event.Entity) || event.AnimId != TriggerID) return;
        m_ClipIndex = event.AnimIndex;
        m_StopAtEnd = event.StopAtEnd;
        PlayWithIndex(m_ClipIndex, m_StopAtEnd, false, 0);
    });
    if (m_SuffHarmAnimClip.IsSet())
        Subscribe<sim::EventCauseHarm>(this, [this](sim::EventCauseHarm& event) {
            if (!IsOwn(event.Entity)) return;
            m_StopAtEnd = m_ShStopAtEnd;
            AnimationExtend::Callback end;
            if (!m_ShStopAtEnd) end = [this] { PlayIdle(); };
            AnimationExtend::GotoAndPlay(*m_Animation, NameOf(m_SuffHarmAnimClip), 0, std::move(end));
            m_Time = Time::Now();
        });
    m_ClipIndex = 0;
    m_Time = Time::Now();
}
void AnimationTrigger::OnDisable() {
    m_StopAtEnd = false;
    PlayIdle();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_Time = Time::Now();
}
void AnimationTrigger::OnFrame() {
    if (!m_View) InitView();
    if (m_Visible && !m_Animation->IsPlaying()) PlayIdle();
}

void AnimationTrigger::PlayWithIndex(int animIndex, bool stopAtEnd, bool switchIdle, float time) {
    const int clipCount = int(m_Visible ? m_ClipNames.size() : m_AnimationClips.size());
    if (!m_Animation || animIndex < 0 || animIndex >= std::min(clipCount, int(m_ClipNames.size()))) return;
    const std::string name = m_ClipNames[size_t(animIndex)];
    AnimationExtend::Callback end = [] {}; // replaces an earlier callback
    if (!stopAtEnd && switchIdle) end = [this] { PlayIdle(); };
    if (!stopAtEnd && !switchIdle) end = [this, animIndex] { PlayWithIndex(animIndex, false, false, 0); };
    AnimationExtend::GotoAndPlay(*m_Animation, name, time, std::move(end));
    m_Time = Time::Now();
    if (size_t(animIndex) < m_AudioSourceInfos.size() && m_AudioSourceInfos[size_t(animIndex)])
        AudioManager::Instance().PlaySound(*m_AudioSourceInfos[size_t(animIndex)]);
}
void AnimationTrigger::PlayIdle() {
    if (!m_AnimationClips.empty() && !m_StopAtEnd) PlayWithIndex(0, false, false, 0);
}

void AnimationTrigger::UpdateVisibility(bool visible, bool force) {
    if (force || visible == m_Visible) return;
    m_Visible = visible;
    if (!m_Animation || m_ClipIndex < 0 || size_t(m_ClipIndex) >= m_ClipNames.size()) return;
    m_Animation->SetEnabled(visible);
    if (!visible) return m_Animation->Stop();
    const ClipState* clip = m_Animation->State(m_ClipNames[size_t(m_ClipIndex)]);
    const float length = clip ? clip->Length() : 0;
    PlayWithIndex(m_ClipIndex, m_StopAtEnd, false, length > 0 ? float(std::fmod(Time::Now() - m_Time, length)) : 0);
}

// --- Animators

void AnimatorTrigger::OnEnable() {
    if (root && root->Parent()) m_View = Owner().GetAbove<EntityViewBase>();
    m_Animator = Owner().GetBelow<Animator>();
    if (!m_Animator) return;
    Subscribe<sim::EventTriggerAnimator>(this, [this](sim::EventTriggerAnimator& event) {
        if (!m_View || event.Entity != m_View->EntityHandle || event.AnimId != TriggerID || !m_Animator) return;
        if (event.ParamIndex < 64)
            TriggerAnimator(event);
        else
            TriggerPresetAnimator(VorlanTools::GetFrameVerified(), event);
    });
}
void AnimatorTrigger::OnDisable() {
    if (m_Animator) m_Animator->Rebind();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}

void AnimatorTrigger::TriggerAnimator(const sim::EventTriggerAnimator& event) {
    const AnimatorParameter& parameter = m_Animator->Parameter(event.ParamIndex);
    const ParameterId id = IdOfParameter(parameter.name);
    const bool isOn = event.ParamValue > 0;
    switch (parameter.type) {
    case ParameterType::Float:
        return m_Animator->Set(id, ToFloat(event.ParamValue));
    case ParameterType::Int:
        return m_Animator->Set(id, int(event.ParamValue.Raw >> 16));
    case ParameterType::Bool:
        return m_Animator->Set(id, isOn);
    case ParameterType::Trigger:
        return isOn ? m_Animator->Trigger(id) : m_Animator->ResetTrigger(id);
    }
    throw common::ArgumentOutOfRangeError("type");
}

void AnimatorTrigger::TriggerPresetAnimator(sim::Frame* frame, const sim::EventTriggerAnimator& event) {
    const auto* moves = frame ? frame->TryGet<sim::Movable>(event.Entity) : nullptr;
    for (int bit = 0; bit <= 25; ++bit) {
        if (!(event.ParamIndex >> 6 >> bit & 1)) continue;
        const auto preset = AcPreset(bit);
        const std::string* other = nullptr;
        for (const RuntimeAc& each : m_RuntimeAcs)
            if (each.Type == preset) other = &each.Ac;
        if (other && !other->empty()) m_Animator->SetController(*other);
        Play(preset, moves && moves->MoveSpeed > 0, event.ParamValue > 0);
    }
}

void AnimatorTrigger::Play(AcPreset preset, bool isMoving, bool isOn) {
    static constexpr ParameterId Move = IdOfParameter("Move"), Run = IdOfParameter("Run"),
                                 Attack = IdOfParameter("Attack"), Death = IdOfParameter("Death"),
                                 Dead = IdOfParameter("Dead"), Alarm = IdOfParameter("Alarm"),
                                 Spell = IdOfParameter("Spell"), Win = IdOfParameter("Win"),
                                 JumpStart = IdOfParameter("JumpStart"), JumpEnd = IdOfParameter("JumpEnd"),
                                 GraGun = IdOfParameter("GraGun");
    switch (preset) {
    case AcPreset::Move:
        m_Animator->Set(Run, false);
        return m_Animator->Set(Move, isMoving);
    case AcPreset::Run:
        m_Animator->Set(Run, isMoving);
        return m_Animator->Set(Move, false);
    case AcPreset::Attack:
        return m_Animator->Trigger(Attack);
    case AcPreset::Death:
        m_Animator->Trigger(Death);
        return m_Animator->Set(Dead, true);
    case AcPreset::Alarm:
        return m_Animator->Trigger(Alarm);
    case AcPreset::Spell:
        return m_Animator->Trigger(Spell);
    case AcPreset::Win:
        return m_Animator->Trigger(Win);
    case AcPreset::Jump:
        return m_Animator->Trigger(isOn ? JumpStart : JumpEnd);
    case AcPreset::GraGun:
        return m_Animator->Trigger(GraGun);
    default: // the others only replace the controller
        return;
    }
}

// --- Other components

void AnimationEffect::Bind(const Asset<AnimationClip>& clip, WrapMode wrap) {
    const ClipRef copy = clip.IsSet() ? CopyOf(FindClip(clip.Path)) : nullptr;
    if (!copy) return;
    copy->wrap = wrap;
    m_Animation->RemoveClip(NameOf(clip));
    m_Animation->AddClip(copy, NameOf(clip));
}
void AnimationEffect::OnAwake() {
    m_Animation = &Owner().GetOrAdd<Animation>();
    Bind(m_StartAnimClip, WrapMode::Once);
    Bind(m_LoopAnimClip, WrapMode::Loop);
}
void AnimationEffect::OnEnable() {
    if (!m_StartAnimClip.IsSet()) {
        if (m_LoopAnimClip.IsSet()) m_Animation->Play(NameOf(m_LoopAnimClip));
        return;
    }
    m_Animation->Play(NameOf(m_StartAnimClip));
    if (m_LoopAnimClip.IsSet()) m_Animation->PlayQueued(NameOf(m_LoopAnimClip));
}

void AnimatorReset::OnEnable() {
    for (AnimatorResetParam& part : ResetList)
        if (const Object* place = part.Transform.Get()) {
            part.Position = place->Position;
            part.Rotation = place->Rotation;
            part.Scale = place->Scale;
        }
}
void AnimatorReset::Rebind() {
    common::SimLog::Info("AnimatorReset.Rebind");
    for (AnimatorResetParam& part : ResetList) {
        Object* place = part.Transform.Get();
        if (!place) continue;
        place->Position = part.Position;
        place->Rotation = part.Rotation;
        place->Scale = part.Scale;
        if (!part.Animator) continue;
        common::SimLog::Info("AnimatorReset.Rebind: Rebind");
        part.Animator->Rebind();
    }
}

void AnimationTools::PlayAnimation(std::string anClipName) {
    if (!an) return;
    an->Stop();
    anClipName.empty() ? an->Play() : an->Play(anClipName);
}
void AnimationTools::StopAnimation(std::string anClipName) {
    if (!stopAn) return;
    anClipName.empty() ? stopAn->Stop() : stopAn->Stop(anClipName);
}
void AnimationTools::PlayEndTest(std::string text) { common::SimLog::Error("___________{0}", text); }

} // namespace client
