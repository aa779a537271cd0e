#pragma once
#include "sim/tables/table.h"

// Entity templates, and general constants of the simulation.
namespace sim {

struct AgentConfig {
    std::string Path;
    RECORD(AgentConfig, 0, Path)

    const EntityTemplate* Prototype = nullptr;
};

struct ProtoTypeData {
    std::string key;
    std::string Path;
    RECORD(ProtoTypeData, 0, key, Path)
};

class PrototypeConfig : public SimAsset {
  public:
    bool OpenLogAI = false;
    int32_t UpdateInterval = 30;                  // ticks between updates of the match results
    FixedNum MaxSpeed = FixedNum::FromRaw(10483); // per tick; about 0.16
    FixedNum ModelLimitY;                         // height at which dropped props lie
    int32_t DelayChangeFsm = 5;
    int32_t DisengageBattleTime = 30;
    FixedNum BattleDistance = 20;
    int32_t FallingPropTime = 24;
    std::string GeneralPath = "Resources/DB/Prefabs/General|EntityPrototype";
    std::string BulletPath = "Resources/DB/Prefabs/Bullet|EntityPrototype";
    std::string StateDevBulletPath = "Resources/DB/Prefabs/Bullet|EntityPrototype";
    std::string AvatarPath = "Resources/DB/Prefabs/Player|EntityPrototype";
    std::string NpcPath = "Resources/DB/Prefabs/Npc|EntityPrototype";
    std::string BossPath = "Resources/DB/Prefabs/Boss|EntityPrototype";
    std::string PoisonCirclePath = "Resources/DB/Prefabs/PoisonCircle|EntityPrototype";
    std::string MissilePath = "Resources/DB/Prefabs/PoisonCircle|EntityPrototype";
    std::string TurretPath = "Resources/DB/Prefabs/PoisonCircle|EntityPrototype";
    std::vector<AgentConfig> m_AgentConfigs =
        std::vector<AgentConfig>(5, {"Resources/DB/Prefabs/Agent/Agent|EntityPrototype"});
    std::vector<ProtoTypeData> ProtoTypes;
    TABLE(PrototypeConfig, OpenLogAI, UpdateInterval, MaxSpeed, ModelLimitY, DelayChangeFsm, DisengageBattleTime,
          BattleDistance, FallingPropTime, GeneralPath, BulletPath, StateDevBulletPath, AvatarPath, NpcPath, BossPath,
          PoisonCirclePath, MissilePath, TurretPath, m_AgentConfigs, ProtoTypes)

    static inline int32_t UpdateResultInterval = 30;
    static inline bool OpenLogAI1 = false;
    static inline int32_t DisengageBattleTime1 = 30;
    static inline FixedNum BattleDistance1 = 20;
    static inline int32_t FallingPropTime1 = 24;
    static inline const EntityTemplate *GeneralPrototype = nullptr, *BulletPrototype = nullptr,
                                       *StateDevBulletPrototype = nullptr, *AvatarPrototype = nullptr,
                                       *NpcPrototype = nullptr, *BossPrototype = nullptr,
                                       *PoisonCirclePrototype = nullptr, *MissilePrototype = nullptr,
                                       *TurretPrototype = nullptr;
    static FixedNum GetMaxSpeed(bool isSecond); // per second if isSecond, else per tick
    static FixedNum GetModelLimitY();
    static int32_t UpdateFPS(); // ticks per second
    static int32_t GetDelayChangeFsm();

    static void InitConfig(FrameCore& f);
    static const EntityTemplate* GetPrototype(std::string_view key);
    static const EntityTemplate* GetPrototype(int32_t id); // id: as returned by GetPrototypeId
    static int32_t GetPrototypeId(std::string_view key);
    // Template for a model number of training agents. Simulation thread only.
    static const EntityTemplate* GetAgentPrototype(FrameCore& f, int32_t model);
};

} // namespace sim
