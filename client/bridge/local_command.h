#pragma once
#include <string>
#include <string_view>

#include "lockstep/math/vector.h"

// The one road by which the client puts a player's actions into the simulation. A command that may not go out now is
// dropped without a word.
namespace lockstep {
class CommandBase;
}
namespace client::LocalCommand {

using lockstep::CommandBase;
using lockstep::FixedVector2;
using lockstep::FixedVector3;

// The gates. Battle: nobody else is watched, nothing stalls, and the game isn't over. Main and system: a session runs.
void SendBattleCommand(CommandBase& command, bool checkFollowSelf = true);
void SendMainCommand(CommandBase& command);
void SendSystemCommand(CommandBase& command);
bool SendPlayerCommand(CommandBase& command, int playerSlot); // for one of several local players; false: no frame

void SendAttackCommand(FixedVector2 direction);
void SendSpellCommand(FixedVector2 direction);
void SendTacCommand(FixedVector2 direction); // without a direction it flies ahead, when the prop can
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
bool SendSyncPlayersCommand(); // the room's players; true: sent, or the simulation has them
void SendMatchEndCommand();

} // namespace client::LocalCommand
