#include "client/screens/ui_set.h"

#include "client/effects/audio_manager.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/handheld_manager.h"
#include "client/framework/debug_gui.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/object_tools.h"
#include "client/net/battle_match_data.h"
#include "client/net/http_manager.h"
#include "client/net/http_utils.h"
#include "client/net/server_utils.h"
#include "client/net/voice_chat.h"
#include "client/screens/constants.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/of_button.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_node_item.h"
#include "client/widgets/ui_reporter_control.h"
#include "common/format.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"
#include "engine/ui/slider.h"

namespace client {

using engine::Object, engine::Settings::GetFloat, engine::Settings::GetInt, engine::Settings::SetFloat,
    engine::Settings::SetInt;

COMPONENT(UISetLanguageItem, engine::Component, btn, selectNode, text, text2, OnClick)
COMPONENT(UISet, engine::Component, mic, ear, sound, music, handledBtn, frameBtn, visualsSelectNodes, friendSelectNode,
          temSelectNode, testNode, botNode, testSelectNode, botSelectNode, lobbyNode, gameNode, regionBtn,
          regionNameText, regionNode, msList, feedGemNode, discordNode, languageText, languageNode, languageContent,
          languageItem, sliderSprite1, sliderSprite2, handleSprite1, handleSprite2, OnMicChange, OnEarChange,
          OnSoundChange, OnMusicChange, OnClickVisualsBtn, OnClickFriendBtn, OnClickTeamBtn, OnClickTestBtn,
          OnClickBotBtn, OnClickRegionBtn, OnClickFeedbackBtn, OnClickDiscord, OnClickLanguageBtn, OnClickApplyLanguage,
          OnClickCloseLanguage, OnLogOut, OnDeleteAccount, OnLeaveRoom, OnClickClose)

static engine::Ref<UISet> s_instance;

// --- What is kept

static bool IsOn(const char* key, bool otherwise = true) { return GetInt(key, otherwise) == 1; }
static void Keep(const char* key, bool isOn) { SetInt(key, isOn); }

float UISet::MicVolume() { return GetFloat("MicVolume", 1); }
float UISet::EarVolume() { return GetFloat("EarVolume", 1); }
float UISet::SoundVolume() { return GetFloat("SoundVolume", 1); }
float UISet::MusicVolume() { return GetFloat("MusicVolume", 1); }
bool UISet::OpenMic() { return IsOn("OpenMic"); }
bool UISet::OpenEar() { return IsOn("OpenEar"); }
bool UISet::OnJoinOpenMic() { return IsOn("OnJoinOpenMic"); }
bool UISet::OnJoinOpenEar() { return IsOn("OnJoinOpenEar"); }
bool UISet::OpenSound() { return IsOn("OpenSound"); }
bool UISet::OpenMusic() { return IsOn("OpenMusic"); }
bool UISet::BlockFriend() { return IsOn("BlockFriend", false); }
bool UISet::BlockTeam() { return IsOn("BlockTeam", false); }
bool UISet::OpenHandled() { return IsOn("OpenHandled"); }
bool UISet::Is30Frame() { return IsOn("Is30Frame", false); }
void UISet::SetBlockFriend(bool isOn) { Keep("BlockFriend", isOn); }
void UISet::SetBlockTeam(bool isOn) { Keep("BlockTeam", isOn); }

// Voice reads its own copy.
static void TellVoice() {
    VoiceChatUtil::Settings = {UISet::OpenMic(),       UISet::OpenEar(),   UISet::OnJoinOpenMic(),
                               UISet::OnJoinOpenEar(), UISet::MicVolume(), UISet::EarVolume()};
}
void UISet::SetMicVolume(float volume) {
    SetFloat("MicVolume", volume);
    TellVoice();
    VoiceChatUtil::SetMicValue(volume);
}
void UISet::SetEarVolume(float volume) {
    SetFloat("EarVolume", volume);
    TellVoice();
    VoiceChatUtil::SetEarValue(volume);
}
static void ApplySound() { AudioManager::Instance().SetSoundVolume(UISet::OpenSound() ? UISet::SoundVolume() : 0); }
static void ApplyMusic() { AudioManager::Instance().SetMusicVolume(UISet::OpenMusic() ? UISet::MusicVolume() : 0); }
void UISet::SetSoundVolume(float volume) {
    SetFloat("SoundVolume", volume);
    ApplySound();
}
void UISet::SetMusicVolume(float volume) {
    SetFloat("MusicVolume", volume);
    ApplyMusic();
}
void UISet::SetOpenMic(bool isOn) {
    Keep("OpenMic", isOn);
    TellVoice();
}
void UISet::SetOpenEar(bool isOn) {
    Keep("OpenEar", isOn);
    TellVoice();
    VoiceChatUtil::MuteEar();
}
void UISet::UpdateMic(bool change) {
    if (change) SetOpenMic(!OpenMic());
    VoiceChatUtil::MuteMic();
}
void UISet::UpdateEar(bool change) {
    if (change) SetOpenEar(!OpenEar());
    VoiceChatUtil::MuteEar();
}

static void ApplyFrameRate() {
    if (auto* application = engine::Application::Current()) application->TargetFrameRate = UISet::Is30Frame() ? 30 : 60;
}
void UISet::SetGraphic() {
    GraphicsController& graphics = GraphicsController::Instance();
    graphics.AutoOptimize = VisualsType == 0;
    if (VisualsType >= 1) graphics.OptimizeLevel = std::min(VisualsType, 4) - 1;
}

void UISet::InitData() {
    TellVoice();
    ApplySound();
    ApplyMusic();
    HandheldManager::OpenHandheld = OpenHandled();
    ApplyFrameRate();
    const bool mayTest = GameAssetConfig::apiData().openTest;
    LoggerManager::OpenTest = mayTest && IsOn("OpenTest", false);
    OpenBot = mayTest && IsOn("OpenBot", false);
    UIReporterControl::IsTest = [] { return LoggerManager::OpenTest; };
    VisualsType = std::clamp(GetInt("VisualsType", 3), 0, 4);
    SetGraphic();
}

// --- The screen

void UISet::Show() {
    if (s_instance) return s_instance->Open();
    if (Object* screen = ObjectTools::AddUIGameObject(Path, "UITop"))
        screen->SetSiblingIndex(int(screen->Parent()->Children().size()) - 1);
}
void UISet::Hide() {
    if (s_instance) s_instance->Close();
}

void UISet::OnAwake() {
    s_instance = this;
    Open();
    GameEvent::RegEvent("OnServerNodeUpdate", this, [this](const GameEvent::Args&) { UpdateRegion(); });
    GameEvent::RegEvent("Feedback_UpdateFirst_Event", this, [this](const GameEvent::Args&) { UpdateMarks(); });
}
void UISet::OnDisable() {
    Keep("OpenTest", LoggerManager::OpenTest);
    Keep("OpenBot", OpenBot);
    SetInt("VisualsType", VisualsType);
}
void UISet::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    if (s_instance == this) s_instance = nullptr;
}

void UISet::Open() {
    const AssetApiData& server = GameAssetConfig::apiData();
    SetShown(testNode, server.openTest);
    SetShown(botNode, server.openTest && !server.openBot);
    InitData();
    for (const Group* group : {&Sound, &Music, &Mic, &Ear}) InitGroup(*group);
    if (!m_isOpened) {
        mic.joinOpenBtn->AddListener([this](bool isOn) { OnJoinOpenMicBtnChange(isOn); });
        ear.joinOpenBtn->AddListener([this](bool isOn) { OnJoinOpenEarBtnChange(isOn); });
        handledBtn->AddListener([this](bool isOn) { ShadowBtnChange(isOn); });
        frameBtn->AddListener([this](bool isOn) { FrameBtnChange(isOn); });
    }
    mic.joinOpenBtn->SetValue(OnJoinOpenMic());
    ear.joinOpenBtn->SetValue(OnJoinOpenEar());
    handledBtn->SetValue(OpenHandled());
    frameBtn->SetValue(Is30Frame());
    UpdateRegion();
    UpdateMarks();
    InitLanguage();
    m_isOpened = true;
}

void UISet::Close() {
    if (s_instance == this) s_instance = nullptr; // who asks for it now gets a new one
    engine::Ref<Object> screen = &Owner();
    auto remove = [screen] {
        if (screen) screen->Destroy();
    };
    if (auto* animation = Owner().Get<AnimationController>())
        animation->Disable(remove);
    else
        client::Hide(Owner(), remove);
}

void UISet::OnFrame() {
    const std::string& scene = DuvSceneManager::Instance().CurrentSceneName();
    const bool isGame = scene.find("Game") != scene.npos;
    SetShown(lobbyNode, scene.find("Lobby") != scene.npos);
    SetShown(gameNode, isGame);
    if (regionBtn) regionBtn->interactable = !isGame;
    if (GameAssetConfig::apiData().openTest &&
        DebugGui::Button(DebugGui::Width() - 1000, DebugGui::Height() - 100, 200, 100, "清除本地缓存"))
        engine::Settings::Clear();
}

// --- Volumes

struct UISet::Group {
    VolumeControls UISet::*Controls;
    float (*Volume)();
    void (*SetVolume)(float);
    bool (*IsOpen)();
    void (*SetOpen)(bool);
};
static void OpenSoundAs(bool isOn) {
    Keep("OpenSound", isOn);
    ApplySound();
}
static void OpenMusicAs(bool isOn) {
    Keep("OpenMusic", isOn);
    ApplyMusic();
}
static void OpenMicAs(bool isOn) {
    UISet::SetOpenMic(isOn);
    UISet::UpdateMic(false);
}
static void OpenEarAs(bool isOn) {
    UISet::SetOpenEar(isOn);
    UISet::UpdateEar(false);
}
const UISet::Group& UISet::Mic = *new Group{&UISet::mic, &MicVolume, &SetMicVolume, &OpenMic, &OpenMicAs};
const UISet::Group& UISet::Ear = *new Group{&UISet::ear, &EarVolume, &SetEarVolume, &OpenEar, &OpenEarAs};
const UISet::Group& UISet::Sound = *new Group{&UISet::sound, &SoundVolume, &SetSoundVolume, &OpenSound, &OpenSoundAs};
const UISet::Group& UISet::Music = *new Group{&UISet::music, &MusicVolume, &SetMusicVolume, &OpenMusic, &OpenMusicAs};

void UISet::InitGroup(const Group& group) {
    const VolumeControls& controls = this->*group.Controls;
    if (!m_isOpened) controls.btn->AddListener([this, &group](bool isOn) { Switch(group, isOn); });
    controls.btn->SetValue(group.IsOpen());
    Move(group, group.Volume());
    ShowSwitch(group);
}
void UISet::ShowSwitch(const Group& group) {
    const VolumeControls& controls = this->*group.Controls;
    const bool isOn = group.IsOpen();
    controls.fillImage->sprite = isOn ? sliderSprite1 : sliderSprite2;
    controls.handleImage->sprite = isOn ? handleSprite1 : handleSprite2;
}
void UISet::Move(const Group& group, float value) {
    const VolumeControls& controls = this->*group.Controls;
    if (value >= 0) controls.slider->Set(value, false);
    group.SetVolume(controls.slider->value);
    controls.valText->text = common::Format("{0}%", int(group.Volume() * 100));
    if (value < 0 && m_isOpened && group.Volume() > 0 && !group.IsOpen()) controls.btn->SetValue(true);
}
void UISet::Switch(const Group& group, bool isOn) {
    if (isOn == group.IsOpen()) return;
    group.SetOpen(isOn);
    ShowSwitch(group);
}
void UISet::OnMicChange(float value) { Move(Mic, value); }
void UISet::OnEarChange(float value) { Move(Ear, value); }
void UISet::OnSoundChange(float value) { Move(Sound, value); }
void UISet::OnMusicChange(float value) { Move(Music, value); }
void UISet::MicBtnChange(bool isOn) { Switch(Mic, isOn); }
void UISet::EarBtnChange(bool isOn) { Switch(Ear, isOn); }
void UISet::SoundBtnChange(bool isOn) { Switch(Sound, isOn); }
void UISet::MusicBtnChange(bool isOn) { Switch(Music, isOn); }
void UISet::OnJoinOpenMicBtnChange(bool isOn) {
    Keep("OnJoinOpenMic", isOn);
    TellVoice();
}
void UISet::OnJoinOpenEarBtnChange(bool isOn) {
    Keep("OnJoinOpenEar", isOn);
    TellVoice();
}

// --- Switches and marks

void UISet::ShadowBtnChange(bool isOn) { Keep("OpenHandled", isOn); }
void UISet::FrameBtnChange(bool isOn) {
    Keep("Is30Frame", isOn);
    ApplyFrameRate();
}
void UISet::OnClickVisualsBtn(int32_t type) {
    if (type == VisualsType) return;
    VisualsType = type;
    UpdateMarks();
    SetGraphic();
}
void UISet::OnClickFriendBtn() {
    SetBlockFriend(!BlockFriend());
    Constants::SetAccountPrivacy();
    UpdateMarks();
}
void UISet::OnClickTeamBtn() {
    SetBlockTeam(!BlockTeam());
    Constants::SetAccountPrivacy();
    UpdateMarks();
}
void UISet::OnClickTestBtn() {
    LoggerManager::OpenTest = !LoggerManager::OpenTest;
    UpdateMarks();
    GameEvent::DispatchEvent("Reporter_Test");
}
void UISet::OnClickBotBtn() {
    OpenBot = !OpenBot;
    UpdateMarks();
    GameEvent::DispatchEvent("Reporter_Test");
}
void UISet::UpdateMarks() {
    for (size_t i = 0; i < visualsSelectNodes.size(); ++i) SetShown(visualsSelectNodes[i], int32_t(i) == VisualsType);
    SetShown(friendSelectNode, BlockFriend());
    SetShown(temSelectNode, BlockTeam());
    SetShown(testSelectNode, LoggerManager::OpenTest);
    SetShown(botSelectNode, OpenBot);
    SetShown(feedGemNode, GetInt("FeedbackModel_isFirst", 0) == 1);
    SetShown(discordNode, !GameAssetConfig::Instance().discordUrl.empty());
}

void UISet::UpdateRegion() {
    const MatchServerData node = ServerUtils::Node();
    const int32_t rtt = ServerUtils::GetNodeByName(node.name).rtt;
    if (regionNameText) regionNameText->SetTextKey(node.nameKey);
    if (regionNode) regionNode->SetNode(MatchQueueConfig::GetMsLevel(rtt));
    for (const auto& label : msList)
        if (label) label->text = common::Format(MultilingualAssetConfig::GetContentByKey("{0}m"), rtt);
}
void UISet::OnClickRegionBtn() { GameEvent::DispatchEvent("Open_Region_View", {common::Value("UISet")}); }
void UISet::OnClickFeedbackBtn() {
    Close();
    GameEvent::DispatchEvent("Open_Feedback_View");
}
void UISet::OnClickDiscord() {
    const std::string& url = GameAssetConfig::Instance().discordUrl;
    if (url.empty()) return;
    Close();
    engine::Device::OpenUrl(url);
}

// --- Languages

void UISetLanguageItem::Init(const AssetOpenLanguageData& data, std::function<void(const std::string&)> action) {
    m_data = data;
    m_action = std::move(action);
    Owner().SetActive(!data.languageKey.empty());
    for (const auto& label : {text, text2})
        if (label) label->SetTextKey(data.nameKey);
}
void UISetLanguageItem::Mark(const std::string& key) { SetShown(selectNode, m_data.languageKey == key); }
void UISetLanguageItem::OnClick() {
    if (m_action) m_action(m_data.languageKey);
}

void UISet::InitLanguage() {
    m_curLanguageKey = BaseConfig::languageKey();
    const AssetOpenLanguageData& language = BaseConfig::GetOpenLanguageData(m_curLanguageKey);
    if (language.IsNull())
        languageText->SetText(m_curLanguageKey);
    else
        languageText->SetTextKey(language.nameKey);
    SetShown(languageNode, false);
}
void UISet::OnClickLanguageBtn() {
    m_curLanguageKey = BaseConfig::languageKey();
    const auto& languages = BaseConfig::OpenLanguages();
    if (m_languageItems.empty()) languageItem->Owner().SetActive(false);
    while (m_languageItems.size() < languages.size())
        m_languageItems.emplace_back(
            engine::Instantiate(languageItem->Owner(), languageContent.Get()).Get<UISetLanguageItem>());
    for (size_t i = 0; i < m_languageItems.size(); ++i) {
        if (i < languages.size())
            m_languageItems[i]->Init(languages[i], [this](const std::string& key) { OnClickLanguage(key); });
        else
            m_languageItems[i]->Init({}, {});
    }
    MarkLanguages();
    SetShown(languageNode, !languages.empty());
}
void UISet::OnClickLanguage(const std::string& key) {
    m_curLanguageKey = key;
    MarkLanguages();
}
void UISet::MarkLanguages() {
    for (const auto& item : m_languageItems) item->Mark(m_curLanguageKey);
}
void UISet::OnClickApplyLanguage() {
    if (m_curLanguageKey != BaseConfig::languageKey()) {
        BaseConfig::SetLanguageKey(m_curLanguageKey);
        const AssetOpenLanguageData& language = BaseConfig::GetOpenLanguageData(m_curLanguageKey);
        if (!language.IsNull()) languageText->SetTextKey(language.nameKey);
    }
    OnClickCloseLanguage();
}
void UISet::OnClickCloseLanguage() {
    if (!languageNode || !languageNode->IsActive()) return;
    client::Hide(*languageNode, [node = languageNode] { SetShown(node, false); });
}

} // namespace client
