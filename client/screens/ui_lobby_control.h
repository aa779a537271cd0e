#pragma once
#include <string>
#include <vector>

#include "client/framework/game_event.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

namespace client {

// Takes the player from the lobby's Play button into a match, alone or with the team room, and back into a match that
// still runs. It belongs to the lobby's scene; scripts decide what the lobby shows in the meantime.
class UILobbyControl : public engine::Component {
  public:
    static inline engine::Ref<UILobbyControl> Instance;

    void OnClickPlayBtn();
    void OnClickMoreBtn();     // opens the settings
    void OnClickJoinTeamBtn(); // opens the dialog for a team's code

    // Asks the server for a match room to rejoin, retrying until it responds, and enters the room. If there is none,
    // matchmaking starts unless withoutMatch is set.
    engine::ComponentTask<> CheckOldRoom(bool withoutMatch, bool isLoading);
    void PreStartMatch();
    void StartMatch(bool isInRoom);
    void OnMatchFound();
    void OnMatchTimeout(const GameEvent::Args& args = {}); // [true]: no message; [text]: the message for the player
    static std::vector<wire::MatchPlayer> TeamPlayersToMatchPlayers(
        const std::vector<wire::LobbyPlayerPacket>& players);

    // For testers.
    void OnClickTestChestOpen();
    void OnClickTestChestOpen2();
    void OnClickTestEnterResult();
    // Dispatches the scripts' event of that name; "0" to "5" also open a message box.
    void OnClickTestBtn(std::string keyName);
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
    void ShareMatch(wire::LobbyRoomState state, const std::string& ticket, int32_t sender, int64_t startTime);
    int m_check = 0;            // number of the latest CheckOldRoom call, which cancels earlier ones
    float m_checkVoiceTime = 0; // seconds
};

} // namespace client
