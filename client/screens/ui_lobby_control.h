#pragma once
#include <string>
#include <vector>

#include "client/framework/game_event.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

namespace client {

using namespace wire;

// The way from the lobby's Play button into a match: alone or with the whole team room, and back into a match that the
// player still belongs to. It stands in the lobby's scene; what the lobby shows meanwhile is up to the scripts.
class UILobbyControl : public engine::Component {
  public:
    static inline engine::Ref<UILobbyControl> Instance;

    void OnClickPlayBtn();
    void OnClickMoreBtn();     // the settings
    void OnClickJoinTeamBtn(); // the field for a team's code

    // Asks until there is an answer. A held room is entered at once; without one a match is looked for, or nothing.
    engine::ComponentTask<> CheckOldRoom(bool withoutMatch, bool isLoading);
    void PreStartMatch();
    void StartMatch(bool isInRoom);
    void OnMatchFound();
    void OnMatchTimeout(const GameEvent::Args& args = {}); // [true]: without a word to the player; a text: he reads it
    static std::vector<MatchPlayer> TeamPlayersToMatchPlayers(const std::vector<LobbyPlayerPacket>& players);

    // For testers.
    void OnClickTestChestOpen();
    void OnClickTestChestOpen2();
    void OnClickTestEnterResult();
    void OnClickTestBtn(std::string keyName); // the scripts' event of that name; "0" to "5" also open a box
    void OnClickTestBtn2(std::string languageKey);

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void ShowTests(); // ui_lobby_tests.cpp
    void CheckLobbyVoice();
    void Search(bool isInRoom);
    void ShareMatch(LobbyRoomState state, const std::string& ticket, int32_t sender, int64_t startTime);
    int m_check = 0;            // the newest one counts
    float m_checkVoiceTime = 0; // seconds
};

} // namespace client
