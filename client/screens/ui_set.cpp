#include "client/screens/ui_set.h"

#include <algorithm>

#include "client/framework/debug_gui.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/object_tools.h"
#include "client/net/server_utils.h"
#include "client/net/voice_chat.h"
#include "client/screens/constants.h"
#include "client/screens/player_settings.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/of_button.h"
#include "client/widgets/ui_node_item.h"
#include "common/format.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"

namespace client {

using engine::Object;

COMPONENT(UISet, engine::Component, voiceNode, joinOpenMicBtn, joinOpenEarBtn, handledBtn, frameBtn, visualsSelectNodes,
          friendSelectNode, temSelectNode, testNode, botNode, testSelectNode, botSelectNode, lobbyNode, gameNode,
          regionBtn, regionNameText, regionNode, msList, feedGemNode, discordNode, OnClickVisualsBtn, OnClickFriendBtn,
          OnClickTeamBtn, OnClickTestBtn, OnClickBotBtn, OnClickRegionBtn, OnClickFeedbackBtn, OnClickDiscord, OnLogOut,
          OnDeleteAccount, OnLeaveRoom, OnClickClose)

static engine::Ref<UISet> s_settings;

void UISet::Show() {
    if (s_settings) return;
    if (Object* screen = ObjectTools::AddUIGameObject(Path, "UITop")) screen->MoveToFront();
}
void UISet::Hide() {
    if (s_settings) s_settings->Close();
}

void UISet::OnAwake() {
    s_settings = this;
    PlayerSettings::InitData();
    for (const char* change : {"OnServerNodeUpdate", "Change-Language-Event"})
        GameEvent::RegEvent(change, this, [this](const GameEvent::Args&) { UpdateRegion(); });
    GameEvent::RegEvent("Feedback_UpdateFirst_Event", this, [this](const GameEvent::Args&) { UpdateMarks(); });
    const auto bind = [](OfButton& button, bool isOn, void (*set)(bool)) {
        button.SetValue(isOn);
        button.AddListener(set);
    };
    bind(*joinOpenMicBtn, PlayerSettings::OnJoinOpenMic(), &PlayerSettings::SetOnJoinOpenMic);
    bind(*joinOpenEarBtn, PlayerSettings::OnJoinOpenEar(), &PlayerSettings::SetOnJoinOpenEar);
    GameEvent::RegEvent("Parlan_Btn_Change", this,
                        [this](const GameEvent::Args&) { joinOpenMicBtn->SetValue(PlayerSettings::OnJoinOpenMic()); });
    bind(*handledBtn, PlayerSettings::OpenHandled(), &PlayerSettings::SetOpenHandled);
    bind(*frameBtn, PlayerSettings::Is30Frame(), &PlayerSettings::SetIs30Frame);
    UpdateRegion();
    UpdateMarks();
}
void UISet::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    if (s_settings == this) s_settings = nullptr;
}

void UISet::Close() {
    if (s_settings == this) s_settings = nullptr; // Show creates a new screen while this one fades out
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

// --- Selected options

void UISet::UpdateMarks() {
    const AssetApiData& server = GameAssetConfig::apiData();
    SetShown(voiceNode, VoiceChatUtil::OpenLobbyVoice());
    for (size_t i = 0; i < visualsSelectNodes.size(); ++i)
        SetShown(visualsSelectNodes[i], int32_t(i) == PlayerSettings::VisualsType());
    SetShown(friendSelectNode, PlayerSettings::BlockFriend());
    SetShown(temSelectNode, PlayerSettings::BlockTeam());
    SetShown(testNode, server.openTest);
    SetShown(testSelectNode, LoggerManager::OpenTest);
    SetShown(botNode, server.openTest && !server.openBot);
    SetShown(botSelectNode, PlayerSettings::OpenBot());
    SetShown(feedGemNode, engine::Settings::GetInt("FeedbackModel_isFirst", 0) == 1);
    SetShown(discordNode, !GameAssetConfig::Instance().discordUrl.empty());
}
void UISet::OnClickVisualsBtn(int32_t type) {
    PlayerSettings::SetVisualsType(type);
    UpdateMarks();
}
void UISet::OnClickFriendBtn() {
    PlayerSettings::SetBlockFriend(!PlayerSettings::BlockFriend());
    Constants::SetAccountPrivacy();
    UpdateMarks();
}
void UISet::OnClickTeamBtn() {
    PlayerSettings::SetBlockTeam(!PlayerSettings::BlockTeam());
    Constants::SetAccountPrivacy();
    UpdateMarks();
}
void UISet::OnClickTestBtn() {
    PlayerSettings::SetOpenTest(!LoggerManager::OpenTest);
    UpdateMarks();
    GameEvent::DispatchEvent("Reporter_Test");
}
void UISet::OnClickBotBtn() {
    PlayerSettings::SetOpenBot(!PlayerSettings::OpenBot());
    UpdateMarks();
    GameEvent::DispatchEvent("Reporter_Test");
}

// --- Region and links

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

} // namespace client
