#include "client/bridge/local_command.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "lockstep/math/conversions.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/actors/player_data.h"
#include "sim/combat/input_system.h"
#include "sim/commands/all.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/tactical_prop_config.h"

namespace client::LocalCommand {

using namespace lockstep;

namespace {

// Null: no session runs, or it is paused.
SimGame* RunningGame() {
    SessionRunner* runner = SessionRunner::Default();
    SimGame* game = runner ? runner->Game() : nullptr;
    return game && !game->Session()->IsPaused() ? game : nullptr;
}

void Send(CommandBase& command, std::string_view path) {
    SimGame* game = RunningGame();
    if (!game) return;
    game->SendCommand(command);
    LoggerManager::UInfo(path, command.TypeId());
}

template <class Command, class... Log>
void ToBattle(Command command, const Log&... log) {
    LoggerManager::UInfo(log...);
    SendBattleCommand(command);
}
template <class Command, class... Log>
void ToSystem(Command command, const Log&... log) {
    LoggerManager::UInfo(log...);
    SendSystemCommand(command);
}
template <class Command>
Command Aimed(FixedVector2 direction) {
    Command command;
    command.Direction = direction;
    return command;
}

} // namespace

void SendBattleCommand(CommandBase& command, bool checkFollowSelf) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    if (checkFollowSelf && (!CameraFollow::IsFollowSelf() || VorlanTools::GetVorlanGame()->Session()->IsStalling()))
        return;
    if (frame->GameStatus() == sim::GameStatus::End) return;
    Send(command, "SendBattleCommand");
}
void SendMainCommand(CommandBase& command) { Send(command, "SendMainCommand"); }
void SendSystemCommand(CommandBase& command) { Send(command, "SendSystemCommand"); }
bool SendPlayerCommand(CommandBase& command, int playerSlot) {
    if (!VorlanTools::GetFrameVerified()) return false;
    SessionRunner::Default()->Game()->SendCommand(PlayerSlot(playerSlot), command);
    return true;
}

void SendAttackCommand(FixedVector2 direction) {
    ToBattle(Aimed<sim::CommandAttack>(direction), "Send attack command:", ToText(direction));
}
void SendSpellCommand(FixedVector2 direction) {
    ToBattle(Aimed<sim::CommandSpell>(direction), "Send ability command", ToText(direction));
}

void SendTacCommand(FixedVector2 direction) {
    if (!sim::InputSystem::IsGiven(direction)) { // the button was released without a drag
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const EntityHandle thrower = CameraFollow::Followed();
        if (!frame || !frame->Exists(thrower)) return;
        const auto* bag = frame->TryGet<sim::Knapsack>(thrower);
        const auto* pose = frame->TryGet<Pose3D>(thrower);
        if (!bag || !pose) return;
        const FixedNum ahead = sim::TacticalPropConfig::GetData(bag->TacId).SituGenerate;
        if (ahead.Raw >= 1) direction = {pose->Forward().X * ahead, pose->Forward().Z * ahead};
    }
    ToBattle(Aimed<sim::CommandTac>(direction), "Send tacticalPropUse command:", ToText(direction));
}

void SendReloadCommand() { ToBattle(sim::CommandReload(), "Send reload command"); }
void SendSwitchCommand(int index) {
    sim::CommandSwitch command;
    command.Index = index;
    ToBattle(command, "Send switch command:", index);
}
void SendCommandReplenishBlood() { ToBattle(sim::CommandReplenishBlood(), "Send ReplenishBlood command"); }
void SendDiscardPropCommand(int propId, int amount) {
    sim::CommandDiscardProp command;
    command.PropId = propId;
    command.Val = amount;
    ToBattle(command, "Send Discard Prop command:", propId, amount);
}
void SendMarkCommand(bool isDelete, FixedVector3 point) {
    sim::CommandMark command;
    command.IsDelete = isDelete;
    command.Point = point;
    ToBattle(command, "Send mark command:", isDelete, ToText(point));
}
void SendCueCommand(int type) {
    sim::CommandCue command;
    command.Type = type;
    ToBattle(command, "Send cue command:", type);
}
void SendQuickPickCommand(int nodeId, int instId) {
    sim::CommandPickProp command;
    command.NodeId = nodeId;
    command.InstId = instId;
    SendBattleCommand(command);
}
void SendSearchPathCommand(FixedVector3 position) {
    sim::CommandSearchPath command;
    command.Position = position;
    ToBattle(command, "Send SearchPath command:", ToText(position));
}
void SendGameEventCommand(const std::string& keyName, bool usingMainCommand) {
    sim::CommandGameEvent command;
    command.KeyName = keyName;
    LoggerManager::UInfo("SendGameEventCommand", keyName);
    usingMainCommand ? SendMainCommand(command) : SendBattleCommand(command);
}
void SendNewbieTipClick(int textKey) {
    sim::CommandChallengeTipClick command;
    command.TextKey = textKey;
    LoggerManager::UInfo("Send NewbieTipClick command:", textKey);
    SendMainCommand(command);
}
void SendCommandTest(const std::string& data, const std::string& data1) {
    sim::CommandTest command;
    command.Data = data;
    command.Data1 = data1;
    LoggerManager::UInfo("Send Test command:", data);
    SendBattleCommand(command, false);
}

void SendCommandEntityInstantiated() { ToSystem(sim::CommandEntityInstantiated(), "Send EntityInstantiated command"); }
void SendLoadFinishCommand() { ToSystem(sim::CommandLoadFinish(), "Send LoadFinish command"); }
void SendCommandRebirth() { ToSystem(sim::CommandRebirth(), "Send Rebirth command"); }
void SendCommandSurrender() { ToSystem(sim::CommandSurrender(), "Send Surrender command"); }
void SendMsgCommand(int type, int value, const std::string& msg) {
    sim::CommandMsg command;
    command.Type = type;
    command.Value = value;
    command.Msg = msg;
    ToSystem(command, "Send Msg command", type, value, msg);
}

bool SendSyncPlayersCommand() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() != sim::GameStatus::Matching) return false;
    const int64_t time = std::max<int64_t>(BattleMatchData::Time, 1); // 0 in offline battles
    if (frame->Global()->TimeStamp >= time) return true;
    std::vector<sim::PlayerData> players;
    BattleMatchData::GetPlayers(players);
    sim::CommandSyncPlayers command;
    sim::PlayerData::Encode(players, command.Data);
    command.TimeStamp = time;
    SendMainCommand(command);
    LoggerManager::UInfo("Send SyncPlayers command :", command.Data, command.TimeStamp);
    return true;
}

void SendMatchEndCommand() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() != sim::GameStatus::Matching) return;
    sim::CommandMatchEnd command;
    command.TimeStamp = BattleMatchData::Time;
    SendMainCommand(command);
    LoggerManager::UInfo("Send MatchEnd command");
}

} // namespace client::LocalCommand
