#pragma once
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct Button;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class OfButton;
class UINodeItem;

// The settings screen. player_settings.h stores the values; volumes and languages have components of their own.
class UISet : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/SetNode.prefab";
    static void Show();
    static void Hide();
    static void CloseLeaveQuestion();

    // Stored fields.
    engine::Ref<engine::Object> voiceNode; // the settings for voice chat
    engine::Ref<OfButton> joinOpenMicBtn, joinOpenEarBtn, handledBtn, frameBtn;
    std::vector<engine::Ref<engine::Object>> visualsSelectNodes; // by PlayerSettings::VisualsType
    engine::Ref<engine::Object> friendSelectNode, temSelectNode, testNode, botNode, testSelectNode, botSelectNode,
        lobbyNode, gameNode;
    engine::Ref<engine::Button> regionBtn;
    engine::Ref<DuvText> regionNameText;
    engine::Ref<UINodeItem> regionNode;
    std::vector<engine::Ref<engine::Text>> msList;
    engine::Ref<engine::Object> feedGemNode, discordNode;

    void OnClickVisualsBtn(int32_t type);
    void OnClickFriendBtn();
    void OnClickTeamBtn();
    void OnClickTestBtn();
    void OnClickBotBtn();
    void OnClickRegionBtn();
    void OnClickFeedbackBtn();
    void OnClickDiscord();
    void OnClickClose() { Close(); }

    // ui_set_leave.cpp
    void OnLogOut();
    void OnDeleteAccount();
    void OnLeaveRoom();

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void Close();
    void UpdateRegion();
    void UpdateMarks();
    static void LeaveMatching();
    void Surrender();
};

} // namespace client
