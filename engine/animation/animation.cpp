#include "engine/animation/animation.h"

#include <algorithm>

#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace engine {

COMPONENT(Animation, Component, clip, clips, playAutomatically)

static std::string NameOf(const AssetPath& asset) { return asset.Path.substr(asset.Path.find_last_of("/|") + 1); }

void Animation::Setup() {
    if (m_isSetUp) return;
    m_isSetUp = true;
    for (const auto& each : clips) AddClip(FindClip(each.Path), NameOf(each));
    if (clip.Path.empty()) return;
    m_default = NameOf(clip);
    AddClip(FindClip(clip.Path), m_default);
}

const ClipState* Animation::Find(std::string_view name) const {
    auto it = std::ranges::find_if(m_states, [&](const auto& state) { return state->Name == name; });
    return it == m_states.end() ? nullptr : it->get();
}

ClipState* Animation::State(std::string_view name) {
    Setup();
    return const_cast<ClipState*>(Find(name));
}

ClipRef Animation::GetClip(std::string_view name) {
    ClipState* state = State(name);
    return state ? state->Clip : nullptr;
}

void Animation::AddClip(ClipRef added, std::string_view name) {
    Setup();
    if (!added) return;
    RemoveClip(name);
    auto state = std::make_unique<ClipState>();
    state->Name = name;
    state->Wrap = added->wrap;
    state->Clip = std::move(added);
    m_states.push_back(std::move(state));
}

void Animation::RemoveClip(std::string_view name) {
    Setup();
    std::erase_if(m_states, [&](const auto& state) { return state->Name == name; });
}

void Animation::RemoveAllClips() {
    Setup();
    m_states.clear();
    m_queue.clear();
    m_default.clear();
}

bool Animation::Play() {
    Setup();
    return Play(m_default);
}

bool Animation::Play(std::string_view name) {
    ClipState* played = State(name);
    if (!played) return false;
    for (auto& state : m_states)
        if (state.get() != played) state->IsPlaying = false;
    m_queue.clear();
    if (!played->IsPlaying) played->m_isNew = true;
    played->IsPlaying = true;
    return true;
}

void Animation::PlayQueued(std::string_view name) {
    if (!State(name)) return;
    if (!IsPlaying())
        Play(name);
    else
        m_queue.emplace_back(name);
}

void Animation::Stop() {
    m_queue.clear();
    for (auto& state : m_states) {
        state->IsPlaying = false;
        state->Time = 0;
    }
}

void Animation::Stop(std::string_view name) {
    ClipState* state = State(name);
    if (!state) return;
    state->IsPlaying = false;
    state->Time = 0;
}

void Animation::Rewind() {
    Setup();
    for (auto& state : m_states) {
        state->Time = 0;
        state->m_isNew = true;
    }
}

bool Animation::IsPlaying() const {
    return std::ranges::any_of(m_states, [](const auto& state) { return state->IsPlaying; });
}
bool Animation::IsPlaying(std::string_view name) const {
    const ClipState* state = Find(name);
    return state && state->IsPlaying;
}

void Animation::Sample() {
    for (auto& state : m_states)
        if (state->IsPlaying) state->Clip->Sample(Owner(), WrappedTime(*state->Clip, state->Wrap, state->Time));
}

void Animation::OnEnable() {
    AnimationSteps::Add(*this);
    Setup();
    if (playAutomatically && !IsPlaying()) Play();
}
void Animation::OnDisable() {
    AnimationSteps::Remove(*this);
    Stop();
}

void Animation::Advance(float seconds, float) {
    // Returns after the first one: only one state plays at a time, and event handlers may change the list.
    for (size_t i = 0; i < m_states.size(); ++i)
        if (m_states[i]->IsPlaying) return Play(i, seconds);
}

void Animation::Play(size_t index, float seconds) {
    ClipState& state = *m_states[index];
    if (!state.m_binding.Clip()) state.m_binding = ClipBinding(state.Clip, Owner());
    ClipRef played = state.Clip;
    bool isStart = state.m_isNew;
    float before = state.Time, length = played->length;
    state.m_isNew = false;
    state.Time += seconds * state.Speed;
    bool isRound = state.Wrap == WrapMode::Loop || state.Wrap == WrapMode::PingPong;
    bool hasEnded = !isRound && state.Speed != 0 && (state.Speed > 0 ? state.Time >= length : state.Time <= 0);
    if (hasEnded) state.Time = state.Speed > 0 ? length : 0;
    float now = state.Time;
    state.m_binding.Pose(WrappedTime(*played, state.Wrap, now));
    if (hasEnded && state.Wrap == WrapMode::Once) {
        state.IsPlaying = false;
        state.Time = 0;
        if (!m_queue.empty()) {
            std::string next = m_queue.front();
            std::vector<std::string> rest(m_queue.begin() + 1, m_queue.end());
            Play(next);
            m_queue = std::move(rest);
        }
    }
    if (state.Speed <= 0) return;
    CallEvents(Owner(), played, isRound, before, now, isStart); // last, since a handler may change anything here
}

} // namespace engine
