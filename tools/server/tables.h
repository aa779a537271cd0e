#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/json_record.h"

// What the server needs of the client's tables, read from the same files.
namespace tools {

struct GameMode {
    int32_t Id = 0;
    bool IsLock = false;
    std::string QueueName;
    std::string MapName; // the scene's
    int32_t PlayerCount = 21;
    int32_t TeamSize = 1;
    std::string ModuleType;
    RECORD(GameMode, 0, Id, IsLock, QueueName, MapName, PlayerCount, TeamSize, ModuleType)

    bool HasSides() const { return ModuleType == "Fruit"; } // even teams fight odd ones
    int People() const { return PlayerCount < 21 ? PlayerCount : 21; }
};

struct MasteryBand {
    int32_t MaxScore = 0, Value = 0;
    RECORD(MasteryBand, 0, MaxScore, Value)
};
struct ScoreTable {
    int32_t Id = 0; // of the mode
    float KillFactor = 0, TimeFactor = 0;
    std::string RankScore; // "100,60,…", from rank 1 on
    int32_t MinMasteryValue = 0;
    std::vector<MasteryBand> MasteryList;
    RECORD(ScoreTable, 0, Id, KillFactor, TimeFactor, RankScore, MinMasteryValue, MasteryList)
};
struct TaskRow {
    int32_t Id = 0, TotalValue = 0;
    RECORD(TaskRow, 0, Id, TotalValue)
};
struct HeroRow {
    int32_t Id = 0;
    RECORD(HeroRow, 0, Id)
};
struct LevelRow {
    int32_t Level = 0;
    RECORD(LevelRow, 0, Level)
};

struct ItemRow {
    int32_t Id = 0;
    std::string Type;
    RECORD(ItemRow, 0, Id, Type)
    static constexpr const char *Gold = "GOLD", *Chest = "CHEST";
    bool IsLook() const { // what one can look like, or say
        for (const char* type : {"SKIN", "WEAPON_SKIN", "PICTURE", "FRAME", "EMOJI"})
            if (Type == type) return true;
        return false;
    }
};

struct SkinRow {
    int32_t Id = 0, HeroId = 0;
    RECORD(SkinRow, 0, Id, HeroId)
};

struct ServerTables {
    std::vector<GameMode> Modes;
    std::vector<ScoreTable> ScoreList;
    std::vector<TaskRow> Tasks;
    std::vector<HeroRow> Avatars;
    std::vector<LevelRow> AILevelDatas; // strengths of bots; 0 and 10 aren't for them
    std::vector<ItemRow> Items;
    std::vector<SkinRow> Skins;
    int32_t BattleChestId = 0;
    RECORD(ServerTables, 0, Modes, ScoreList, Tasks, Avatars, AILevelDatas, Items, Skins, BattleChestId)

    static ServerTables Load();                           // DataError: a table is wrong, or there is no mode
    const GameMode* ModeOf(std::string_view queue) const; // null: no such queue is open
    bool HasHero(int32_t id) const;
    bool HasSkin(int32_t hero, int32_t skin) const; // one of this hero's; the first of each is in no table
    bool HasStrength(int32_t level) const;
    // What a battle brings: score and change of mastery.
    std::pair<int32_t, int32_t> Score(int32_t mode, int32_t mastery, int32_t kills, int32_t ticks, int32_t rank) const;
};

std::vector<int32_t> ParseInts(std::string_view text); // "1,2,3"

} // namespace tools
