#include <algorithm>
#include <string>

#include "client/framework/engine_object_extend.h"
#include "client/framework/screen_host.h"
#include "client/net/battle_match_data.h"
#include "client/net/voice_chat.h"
#include "client/widgets/duv_button.h"
#include "client/widgets/press_by_key.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/ui/text.h"

namespace client {

using namespace engine;

// The buttons that switch the player's microphone and speaker for the voice chat. Battles without one don't have them.
class VoiceButtons : public Component {
  public:
    Ref<DuvButton> voice1Btn, chat1Btn;
    // OnNode: switched on, LimitNode: switched off, BlackNode: no voice chat, OpenNode: others can hear the player.
    Ref<Object> voice1OnNode, voice1OpenNode, voice1LimitNode, voice1BlackNode, chat1OnNode, chat1LimitNode,
        chat1BlackNode;

    void OnClickVoice();
    void OnClickMessage();
    void OnAwake() override { Instance = this; }
    void OnEnable() override { OnFrame(); }
    void OnFrame() override;
    inline static Ref<VoiceButtons> Instance; // null: not in a battle
};
COMPONENT(VoiceButtons, Component, voice1Btn, chat1Btn, voice1OnNode, voice1OpenNode, voice1LimitNode, voice1BlackNode,
          chat1OnNode, chat1LimitNode, chat1BlackNode, OnClickVoice, OnClickMessage)

void VoiceButtons::OnFrame() {
    const bool isOn = VoiceChatUtil::OpenGameVoice(), isThere = isOn && VoiceChatUtil::InRoom();
    SetShown(voice1Btn, isOn);
    SetShown(chat1Btn, isOn);
    voice1Btn->SetForbidden(!isThere);
    chat1Btn->SetForbidden(!isThere);
    SetShown(voice1BlackNode, !isThere);
    SetShown(chat1BlackNode, !isThere);
    SetShown(voice1LimitNode, isOn && !Screens().OpensMic());
    SetShown(voice1OnNode, !voice1LimitNode->IsActive());
    SetShown(voice1OpenNode, VoiceChatUtil::IsMicOpen());
    SetShown(chat1LimitNode, isOn && !Screens().OpensEar());
    SetShown(chat1OnNode, !chat1LimitNode->IsActive());
}
void VoiceButtons::OnClickVoice() {
    if (VoiceChatUtil::OpenGameVoice() && VoiceChatUtil::InRoom()) Screens().SwitchMic();
}
void VoiceButtons::OnClickMessage() {
    if (VoiceChatUtil::OpenGameVoice() && VoiceChatUtil::InRoom()) Screens().SwitchEar();
}

// The names of the teammates who speak.
class SpeakerNames : public Component {
  public:
    std::vector<Ref<engine::Text>> names; // each in a line of its own

    void OnFrame() override {
        std::vector<int32_t> speakers = VoiceChatUtil::Others();
        std::erase_if(speakers, [](int32_t userId) { return !VoiceChatUtil::IsSpeaking(userId); });
        for (size_t i = 0; i < names.size(); ++i) {
            SetShown(names[i]->Owner().Parent(), i < speakers.size());
            if (i < speakers.size()) names[i]->text = BattleMatchData::GetName(speakers[i]);
        }
    }
};
COMPONENT(SpeakerNames, Component, names)

// Shows how many others can hear the player, and closes the microphone. On all pages; where the battle's button for it
// is in sight, that one turns red instead.
class MicSign : public Component {
  public:
    Ref<Object> node;
    Ref<engine::Text> countText;
    Ref<Animation> swelling; // when the number rises

    void OnFrame() override {
        const VoiceButtons* battle = VoiceButtons::Instance.Get();
        SetShown(node, VoiceChatUtil::IsMicOpen() && !(battle && IsReached(battle->voice1Btn->Owner())));
        const size_t others = VoiceChatUtil::Others().size();
        if (others == 0 || others == m_others) return; // none while the channel changes
        countText->text = std::to_string(others);
        if (others > m_others) { // such as a stranger who has joined an open team
            swelling->Stop();
            swelling->Play();
        }
        m_others = others;
    }
    void OnClick() { // a second tap, before the sign is gone, mustn't open the microphone again
        if (Screens().OpensMic()) Screens().SwitchMic();
    }

  private:
    size_t m_others = 0; // number shown
};
COMPONENT(MicSign, Component, node, countText, swelling, OnClick)

} // namespace client
