#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Aiming skill of bots by level, and the probabilities of their decisions.
namespace sim {

enum class RandomProbType : int32_t { Invalid, CastSpell, Tactical, RunAway, Ambush };
ENUM_NAMES(RandomProbType, Invalid, CastSpell, Tactical, RunAway, Ambush)

struct AILevelData {
    int32_t Level = 0;
    FixedNum AimFrame, AttackInterval, Precision, MaxOffset, MaxRotate, StrafeSpeed;
    FixedNum CastSpellProb, TacticalProb, RunAwayProb, AmbushProb; // probabilities from 0 to 1
    RECORD(AILevelData, 0, Level, AimFrame, AttackInterval, Precision, MaxOffset, MaxRotate, StrafeSpeed, CastSpellProb,
           TacticalProb, RunAwayProb, AmbushProb)
};

class AILevelConfig : public SimAsset {
  public:
    std::vector<AILevelData> AILevelDatas;
    TABLE(AILevelConfig, AILevelDatas)

    static void InitConfig(FrameCore& f);
    static const AILevelData& GetAILevelDataById(int32_t level);
    // Row for the level in the entity's AIAgent; level 1 if there is none.
    static const AILevelData& GetAILevelDataByEntity(ThreadFrameView f, EntityHandle entity);

    static FixedNum GetAIPrecision(ThreadFrameView f, EntityHandle e) { return GetAILevelDataByEntity(f, e).Precision; }
    static FixedNum GetAIMaxOffset(ThreadFrameView f, EntityHandle e) { return GetAILevelDataByEntity(f, e).MaxOffset; }
    static FixedNum GetAIMaxRotate(ThreadFrameView f, EntityHandle e) { return GetAILevelDataByEntity(f, e).MaxRotate; }
    static FixedNum GetAIStrafeSpeed(ThreadFrameView f, EntityHandle e) {
        return GetAILevelDataByEntity(f, e).StrafeSpeed;
    }
    static FixedNum GetAICastSpellProb(ThreadFrameView f, EntityHandle e) {
        return GetAILevelDataByEntity(f, e).CastSpellProb;
    }
    static FixedNum GetAITacticalProb(ThreadFrameView f, EntityHandle e) {
        return GetAILevelDataByEntity(f, e).TacticalProb;
    }
    static FixedNum GetAIRunAwayProb(ThreadFrameView f, EntityHandle e) {
        return GetAILevelDataByEntity(f, e).RunAwayProb;
    }
    static FixedNum GetAIAmbushProb(ThreadFrameView f, EntityHandle e) {
        return GetAILevelDataByEntity(f, e).AmbushProb;
    }
    static FixedNum GetAIRandomProb(ThreadFrameView f, EntityHandle entity, RandomProbType type); // 1 for Invalid
};

} // namespace sim
