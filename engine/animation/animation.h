#pragma once
#include "engine/animation/clip.h"
#include "engine/animation/step.h"
#include "engine/scene/component.h"

// Plays clips by name on its object, for panels, buttons and simple moving objects. Characters use an Animator instead.
//     "Animation": {"clip": "UI/Clips|Pop", "clips": ["UI/Clips|Hide"]}
//     Owner().Get<Animation>()->Play("Hide");
namespace engine {

// A clip of the component and its playback state.
struct ClipState {
    std::string Name;
    ClipRef Clip;
    WrapMode Wrap = WrapMode::Once; // initially the clip's own mode
    float Time = 0;                 // seconds since the start, counting on over all loops
    float Speed = 1;                // negative: plays backwards
    bool IsPlaying = false;
    float Length() const { return Clip->length; }

  private:
    friend class Animation;
    ClipBinding m_binding;
    bool m_isNew = true; // events at time 0 are still to be called
};

class Animation : public Component, public Animated {
  public:
    // Stored fields.
    // The default clip. Played by Play(), and if playAutomatically, each time the object is enabled.
    Asset<AnimationClip> clip;
    std::vector<Asset<AnimationClip>> clips;
    bool playAutomatically = true;

    void AddClip(ClipRef clip, std::string_view name); // replaces a clip of the same name
    void RemoveClip(std::string_view name);
    void RemoveAllClips(); // including the default clip
    ClipRef GetClip(std::string_view name);
    ClipState* State(std::string_view name); // null: no such clip. Valid until clips are added or removed.

    bool Play(); // plays the default clip
    // Continues from the state's time and stops the other clips. False: no such clip.
    bool Play(std::string_view name);
    void PlayQueued(std::string_view name); // starts when the current clip has ended
    void Stop();                            // stops all clips and resets their times
    void Stop(std::string_view name);
    void Rewind(); // resets the times of all clips, whether playing or not
    bool IsPlaying() const;
    bool IsPlaying(std::string_view name) const;
    void Sample(); // applies the current clip's pose at once

    void OnEnable() override;
    void OnDisable() override;
    void Advance(float seconds, float unscaledSeconds) override;

  private:
    void Setup(); // adds the clips named in the template, once
    void Play(size_t index, float seconds);
    const ClipState* Find(std::string_view name) const;

    std::vector<std::unique_ptr<ClipState>> m_states;
    std::vector<std::string> m_queue;
    std::string m_default;
    bool m_isSetUp = false;
};

} // namespace engine
