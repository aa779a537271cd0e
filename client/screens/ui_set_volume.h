#pragma once
#include <string>

#include "common/enum_names.h"
#include "engine/scene/component.h"

namespace engine {
struct Image;
struct Slider;
struct Text;
} // namespace engine
namespace client {

class OfButton;

enum class VolumeKind { Sound, Music, Mic, Ear };
ENUM_NAMES(VolumeKind, Sound, Music, Mic, Ear)

// One volume in the settings: a slider, and a switch that mutes.
class UISetVolume : public engine::Component {
  public:
    VolumeKind kind = VolumeKind::Sound;
    engine::Ref<engine::Slider> slider;
    engine::Ref<engine::Image> fillImage, handleImage;
    engine::Ref<engine::Text> valText;
    engine::Ref<OfButton> btn;
    std::string sliderSprite1, sliderSprite2, handleSprite1, handleSprite2; // 1: on, 2: off

    void OnChange(); // called when the player moves the slider
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    void Show();
};

} // namespace client
