#pragma once
#include <memory>
#include <span>

#include "sim/actors/pursuit.h"
#include "sim/match/ai_log.h"
#include "sim/model/ai_data.h"
#include "sim/model/core.h"
#include "sim/model/game_model.h"

// Updates the planner of every AI-controlled character, each one every third tick.
namespace sim {

class AIBlackboardInitializer;
class GOAPRoot;
enum class GameModel : int32_t;

namespace AICoreSystem {

constexpr int32_t AIManagedLevel = 10;                  // bot level of people's characters under AI control
constexpr int32_t AIGOAPRootCount = 4;                  // roots and blackboard initializers per game mode
constexpr int32_t AIStartFrame = 30;                    // tick at which AI updates begin
constexpr int32_t MaxResponse = 3;                      // ticks until the next goal may be chosen
constexpr int32_t LockAtkDirFrame = 10;                 // ticks for which an attack keeps its aim direction
constexpr FixedNum ArrivedThreshold = FixedNum::Half(); // distance at which a position counts as reached

std::unique_ptr<lockstep::SystemBase> Create();

void DisableAIManage(Frame& frame, EntityHandle entity);
void CheckAIComponents(Frame& frame, EntityHandle entity, const IAIData& data);
void CheckAIComponents(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots,
                       const AIBlackboardInitializer* initializer, int32_t contextGuid);
void InitAvatarAIData(Frame& frame, EntityHandle entity);
void RemoveAIComponents(Frame& frame, EntityHandle entity);
int32_t GetGameModeOffset(GameModel model); // index of the mode's group of roots

// A character with several roots uses the first root's blackboard for all. This adds the entries of the other
// blackboards to it, once, while the character's table is loaded.
void MergeBlackboards(AssetRegistry& assets, const IAIData& data);
// The source's entries and initial values, plus those that only the destination has. If both set an entry to different
// initial values, the destination's applies.
AIBlackboardInitializer MergeBlackboardInitAsset(Frame& frame, const AIBlackboardInitializer& source,
                                                 const AIBlackboardInitializer& destination);
// The source's goals and actions, plus those that only the destination has.
GOAPRoot MergeGOAPRootAsset(const GOAPRoot& source, const GOAPRoot& destination);
// Resolves all parameters of the root's goals and actions, as a test.
void CheckAIRootParames(ThreadFrameView frame, EntityHandle entity, const GOAPRoot& root);

inline void LogAI(std::string_view text) { LogUtils::AIInfo(text); }

} // namespace AICoreSystem
} // namespace sim
