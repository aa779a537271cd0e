#pragma once
#include <cstdint>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/audio/sound_clip.h"
#include "engine/scene/object.h"
#include "engine/ui/pointer.h"

// The standard button: stands beside an engine button and gives it a short animation, a sound, a moment in which it
// takes no second press, and marks for when it is forbidden.
//     "Button": {"onClick": ["#.Open"]}, "DuvButton": {}
namespace engine {
struct Button;
struct Image;
} // namespace engine
namespace client {

class AnimationController;
class AudioSourceInfo;

// A mark below a button that shows while the button is forbidden: a lock, a grey cover.
struct DuvButtonForbidden : engine::Component {
    void UpdateForbidden(bool isForbidden);
};

// A mark below a button that counts down while the button takes no press.
class DuvButtonShield : public engine::Component {
  public:
    engine::Ref<engine::Image> shieldImage;
    int64_t minShieldTime = 400; // ms; shorter ones don't show
    bool isIncrease = false;     // it fills up instead

    void UpdateShieldTime(int64_t targetTime); // as PassedTime
    void OnFrame() override;

  private:
    int64_t m_targetTime = 0, m_totalTime = 0;
};

class DuvButton : public engine::Component, public engine::Pressable {
  public:
    // Stored.
    bool withAn = true; // animated; one that isn't has no sound either
    engine::Asset<engine::AnimationClip> normalClip, pressedClip, releasedClip; // its own set, if the first is set
    bool withAd = true;                                                         // sounds
    engine::Asset<engine::SoundClip> audioClip;
    float m_AudioVolume = 1;
    int32_t shieldMs = 300;    // after a click, in which it takes none
    bool useForbidden = false; // it has marks
    bool onPointerDownTriggerBtn = false;

    engine::Button* Btn() const;
    void SetForbidden(bool isForbidden);
    void SetForbiddenAndSwap(bool isForbidden); // changes only the picture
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
