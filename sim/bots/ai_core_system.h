#pragma once
#include <memory>
#include <span>

#include "sim/bots/ai_data.h"
#include "sim/match/ai_log.h"
#include "sim/model/core.h"
#include "sim/model/enums.h"

// Drives every character that the planner controls, each on one tick in three, and keeps what it is after.
namespace sim {

class AIBlackboardInitializer;
class GOAPRoot;
struct HarmInfo;
enum class GameModel : int32_t;

namespace AICoreSystem {

constexpr int32_t AIManagedLevel = 10;  // of people's characters
constexpr int32_t AIGOAPRootCount = 4;  // roots and blackboard initialisers per game mode
constexpr int32_t AIStartFrame = 30;    // nobody thinks before
constexpr int32_t UpdateInterval = 3;   // ticks between two updates of a character, and what countdowns lose each time
constexpr int32_t MaxResponse = 3;      // ticks until the next goal may be chosen
constexpr int32_t LockAtkDirFrame = 10; // ticks in which an attack holds the aim
constexpr FixedNum ArrivedThreshold = FixedNum::Half(); // nearer than this: arrived

std::unique_ptr<lockstep::SystemBase> Create();

// Gives a character its planner, blackboard and path finder for the scene's game mode. No lists: nothing happens.
void EnableAIManage(Frame& frame, EntityHandle entity, const IAIData& data);
void DisableAIManage(Frame& frame, EntityHandle entity);
void CheckAIComponents(Frame& frame, EntityHandle entity, const IAIData& data);
void CheckAIComponents(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots,
                       const AIBlackboardInitializer* initializer, int32_t contextGuid);
void InitAvatarAIData(Frame& frame, EntityHandle entity);
void RemoveAIComponents(Frame& frame, EntityHandle entity);
int32_t GetGameModeOffset(GameModel model); // its group of roots

// A character with several roots has one blackboard: the first one's, with the entries and start values of all. The
// entries come together here, once, while the table that names the character's assets is loaded.
void MergeBlackboards(AssetRegistry& assets, const IAIData& data);
// The source's entries and start values, and what the destination adds to them.
AIBlackboardInitializer MergeBlackboardInitAsset(Frame& frame, const AIBlackboardInitializer& source,
                                                 const AIBlackboardInitializer& destination);
// The source's goals and actions and what the destination adds to them.
GOAPRoot MergeGOAPRootAsset(const GOAPRoot& source, const GOAPRoot& destination);
// Resolves all that the root's goals and actions take as input, to try them out.
void CheckAIRootParames(ThreadFrameView frame, EntityHandle entity, const GOAPRoot& root);

// What combat tells.
void OnEntityDamaged(ThreadFrameView frame, EntityHandle target, EntityHandle source, const HarmInfo& harmInfo);
void OnCombatFsmChanged(ThreadFrameView frame, EntityHandle entity, CombatState state, CombatState previousState);

// Whom a character is after and how much it still cares. False, none or zero without an AIAgent.
bool SetPursuitAttacker(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker);
EntityHandle GetPursuitAttacker(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitTarget(ThreadFrameView frame, EntityHandle entity, EntityHandle target); // none: its last attacker
EntityHandle GetPursuitTarget(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
FixedVector3 GetPursuitPosition(ThreadFrameView frame, EntityHandle entity);
int32_t GetDurability(ThreadFrameView frame, EntityHandle entity); // 0 to 1000
bool CostDurability(ThreadFrameView frame, EntityHandle entity, int32_t cost);
bool RecoverDurability(ThreadFrameView frame, EntityHandle entity, int32_t recover);

inline void LogAI(std::string_view text) { LogUtils::AIInfo(text); }

} // namespace AICoreSystem
} // namespace sim
