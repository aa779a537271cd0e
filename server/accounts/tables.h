#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/json_record.h"
#include "wire/battle_score.h"
#include "wire/season.h"

// The tables that the server reads, from the same content files as the client.
namespace server {

struct GameMode {
    int32_t Id = 0;
    bool IsLock = false;
    std::string QueueName;
    std::string MapName; // of the scene
    int32_t PlayerCount = 21;
    int32_t TeamSize = 1;
    int32_t RoomSize = 1; // places in a team room
    std::string ModuleType;
    RECORD(GameMode, 0, Id, IsLock, QueueName, MapName, PlayerCount, TeamSize, RoomSize, ModuleType)

    bool HasSides() const { return ModuleType == "Fruit"; }      // two teams play for points
    bool IsForOneLife() const { return ModuleType == "Season"; } // no respawns
    int TotalPlayers() const;                                    // players in a battle, bots included
};

struct TaskRow {
    int32_t Id = 0, TotalValue = 0;
    // "Daily": renewed each day; "Season": each season; others only once.
    std::string Type = "Daily";
    std::string Desc;             // text id; its beginning determines what counts as progress
    std::vector<int32_t> Rewards; // item id, count, ...
    RECORD(TaskRow, 0, Id, TotalValue, Type, Desc, Rewards)
};
struct StageRow { // reward for completing Count tasks of a type
    int32_t Id = 0;
    std::string Type;
    int32_t Count = 0, RewardItemId = 0, RewardItemCount = 0;
    RECORD(StageRow, 0, Id, Type, Count, RewardItemId, RewardItemCount)
};
struct AchievementRow { // rows of the same type share their progress
    int32_t Id = 0, Type = 0, Total = 0, Point = 0;
    std::string DescKey;
    RECORD(AchievementRow, 0, Id, Type, Total, Point, DescKey)
};
struct PointsRow { // reward for the achievement points reached in total
    int32_t Id = 0, Total = 0, PrizeId = 0;
    RECORD(PointsRow, 0, Id, Total, PrizeId)
};
struct SeasonRow {
    int32_t Level = 0, TopExp = 0, FreePrizeId = 0, PaidPrizeId = 0;
    int32_t Cost = 0; // diamonds to buy this level
    RECORD(SeasonRow, 0, Level, TopExp, FreePrizeId, PaidPrizeId, Cost)
};
struct MasteryRow {
    int32_t Id = 0, Score = 0;
    std::string PrizeStr; // JSON, prize id by hero id: {"1001": 5}
    RECORD(MasteryRow, 0, Id, Score, PrizeStr)
};
struct MilestoneRow {
    int32_t TotalNum = 0, PrizeId = 0, ModuleId = 0; // TotalNum: stars
    RECORD(MilestoneRow, 0, TotalNum, PrizeId, ModuleId)
};
struct PrizeRow {
    int32_t Id = 0, Num = 0, ItemId = 0;
    RECORD(PrizeRow, 0, Id, Num, ItemId)
};
struct GrowthRow { // price of a hero's level
    int32_t AvatarId = 0, Level = 0, Coin = 0, Energy = 0;
    RECORD(GrowthRow, 0, AvatarId, Level, Coin, Energy)
};
struct WeaponRow {
    int32_t Id = 0;
    std::vector<int32_t> SkinIds;
    RECORD(WeaponRow, 0, Id, SkinIds)
};
struct EquipmentRow {
    int32_t Id = 0, CostItemId = 0;
    std::vector<int32_t> TopValue; // price of each level
    RECORD(EquipmentRow, 0, Id, CostItemId, TopValue)
};
struct ChallengeRow {
    int32_t LevelID = 0;
    std::vector<int32_t> Reward; // item id, count, ...
    RECORD(ChallengeRow, 0, LevelID, Reward)
};
struct GuideRow {
    std::string Key;
    RECORD(GuideRow, 0, Key)
};
struct QueueRow {
    std::string QueueName, RankKey; // RankKey: the ranking list that the queue's battles count for
    RECORD(QueueRow, 0, QueueName, RankKey)
};
struct PriceRow {
    int32_t Id = 0, Value1 = 0, Value2 = 0;
    std::string Type1, Type2 = "None"; // currencies
    RECORD(PriceRow, 0, Id, Value1, Value2, Type1, Type2)
};
struct CurrencyRow {
    int32_t Id = 0; // item id
    std::string Type;
    RECORD(CurrencyRow, 0, Id, Type)
};
struct OfferRow { // an offer in the store
    int32_t Id = 0, ItemId = 0, Num = 1, BonusNum = 0;
    bool IsShow = false;
    int32_t CostId = 0;                 // 0: free
    int32_t TopNum = 0;                 // purchases a day; 0: unlimited
    std::vector<float> Attachments;     // for packs: item id, count, picture size, ...
    int64_t StartTime = 0, EndTime = 0; // Unix seconds; 0: unlimited
    RECORD(OfferRow, 0, Id, ItemId, Num, BonusNum, IsShow, CostId, TopNum, Attachments, StartTime, EndTime)
};
struct IdRow { // a row of which only the id matters here
    int32_t Id = 0;
    RECORD(IdRow, 0, Id)
};
struct LevelRow {
    int32_t Level = 0;
    RECORD(LevelRow, 0, Level)
};

struct ItemRow {
    int32_t Id = 0;
    int32_t TId = 0; // id within its type, such as the hero's
    std::string Type, Source;
    RECORD(ItemRow, 0, Id, TId, Type, Source)
    bool IsGold() const { return Type == "GOLD"; }
    bool IsChest() const { return Type == "CHEST"; }
    bool IsPass() const { return Type == "PASS_PROOF"; } // unlocks the season's paid prizes
    bool IsUnique() const;                               // a player can own only one
    bool IsOwnedByAll() const;                           // all players own it from the start
};

struct ChestRow {
    int32_t Id = 0, ItemId = 0;
    std::string CoinStr, ExpStr;        // "50-150": range of coins, of energy
    std::vector<std::string> RateTexts; // chances ("60%") of coins, energy, diamonds, cores, and a new item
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
    std::vector<LevelRow> AILevelDatas; // strength levels of bots
    std::vector<ItemRow> Items;
    std::vector<SkinRow> Skins;
    std::vector<ChestRow> Chests;
    int32_t BattleChestId = 0;
    int32_t DailyRefreshHour = 0;       // UTC hour at which a new day of tasks begins
    bool DailyCanRefresh = false;       // players who have done all daily tasks may get new ones once a day
    int64_t StartTime = 0, EndTime = 0; // of the first season, see wire::Season
    std::vector<SeasonRow> LevelList;
    std::vector<MasteryRow> MasteryList;
    std::vector<MilestoneRow> MilestonesList, SeasonMilestonesList;
    std::vector<PrizeRow> PrizeList;
    std::vector<int32_t> SevenList; // prize ids of the daily gifts
    std::vector<int32_t> MoneyList; // item ids of the currencies: gold, diamonds, energy, ...
    std::vector<GrowthRow> Levels;
    std::vector<WeaponRow> Weapons;
    std::vector<IdRow> PropBoxSkins; // skins of the box left behind at death
    std::vector<IdRow> KillSigns;    // effects shown over defeated players
    std::vector<std::string> SquadIcons;
    std::vector<ChallengeRow> Challenges;
    std::vector<GuideRow> GuideList;
    std::vector<QueueRow> MatchQueues;
    std::vector<EquipmentRow> Equipments;
    bool OpenSquad = false;
    std::string CostType; // price of founding a squad
    int32_t CostValue = 0;
    std::vector<PriceRow> CostList;
    std::vector<CurrencyRow> CostAssetList;
    std::vector<OfferRow> HeroTabList, HeroSkinTabList, WeaponSkinTabList, ChestTabList, ResourceTabList, PackTabList;
    RECORD(ServerTables, 0, Modes, ScoreList, Tasks, Stages, AchievementList, AchievementRateList, Avatars,
           AILevelDatas, Items, Skins, Chests, BattleChestId, DailyRefreshHour, DailyCanRefresh, StartTime, EndTime,
           LevelList, MasteryList, MilestonesList, SeasonMilestonesList, PrizeList, SevenList, MoneyList, Levels,
           Equipments, OpenSquad, CostType, CostValue, MatchQueues, KillSigns, SquadIcons, CostList, CostAssetList,
           HeroTabList, HeroSkinTabList, WeaponSkinTabList, ChestTabList, ResourceTabList, PackTabList, GuideList)

    static ServerTables Load();      // DataError: a table is invalid, or there are no modes
    static int32_t ContentVersion(); // what games with the same content send when they search; see BaseConfig
    const GameMode* ModeOf(std::string_view queue) const; // null: unknown or locked
    bool HasHero(int32_t id) const;
    // Whether this skin belongs to this hero; a hero's first skin is in no table.
    bool HasSkin(int32_t hero, int32_t skin) const;
    bool HasStrength(int32_t level) const;
    bool HasSquadIcon(int32_t icon) const { return icon >= 0 && size_t(icon) < SquadIcons.size(); }
    bool HasKillSign(int32_t effect) const;
    bool IsSeasonTask(int32_t id) const;
    wire::Season SeasonAt(int64_t now) const { return wire::Season{0, StartTime, EndTime}.At(now); }
    const ItemRow* ItemOf(int32_t id) const;                           // null: unknown
    const ItemRow* ItemOf(std::string_view type, int32_t which) const; // "HERO", 1001; null: unknown
    const GrowthRow* LevelOf(int32_t hero, int32_t level) const;       // null: unknown
    // A battle's score and change of mastery.
    std::pair<int32_t, int32_t> Score(int32_t mode, int32_t mastery, int32_t kills, int32_t ticks, int32_t rank) const;
};

} // namespace server
