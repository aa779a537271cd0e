#include "client/screens/ui_set_volume.h"

#include "client/framework/game_event.h"
#include "client/screens/player_settings.h"
#include "client/widgets/of_button.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(UISetVolume, engine::Component, kind, slider, fillImage, handleImage, valText, btn, sliderSprite1,
          sliderSprite2, handleSprite1, handleSprite2, OnChange)

// The settings for each VolumeKind, in its order.
static const struct {
    float (*Volume)();
    void (*SetVolume)(float);
    bool (*IsOpen)();
    void (*SetOpen)(bool);
} Kinds[] = {
    {&PlayerSettings::SoundVolume, &PlayerSettings::SetSoundVolume, &PlayerSettings::OpenSound,
     &PlayerSettings::SetOpenSound},
    {&PlayerSettings::MusicVolume, &PlayerSettings::SetMusicVolume, &PlayerSettings::OpenMusic,
     &PlayerSettings::SetOpenMusic},
    {&PlayerSettings::MicVolume, &PlayerSettings::SetMicVolume, &PlayerSettings::OpenMic, &PlayerSettings::SetOpenMic},
    {&PlayerSettings::EarVolume, &PlayerSettings::SetEarVolume, &PlayerSettings::OpenEar, &PlayerSettings::SetOpenEar},
};

void UISetVolume::OnAwake() {
    btn->AddListener([this](bool isOn) {
        Kinds[int(kind)].SetOpen(isOn);
        Show();
    });
    GameEvent::RegEvent("Parlan_Btn_Change", this, [this](const GameEvent::Args&) { OnEnable(); });
}
void UISetVolume::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void UISetVolume::OnEnable() {
    slider->Set(Kinds[int(kind)].Volume(), false);
    btn->SetValue(Kinds[int(kind)].IsOpen());
    Show();
}

void UISetVolume::OnChange() {
    Kinds[int(kind)].SetVolume(slider->value);
    // Raising the volume also unmutes, except the player's own voice: a closed microphone stays closed.
    if (slider->value > 0 && kind != VolumeKind::Mic) btn->SetValue(true);
    Show();
}

void UISetVolume::Show() {
    const bool isOn = Kinds[int(kind)].IsOpen();
    fillImage->sprite = isOn ? sliderSprite1 : sliderSprite2;
    handleImage->sprite = isOn ? handleSprite1 : handleSprite2;
    valText->text = common::Format("{0}%", int(slider->value * 100));
}

} // namespace client
