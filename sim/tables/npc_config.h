#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// NPC monsters: their data and creation.
namespace sim {

struct AIAgent;
struct Damageable;
struct FactorExcludeCollision;
struct Falling;
struct Movable;
struct Npc;
struct NpcElite;
struct Obstacle;
struct Patrol;
struct StateDevContainer;

// EffectFrame, NoticeFrame and RunningFrame are in half ticks: both NPC systems count them down.
struct NpcSpell {
    int32_t SpellId = 0, EffectId = 0, EffectFrame = 0, EffectTimes = 0, NoticeFrame = 0, NoticeEffect = 0,
            RunningFrame = 0, RunningEffect = 0, LiveFrame = 0;
    RECORD(NpcSpell, 0, SpellId, EffectId, EffectFrame, EffectTimes, NoticeFrame, NoticeEffect, RunningFrame,
           RunningEffect, LiveFrame)
};

struct NpcData {
    int32_t Id = 0;
    std::string Name;
    int32_t Level = 0;
    bool IsElite = false;
    int32_t BirthFrame = 0;
    int32_t Health = 0;
    int32_t ReplyHealth = 0;
    int32_t Mass = 0;
    FixedNum BodyRadius;  // radius for hit tests; 0: that of the entity template
    FixedNum PatrolSpeed; // 0: MoveSpeed
    FixedNum MoveSpeed;
    FixedNum RotateSpeed;
    FixedNum ViewRange;
    FixedNum PursuitRange;
    FixedNum AttackRange;
    int32_t AttackInterval = 0;
    FixedVector3 LaunchPoint; // in the NPC's local space
    int32_t BulletId = 0;
    FixedNum BulletSpeed;
    FixedNum BulletWidth;
    int32_t BulletDamage = 0;
    int32_t BulletSize = 0; // size of the magazine
    int32_t ReloadTime = 0;
    int32_t SdGraphId = 0;
    std::vector<NpcSpell> NpcSpells;
    int32_t TriggerId = 0;
    int32_t FallingPropId = 0;
    int32_t FallingBoxId = 0;
    std::vector<AssetId> GOAPRootGUID;
    std::vector<AssetId> GOAPBbiGUID;
    RECORD(NpcData, 0, Id, Name, Level, IsElite, BirthFrame, Health, ReplyHealth, Mass, BodyRadius, PatrolSpeed,
           MoveSpeed, RotateSpeed, ViewRange, PursuitRange, AttackRange, AttackInterval, LaunchPoint, BulletId,
           BulletSpeed, BulletWidth, BulletDamage, BulletSize, ReloadTime, SdGraphId, NpcSpells, TriggerId,
           FallingPropId, FallingBoxId, GOAPRootGUID, GOAPBbiGUID)

    // Asset ids for the bots' planner.
    const std::vector<AssetId>& RootGUIDs() const { return GOAPRootGUID; }
    const std::vector<AssetId>& BbiGUIDs() const { return GOAPBbiGUID; }
};

class NpcConfig : public SimAsset {
  public:
    static constexpr int32_t SquadFlag = 10000; // default team flag of NPCs

    bool OpenNpc = false;
    int32_t m_ThreatValidFrame = 100;
    std::vector<NpcData> NpcDatas;
    TABLE(NpcConfig, OpenNpc, m_ThreatValidFrame, NpcDatas)
    void Loaded(AssetRegistry& assets) override;

    static inline bool OpenNpc1 = false;
    static inline int32_t ThreatValidFrame = 0;

    static void InitConfig(FrameCore& f);
    static const std::vector<NpcData>& NpcLookup(); // all rows, in table order
    static const NpcData& GetNpcData(int32_t npcId);
    static const NpcData* TryGetNpcData(int32_t npcId); // null: not found
    // Data of an NPC entity. For other entities, an empty row or null.
    static const NpcData& GetNpcData(ThreadFrameView f, EntityHandle entity);
    static const NpcData* TryGetNpcData(ThreadFrameView f, EntityHandle entity);
    static int32_t GenerateNpcSpellLookupId(int32_t npcId, int32_t spellId) { return npcId << 4 | (spellId & 15); }
    static const NpcSpell& GetSpellConfig(int32_t npcId, int32_t spellId);

    // Getters for single fields, by NPC id or by entity.
#define NPC_GETTER(Type, Name, Field)                                   \
    static Type Name(int32_t npcId) { return GetNpcData(npcId).Field; } \
    static Type Name(ThreadFrameView f, EntityHandle entity) { return GetNpcData(f, entity).Field; }
    NPC_GETTER(FixedNum, GetMoveSpeed, MoveSpeed)
    NPC_GETTER(int32_t, GetNpcBulletId, BulletId)
    NPC_GETTER(FixedNum, GetNpcBulletSpeed, BulletSpeed)
    NPC_GETTER(FixedNum, GetNpcBulletWidth, BulletWidth)
    NPC_GETTER(int32_t, GetNpcBulletDamage, BulletDamage)
    NPC_GETTER(int32_t, GetNpcBulletSize, BulletSize)
    NPC_GETTER(int32_t, GetNpcReloadTime, ReloadTime)
    NPC_GETTER(FixedNum, GetNpcAttackRange, AttackRange)
    NPC_GETTER(int32_t, GetNpcAttackInterval, AttackInterval)
    NPC_GETTER(FixedNum, GetNpcViewRange, ViewRange)
    NPC_GETTER(FixedNum, GetNpcPursuitRange, PursuitRange)
    NPC_GETTER(int32_t, GetTriggerId, TriggerId)
    NPC_GETTER(int32_t, GetFallingPropId, FallingPropId)
    NPC_GETTER(int32_t, GetFallingBoxId, FallingBoxId)
    NPC_GETTER(FixedVector3, GetNpcLaunchPoint, LaunchPoint)
#undef NPC_GETTER
    static FixedNum GetPatrolSpeed(int32_t npcId);
    static FixedNum GetPatrolSpeed(ThreadFrameView f, EntityHandle entity);
    // Launch point rotated to a direction: relative to the NPC, and in world space.
    static FixedVector3 GetNpcObjectLaunchPoint(ThreadFrameView f, EntityHandle entity, FixedVector3 dir);
    static FixedVector3 GetNpcWorldLaunchPoint(ThreadFrameView f, EntityHandle entity, FixedVector3 dir);

    // Create the components of an NPC.
    static Npc CreateNpcData(const NpcData& data, int32_t spawnId, FixedVector3 pos, int32_t live);
    static NpcElite CreateNpcElite();
    // Also gives the NPC its planner, blackboard and path finder.
    static AIAgent CreateAvatarAI(Frame& f, EntityHandle entity, const NpcData& data);
    static Damageable CreateDamageable(const NpcData& data);
    static Movable CreateMovable(const NpcData& data);
    static Obstacle CreateObstacle(int32_t flag);
    static FactorExcludeCollision CreateFactorExcludeCollision();
    static Falling CreateFalling(const NpcData& data);
    static StateDevContainer CreateStateDevContainer(const NpcData& data);
    // State for walking along a patrol path from one of its points; used by bots, too.
    static Patrol CreatePatrol(Frame& f, int32_t wayPathId, int32_t idx);
    // Creates the complete entity; null for an npcId below 0. If the position is zero, or idx below 0 with a path, it
    // is chosen at random. pos receives the final position. Simulation thread only.
    static EntityHandle CreateNpc(Frame& f, int32_t spawnId, int32_t npcId, int32_t live, int32_t flag,
                                  FixedVector3* pos, EntityHandle creator, int32_t wayPathId, int32_t idx);
};

} // namespace sim
