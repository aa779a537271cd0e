#pragma once
#include "engine/animation/clip.h"
#include "engine/animation/step.h"
#include "engine/scene/component.h"

// Plays clips by name on its object: for panels, buttons and small moving things. Characters have an Animator.
//     "Animation": {"clip": "UI/Clips|Pop", "clips": ["UI/Clips|Hide"]}
//     Owner().Get<Animation>()->Play("Hide");
namespace engine {

// One of its clips, under the name that it was added with.
struct ClipState {
    std::string Name;
    ClipRef Clip;
    WrapMode Wrap = WrapMode::Once; // the clip's own at first
    float Time = 0;                 // seconds; grows on over the rounds
    float Speed = 1;                // below 0: backwards
    bool IsPlaying = false;
    float Length() const { return Clip->length; }

  private:
    friend class Animation;
    ClipBinding m_binding;
    bool m_isNew = true; // the events at its very start are still to come
};

class Animation : public Component, public Animated {
  public:
    // Stored.
    Asset<AnimationClip> clip; // played by Play() and, when wanted, whenever the object is shown
    std::vector<Asset<AnimationClip>> clips;
    bool playAutomatically = true;

    void AddClip(ClipRef clip, std::string_view name); // in place of another of that name
    void RemoveClip(std::string_view name);
    void RemoveAllClips(); // and the default one
    ClipRef GetClip(std::string_view name);
    ClipState* State(std::string_view name); // null: no such clip; valid until clips are added or removed

    bool Play(); // the default clip
    // Goes on from the state's time; the other clips stop. False: no such clip.
    bool Play(std::string_view name);
    void PlayQueued(std::string_view name); // after what is playing now
    void Stop();                            // all, and back to their starts
    void Stop(std::string_view name);
    void Rewind(); // all back to their starts, playing or not
    bool IsPlaying() const;
    bool IsPlaying(std::string_view name) const;
    void Sample(); // poses the object by what plays, at once

    void OnEnable() override;
    void OnDisable() override;
    void Advance(float seconds, float unscaledSeconds) override;

  private:
    void Setup(); // once: the clips named in the template
    void Play(size_t index, float seconds);
    const ClipState* Find(std::string_view name) const;

    std::vector<std::unique_ptr<ClipState>> m_states;
    std::vector<std::string> m_queue;
    std::string m_default;
    bool m_isSetUp = false;
};

} // namespace engine
