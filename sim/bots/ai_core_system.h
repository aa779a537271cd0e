#pragma once
#include <memory>
#include <span>

#include "sim/actors/pursuit.h"
#include "sim/match/ai_log.h"
#include "sim/model/ai_data.h"
#include "sim/model/core.h"
#include "sim/model/game_model.h"

// Drives every character that the planner controls, each on one tick in three.
namespace sim {

class AIBlackboardInitializer;
class GOAPRoot;
enum class GameModel : int32_t;

namespace AICoreSystem {

constexpr int32_t AIManagedLevel = 10;                  // of people's characters
constexpr int32_t AIGOAPRootCount = 4;                  // roots and blackboard initialisers per game mode
constexpr int32_t AIStartFrame = 30;                    // nobody thinks before
constexpr int32_t MaxResponse = 3;                      // ticks until the next goal may be chosen
constexpr int32_t LockAtkDirFrame = 10;                 // ticks in which an attack holds the aim
constexpr FixedNum ArrivedThreshold = FixedNum::Half(); // nearer than this: arrived

std::unique_ptr<lockstep::SystemBase> Create();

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

inline void LogAI(std::string_view text) { LogUtils::AIInfo(text); }

} // namespace AICoreSystem
} // namespace sim
