#pragma once
#include <string>
#include <string_view>

#include "lockstep/math/vector.h"

// Sends the players' commands to the simulation. Commands that aren't allowed at the moment are dropped silently.
namespace lockstep {
class CommandBase;
}
namespace client::LocalCommand {

using lockstep::CommandBase;
using lockstep::FixedVector2;
using lockstep::FixedVector3;

// Battle commands are sent only while the player controls their own character, the session isn't stalling and the game
// isn't over; main and system commands while a session runs.
void SendBattleCommand(CommandBase& command, bool checkFollowSelf = true);
void SendMainCommand(CommandBase& command);
void SendSystemCommand(CommandBase& command);
bool SendPlayerCommand(CommandBase& command, int playerSlot); // for one of several local players; false: no frame

void SendAttackCommand(FixedVector2 direction);
void SendSpellCommand(FixedVector2 direction);
void SendTacCommand(FixedVector2 direction); // a direction of zero throws ahead, if the prop allows it
void SendReloadCommand();
void SendSwitchCommand(int index); // of the weapon slot
void SendCommandReplenishBlood();
void SendDiscardPropCommand(int propId, int amount);
void SendMarkCommand(bool isDelete, FixedVector3 point);
void SendCueCommand(int type);
void SendQuickPickCommand(int nodeId, int instId);
void SendSearchPathCommand(FixedVector3 position);
void SendGameEventCommand(const std::string& keyName, bool usingMainCommand = false);
void SendNewbieTipClick(int textKey);
void SendCommandTest(const std::string& data, const std::string& data1);
void SendCommandEntityInstantiated();
void SendLoadFinishCommand();
void SendCommandRebirth();
void SendCommandSurrender();
void SendMsgCommand(int type, int value, const std::string& msg);
bool SendSyncPlayersCommand(); // the match's player list; true: sent, or the simulation has it already
void SendMatchEndCommand();

} // namespace client::LocalCommand
