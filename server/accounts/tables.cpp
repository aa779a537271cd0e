#include "server/accounts/tables.h"

#include <algorithm>
#include <filesystem>

#include "common/content.h"
#include "common/errors.h"
#include "sim/model/input.h"

namespace server {

template <class T>
static void Read(const char* name, T& table) {
    const std::string file = common::ContentFile(name);
    if (!std::filesystem::exists(file)) return;
    auto document = common::JsonDocument::Load(file);
    common::ExpandNames(document);
    common::ReadJson(document.Root(), table);
}
struct WeaponTable {
    std::vector<WeaponRow> Skins;
    std::vector<IdRow> PropBoxSkins;
    RECORD(WeaponTable, 0, Skins, PropBoxSkins)
};

struct ChallengeTable {
    std::vector<ChallengeRow> Levels;
    RECORD(ChallengeTable, 0, Levels)
};
struct VersionTable {
    int32_t version = 1;
    RECORD(VersionTable, 0, version)
};

ServerTables ServerTables::Load() {
    ServerTables tables;
    for (const char* name :
         {"Packages/Configs/GameModeAssetConfig", "Packages/Configs/TaskAssetConfig",
          "Packages/Configs/ChestAssetConfig", "Packages/Configs/ItemConfig", "Packages/Configs/SkinAssetConfig",
          "Packages/Configs/SeasonAssetConfig", "Packages/Configs/LobbyAssetConfig", "Packages/Configs/PrizeConfig",
          "Packages/Configs/AvatarLevelAssetConfig", "Packages/Configs/StoreAssetConfig",
          "Packages/Configs/EquipmentAssetConfig", "Packages/Configs/MatchQueueConfig",
          "Packages/Configs/SquadAssetConfig", "Packages/Configs/EffectAssetConfig",
          "Packages/Configs/GuideAssetConfig", "DB/Combat/Invariant/AvatarConfig", "DB/Combat/Invariant/AILevelConfig"})
        Read(name, tables); // each file fills the lists that it contains
    WeaponTable weapons;
    Read("Packages/Configs/Props/PropSkinAssetConfig", weapons);
    tables.Weapons = std::move(weapons.Skins);
    tables.PropBoxSkins = std::move(weapons.PropBoxSkins);
    ChallengeTable challenges;
    Read("Packages/Configs/ChallengeLevelConfig", challenges);
    tables.Challenges = std::move(challenges.Levels);
    if (tables.Modes.empty() || tables.Avatars.empty())
        throw common::DataError("The content has no game modes or no heroes.");
    return tables;
}

int32_t ServerTables::ContentVersion() {
    VersionTable table;
    Read("BaseConfig", table);
    return table.version;
}

int GameMode::TotalPlayers() const { return std::min(PlayerCount, sim::Input::MAX_COUNT); }

const GameMode* ServerTables::ModeOf(std::string_view queue) const {
    auto found = std::ranges::find_if(Modes, [&](const GameMode& m) { return !m.IsLock && m.QueueName == queue; });
    return found == Modes.end() || queue.empty() ? nullptr : &*found;
}
bool ServerTables::HasHero(int32_t id) const {
    return std::ranges::any_of(Avatars, [id](const IdRow& hero) { return hero.Id == id; });
}
bool ServerTables::HasSkin(int32_t hero, int32_t skin) const {
    auto isMatch = [=](const SkinRow& row) { return row.Id == skin && row.HeroId == hero; };
    return HasHero(hero) && (skin == hero * 100 + 1 || std::ranges::any_of(Skins, isMatch));
}
bool ServerTables::HasStrength(int32_t level) const {
    return std::ranges::any_of(AILevelDatas, [level](const LevelRow& row) { return row.Level == level; });
}
bool ServerTables::HasKillSign(int32_t effect) const { return std::ranges::count(KillSigns, effect, &IdRow::Id) > 0; }
bool ServerTables::IsSeasonTask(int32_t id) const {
    return std::ranges::any_of(Tasks, [id](const TaskRow& row) { return row.Id == id && row.Type == "Season"; });
}

bool ItemRow::IsUnique() const {
    for (const char* type : {"HERO", "SKIN", "WEAPON_SKIN", "PICTURE", "FRAME", "EMOJI", "PASS_PROOF"})
        if (Type == type) return true;
    return false;
}
bool ItemRow::IsOwnedByAll() const { return IsUnique() && (Source.empty() || Source == "None"); }
const ItemRow* ServerTables::ItemOf(int32_t id) const {
    auto found = std::ranges::find(Items, id, &ItemRow::Id);
    return found == Items.end() ? nullptr : &*found;
}
const ItemRow* ServerTables::ItemOf(std::string_view type, int32_t which) const {
    auto found = std::ranges::find_if(Items, [=](const ItemRow& row) { return row.TId == which && row.Type == type; });
    return found == Items.end() ? nullptr : &*found;
}
const GrowthRow* ServerTables::LevelOf(int32_t hero, int32_t level) const {
    auto found =
        std::ranges::find_if(Levels, [=](const GrowthRow& row) { return row.AvatarId == hero && row.Level == level; });
    return found == Levels.end() ? nullptr : &*found;
}

std::pair<int32_t, int32_t> ServerTables::Score(int32_t mode, int32_t mastery, int32_t kills, int32_t ticks,
                                                int32_t rank) const {
    auto table = std::ranges::find(ScoreList, mode, &wire::ModelBattleData::id);
    return table == ScoreList.end() ? std::pair(0, 0) : table->Score(mastery, kills, ticks, rank);
}

} // namespace server
