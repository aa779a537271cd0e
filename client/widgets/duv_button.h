#pragma once
#include <cstdint>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/audio/sound_clip.h"
#include "engine/scene/object.h"
#include "engine/ui/pointer.h"

// The standard button. On the same object as an engine::Button, it adds an animation, a sound, a delay between clicks,
// and indicators for the disabled state.
//     "Button": {"onClick": ["#.Open"]}, "DuvButton": {}
namespace engine {
struct Button;
struct Image;
} // namespace engine
namespace client {

class AnimationController;
class AudioSourceInfo;

// An indicator below a button that is visible while the button is disabled, such as a lock.
struct DuvButtonForbidden : engine::Component {
    void UpdateForbidden(bool isForbidden);
};

// An indicator below a button that shows the time until the next click is possible.
class DuvButtonShield : public engine::Component {
  public:
    engine::Ref<engine::Image> shieldImage;
    int64_t minShieldTime = 400; // in ms; shorter delays aren't shown
    bool isIncrease = false;     // fills up instead of emptying

    void UpdateShieldTime(int64_t targetTime); // as TimeUtils::PassedTime()
    void OnFrame() override;

  private:
    int64_t m_targetTime = 0, m_totalTime = 0;
};

class DuvButton : public engine::Component, public engine::Pressable {
  public:
    // Stored fields.
    bool withAn = true; // with animation; without it, there is no sound either
    // Its own clips, used only if normalClip is set.
    engine::Asset<engine::AnimationClip> normalClip, pressedClip, releasedClip;
    bool withAd = true; // with sound
    engine::Asset<engine::SoundClip> audioClip;
    float m_AudioVolume = 1;
    int32_t shieldMs = 300;    // ms after a click during which further clicks are ignored
    bool useForbidden = false; // it has indicators for the disabled state
    bool onPointerDownTriggerBtn = false;

    engine::Button* Btn() const;
    void SetForbidden(bool isForbidden);
    void SetForbiddenAndSwap(bool isForbidden); // changes only the sprite
    bool IsForbidden() const { return m_isForbidden; }
    void UpdateForbiddenState();
    void UpdateShield(int64_t t);
    void ClickBack();

    void OnAwake() override;
    void OnFrame() override;
    void OnPointerUp(engine::Pointer& pointer) override;
    void OnPointerCancel(engine::Pointer&) override {}

  private:
    void SetUpAnimation();
    engine::Ref<AnimationController> m_ac;
    engine::Ref<AudioSourceInfo> m_ad;
    std::vector<engine::Ref<DuvButtonForbidden>> m_forbiddenNodes;
    std::vector<engine::Ref<DuvButtonShield>> m_shieldNodes;
    int64_t m_lastUpTime = 0;
    bool m_isShield = false, m_isForbidden = false, m_hasShieldNodes = false;
};

} // namespace client
