#pragma once
#include <functional>
#include <string>
#include <vector>

#include "client/tables/base_config.h"
#include "common/lasting.h"
#include "engine/scene/object.h"

namespace engine {
struct Button;
struct Image;
struct Slider;
struct Sprite;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class OfButton;
class UINodeItem;

// One language of the chooser.
class UISetLanguageItem : public engine::Component {
  public:
    engine::Ref<engine::Button> btn;
    engine::Ref<engine::Object> selectNode;
    engine::Ref<DuvText> text, text2;

    void Init(const AssetOpenLanguageData& data, std::function<void(const std::string&)> action); // none: hidden
    void Mark(const std::string& key);
    void OnClick();

  private:
    AssetOpenLanguageData m_data;
    std::function<void(const std::string&)> m_action;
};

// The controls of one volume: a slider, and a switch that mutes.
struct VolumeControls {
    engine::Ref<engine::Slider> slider;
    engine::Ref<engine::Image> fillImage, handleImage;
    engine::Ref<engine::Text> valText;
    engine::Ref<OfButton> btn, joinOpenBtn;
    RECORD(VolumeControls, 0, slider, fillImage, handleImage, valText, btn, joinOpenBtn)
};

// The player's settings, kept on the device, and their screen. Everybody else reads and changes them here.
//     if (UISet::OpenHandled()) ...        UISet::Show();
class UISet : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/SetNode.prefab";
    static void Show();
    static void Hide();
    static void ForgetLeaving(); // takes back what was asked of who wanted to leave the battle
    static void InitData();      // applies what is stored
    static void SetGraphic();    // applies VisualsType

    static float MicVolume(), EarVolume(), SoundVolume(), MusicVolume();
    static void SetMicVolume(float volume);
    static void SetEarVolume(float volume);
    static void SetSoundVolume(float volume);
    static void SetMusicVolume(float volume);
    static bool OpenMic(), OpenEar(), OnJoinOpenMic(), OnJoinOpenEar(), OpenSound(), OpenMusic();
    static void SetOpenMic(bool isOn);
    static void SetOpenEar(bool isOn);
    static void UpdateMic(bool change); // the other way round, if asked for; and applies it
    static void UpdateEar(bool change);
    static bool BlockFriend(), BlockTeam(), OpenHandled(), Is30Frame();
    static void SetBlockFriend(bool isOn);
    static void SetBlockTeam(bool isOn);
    static inline auto& OpenBot =
        common::PerGame<bool>(); // only where the server lets one test, as LoggerManager::OpenTest
    static inline auto& VisualsType =
        common::PerGame<int32_t>(3); // 0: as it goes, 1 to 4: from the plainest to the best picture

    // Stored.
    VolumeControls mic, ear, sound, music;
    engine::Ref<OfButton> handledBtn, frameBtn;
    std::vector<engine::Ref<engine::Object>> visualsSelectNodes; // by VisualsType
    engine::Ref<engine::Object> friendSelectNode, temSelectNode, testNode, botNode, testSelectNode, botSelectNode,
        lobbyNode, gameNode;
    engine::Ref<engine::Button> regionBtn;
    engine::Ref<DuvText> regionNameText;
    engine::Ref<UINodeItem> regionNode;
    std::vector<engine::Ref<engine::Text>> msList;
    engine::Ref<engine::Object> feedGemNode, discordNode;
    engine::Ref<DuvText> languageText;
    engine::Ref<engine::Object> languageNode, languageContent;
    engine::Ref<UISetLanguageItem> languageItem;
    std::string sliderSprite1, sliderSprite2, handleSprite1, handleSprite2; // 1: on, 2: off

    // The sliders tell of the player's hand by a negative value.
    void OnMicChange(float value);
    void OnEarChange(float value);
    void OnSoundChange(float value);
    void OnMusicChange(float value);
    void MicBtnChange(bool isOn);
    void EarBtnChange(bool isOn);
    void SoundBtnChange(bool isOn);
    void MusicBtnChange(bool isOn);
    void OnJoinOpenMicBtnChange(bool isOn);
    void OnJoinOpenEarBtnChange(bool isOn);
    void ShadowBtnChange(bool isOn); // vibration; from the next time that the settings are applied
    void FrameBtnChange(bool isOn);
    void OnClickVisualsBtn(int32_t type);
    void OnClickFriendBtn();
    void OnClickTeamBtn();
    void OnClickTestBtn();
    void OnClickBotBtn();
    void OnClickRegionBtn();
    void OnClickFeedbackBtn();
    void OnClickDiscord();
    void OnClickLanguageBtn();
    void OnClickLanguage(const std::string& key);
    void OnClickApplyLanguage();
    void OnClickCloseLanguage();
    void OnLogOut();
    void OnDeleteAccount();
    void OnLeaveRoom();
    void OnClickClose() { Close(); }

    void OnAwake() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

  private:
    struct Group;
    static const Group &Mic, &Ear, &Sound, &Music;
    void Open();
    void Close();
    void InitGroup(const Group& group);
    void Move(const Group& group, float value);
    void Switch(const Group& group, bool isOn);
    void ShowSwitch(const Group& group);
    void UpdateRegion();
    void UpdateMarks();
    void InitLanguage();
    void MarkLanguages();
    static void LeaveMatching();
    void Surrender();
    bool m_isOpened = false;
    std::vector<engine::Ref<UISetLanguageItem>> m_languageItems;
    std::string m_curLanguageKey;
};

} // namespace client
