#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/json_record.h"
#include "wire/battle_score.h"

// What the server needs of the client's tables, read from the same files.
namespace server {

struct GameMode {
    int32_t Id = 0;
    bool IsLock = false;
    std::string QueueName;
    std::string MapName; // the scene's
    int32_t PlayerCount = 21;
    int32_t TeamSize = 1;
    int32_t RoomSize = 1; // of a team room
    std::string ModuleType;
    RECORD(GameMode, 0, Id, IsLock, QueueName, MapName, PlayerCount, TeamSize, RoomSize, ModuleType)

    bool HasSides() const { return ModuleType == "Fruit"; }      // two teams, for points
    bool IsForOneLife() const { return ModuleType == "Season"; } // who has died is out
    int People() const;                                          // in a battle, bots among them
};

struct TaskRow {
    int32_t Id = 0, TotalValue = 0;
    std::string Type = "Daily";   // of these each day, of "Season" each season; the others once
    std::string Desc;             // its text: by it we know what counts
    std::vector<int32_t> Rewards; // an item and how many, …
    RECORD(TaskRow, 0, Id, TotalValue, Type, Desc, Rewards)
};
struct StageRow { // for having done so many tasks of a type
    int32_t Id = 0;
    std::string Type;
    int32_t Count = 0, RewardItemId = 0, RewardItemCount = 0;
    RECORD(StageRow, 0, Id, Type, Count, RewardItemId, RewardItemCount)
};
struct AchievementRow { // those of one type share their progress
    int32_t Id = 0, Type = 0, Total = 0, Point = 0;
    std::string DescKey;
    RECORD(AchievementRow, 0, Id, Type, Total, Point, DescKey)
};
struct PointsRow { // a prize for the points of all achievements
    int32_t Id = 0, Total = 0, PrizeId = 0;
    RECORD(PointsRow, 0, Id, Total, PrizeId)
};
struct SeasonRow {
    int32_t Level = 0, TopExp = 0, FreePrizeId = 0, PaidPrizeId = 0;
    int32_t Cost = 0; // in diamonds, for reaching it at once
    RECORD(SeasonRow, 0, Level, TopExp, FreePrizeId, PaidPrizeId, Cost)
};
struct MasteryRow {
    int32_t Id = 0, Score = 0;
    std::string PrizeStr; // {"1001": 5}: the prize for each hero
    RECORD(MasteryRow, 0, Id, Score, PrizeStr)
};
struct MilestoneRow {
    int32_t TotalNum = 0, PrizeId = 0, ModuleId = 0; // stars
    RECORD(MilestoneRow, 0, TotalNum, PrizeId, ModuleId)
};
struct PrizeRow {
    int32_t Id = 0, Num = 0, ItemId = 0;
    RECORD(PrizeRow, 0, Id, Num, ItemId)
};
struct GrowthRow { // what a hero's level costs
    int32_t AvatarId = 0, Level = 0, Coin = 0, Energy = 0;
    RECORD(GrowthRow, 0, AvatarId, Level, Coin, Energy)
};
struct WeaponRow { // a weapon and its skins
    int32_t Id = 0;
    std::vector<int32_t> SkinIds;
    RECORD(WeaponRow, 0, Id, SkinIds)
};
struct EquipmentRow {
    int32_t Id = 0, CostItemId = 0;
    std::vector<int32_t> TopValue; // what its first level costs, the second one, …
    RECORD(EquipmentRow, 0, Id, CostItemId, TopValue)
};
struct ChallengeRow {
    int32_t LevelID = 0;
    std::vector<int32_t> Reward; // an item and how many, …
    RECORD(ChallengeRow, 0, LevelID, Reward)
};
struct GuideRow {
    std::string Key;
    RECORD(GuideRow, 0, Key)
};
struct QueueRow {
    std::string QueueName, RankKey; // the list of the day's best that its battles count for
    RECORD(QueueRow, 0, QueueName, RankKey)
};
struct PriceRow {
    int32_t Id = 0, Value1 = 0, Value2 = 0;
    std::string Type1, Type2 = "None"; // the currencies'
    RECORD(PriceRow, 0, Id, Value1, Value2, Type1, Type2)
};
struct CurrencyRow {
    int32_t Id = 0; // the item's
    std::string Type;
    RECORD(CurrencyRow, 0, Id, Type)
};
struct GoodRow { // on sale
    int32_t Id = 0, ItemId = 0, Num = 1, BonusNum = 0;
    bool IsShow = false;
    int32_t CostId = 0;                 // 0: it is free
    int32_t TopNum = 0;                 // a day; 0: without end
    std::vector<float> Attachments;     // of a pack: an item, how many, the size of its picture, …
    int64_t StartTime = 0, EndTime = 0; // Unix seconds; 0: for good
    RECORD(GoodRow, 0, Id, ItemId, Num, BonusNum, IsShow, CostId, TopNum, Attachments, StartTime, EndTime)
};
struct IdRow { // of what only has to be there
    int32_t Id = 0;
    RECORD(IdRow, 0, Id)
};
struct LevelRow {
    int32_t Level = 0;
    RECORD(LevelRow, 0, Level)
};

struct ItemRow {
    int32_t Id = 0;
    int32_t TId = 0; // which one of its kind
    std::string Type, Source;
    RECORD(ItemRow, 0, Id, TId, Type, Source)
    bool IsGold() const { return Type == "GOLD"; }
    bool IsChest() const { return Type == "CHEST"; }
    bool IsPass() const { return Type == "PASS_PROOF"; } // brings the season's paid prizes
    bool IsOneOfAKind() const;                           // nobody has use for two of them
    bool IsEverybodys() const;                           // of those: it comes from nowhere
};

struct ChestRow {
    int32_t Id = 0, ItemId = 0;
    std::string CoinStr, ExpStr;        // "50-150": so many coins, so much energy
    std::vector<std::string> RateTexts; // "60%", of coins, energy, diamonds, cores, something new
    RECORD(ChestRow, 0, Id, ItemId, CoinStr, ExpStr, RateTexts)
};

struct SkinRow {
    int32_t Id = 0, HeroId = 0;
    RECORD(SkinRow, 0, Id, HeroId)
};

struct ServerTables {
    std::vector<GameMode> Modes;
    std::vector<wire::ModelBattleData> ScoreList;
    std::vector<TaskRow> Tasks;
    std::vector<StageRow> Stages;
    std::vector<AchievementRow> AchievementList;
    std::vector<PointsRow> AchievementRateList;
    std::vector<IdRow> Avatars;
    std::vector<LevelRow> AILevelDatas; // strengths of bots; 0 and 10 aren't for them
    std::vector<ItemRow> Items;
    std::vector<SkinRow> Skins;
    std::vector<ChestRow> Chests;
    int32_t BattleChestId = 0;
    int32_t DailyRefreshHour = 0; // UTC, of the tasks
    bool DailyCanRefresh = false; // whoever has done them all gets them once more
    int32_t Index = 0;            // of the season
    std::vector<SeasonRow> LevelList;
    std::vector<MasteryRow> MasteryList;
    std::vector<MilestoneRow> MilestonesList, SeasonMilestonesList;
    std::vector<PrizeRow> PrizeList;
    std::vector<int32_t> SevenList; // the prizes for coming back
    std::vector<int32_t> MoneyList; // the items that are gold, diamonds, energy, …
    std::vector<GrowthRow> Levels;
    std::vector<WeaponRow> Weapons;
    std::vector<IdRow> PropBoxSkins; // what the fallen can leave behind
    std::vector<IdRow> KillSigns;    // what can stand over them
    std::vector<std::string> SquadIcons;
    std::vector<ChallengeRow> Challenges;
    std::vector<GuideRow> GuideList;
    std::vector<QueueRow> MatchQueues;
    std::vector<EquipmentRow> Equipments;
    bool OpenSquad = false;
    std::string CostType; // of founding one
    int32_t CostValue = 0;
    std::vector<PriceRow> CostList;
    std::vector<CurrencyRow> CostAssetList;
    std::vector<GoodRow> HeroTabList, HeroSkinTabList, WeaponSkinTabList, ChestTabList, ResourceTabList, PackTabList;
    RECORD(ServerTables, 0, Modes, ScoreList, Tasks, Stages, AchievementList, AchievementRateList, Avatars,
           AILevelDatas, Items, Skins, Chests, BattleChestId, DailyRefreshHour, DailyCanRefresh, Index, LevelList,
           MasteryList, MilestonesList, SeasonMilestonesList, PrizeList, SevenList, MoneyList, Levels, Equipments,
           OpenSquad, CostType, CostValue, MatchQueues, KillSigns, SquadIcons, CostList, CostAssetList, HeroTabList,
           HeroSkinTabList, WeaponSkinTabList, ChestTabList, ResourceTabList, PackTabList, GuideList)

    static ServerTables Load();                           // DataError: a table is wrong, or there is no mode
    const GameMode* ModeOf(std::string_view queue) const; // null: no such queue is open
    bool HasHero(int32_t id) const;
    bool HasSkin(int32_t hero, int32_t skin) const; // one of this hero's; the first of each is in no table
    bool HasStrength(int32_t level) const;
    bool HasSquadIcon(int32_t icon) const { return icon >= 0 && size_t(icon) < SquadIcons.size(); }
    bool HasKillSign(int32_t effect) const;
    const ItemRow* ItemOf(int32_t id) const;                           // null: none
    const ItemRow* ItemOf(std::string_view type, int32_t which) const; // the same: "HERO", 1001
    const GrowthRow* LevelOf(int32_t hero, int32_t level) const;       // the same
    // What a battle brings: score and change of mastery.
    std::pair<int32_t, int32_t> Score(int32_t mode, int32_t mastery, int32_t kills, int32_t ticks, int32_t rank) const;
};

} // namespace server
