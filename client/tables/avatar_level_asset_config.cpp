#include "client/tables/avatar_level_asset_config.h"

#include <algorithm>

#include "client/tables/table_load.h"
#include "sim/tables/arguments.h"
#include "sim/tables/avatar_level_config.h"

namespace client {
CLIENT_TABLE(AvatarLevelAssetConfig)

namespace {

using Row = AvatarLevelAssetData;

struct HeroLevels {
    common::OrderedMap<int32_t, AvatarLevelAssetConfig::Rows> OfHero, WithSkill, WithOtherSkill;
    common::OrderedMap<int32_t, RowIndex<int32_t, Row>> ByLevel;
    common::OrderedMap<int32_t, int32_t> MaxLevel;
    void Build(AvatarLevelAssetConfig& table) {
        for (const Row& row : table.levels) {
            OfHero.GetOrAdd(row.avatarId).push_back(&row);
            ByLevel.GetOrAdd(row.avatarId).Add(row.level, row, "AvatarLevelAssetConfig.levels.level");
            if (row.skillId > 0) WithSkill.GetOrAdd(row.avatarId).push_back(&row);
            if (row.otherSkillId > 0) WithOtherSkill.GetOrAdd(row.avatarId).push_back(&row);
            int32_t& highest = MaxLevel.GetOrAdd(row.avatarId);
            highest = std::max(highest, row.level);
        }
    }
};
const HeroLevels& AllHeroLevels() { return IndexOf<HeroLevels, AvatarLevelAssetConfig>(); }

struct BattleLevels {
    common::OrderedMap<int32_t, RowIndex<int32_t, sim::AvatarLevelData>> OfHero;
    void Build(AvatarLevelAssetConfig& table) {
        for (const sim::AvatarLevelData& row : SimTable<sim::AvatarLevelConfig>(table.battleAsset).Levels)
            OfHero.GetOrAdd(row.AvatarId).Add(row.Level, row, "AvatarLevelConfig.Levels.Level");
    }
};
struct Skills {
    RowIndex<int32_t, AvatarLevelSkillAssetData> ById;
    void Build(AvatarLevelAssetConfig& table) {
        ById.Fill(table.skillList, &AvatarLevelSkillAssetData::id, "AvatarLevelAssetConfig.skillList.id");
    }
};
struct HeroAppendices {
    RowIndex<int32_t, AvatarLevelAppendixAssetData> ById;
    void Build(AvatarLevelAssetConfig& table) {
        ById.Fill(table.appendixList, &AvatarLevelAppendixAssetData::id, "AvatarLevelAssetConfig.appendixList.id");
    }
};

template <class T>
const T& Of(const common::OrderedMap<int32_t, T>& heroes, int32_t avatarId, std::string_view field) {
    if (const T* found = heroes.TryGet(avatarId)) return *found;
    throw common::KeyNotFoundError(common::Format("{0}: there is no {1}", field, avatarId));
}
const auto& InBattle(int32_t avatarId) {
    return Of(IndexOf<BattleLevels, AvatarLevelAssetConfig>().OfHero, avatarId, "AvatarLevelConfig.Levels.AvatarId");
}
constexpr std::string_view HeroField = "AvatarLevelAssetConfig.levels.avatarId";

bool HasNextLevel(int32_t avatarId, int32_t level) {
    return level > 0 && level < AvatarLevelAssetConfig::GetMaxLevel(avatarId);
}

} // namespace

const AvatarLevelAssetConfig::Rows& AvatarLevelAssetConfig::GetList(int32_t avatarId) {
    return Of(AllHeroLevels().OfHero, avatarId, HeroField);
}
const AvatarLevelAssetConfig::Rows& AvatarLevelAssetConfig::GetSkillList(int32_t avatarId) {
    return Of(AllHeroLevels().WithSkill, avatarId, HeroField);
}
const AvatarLevelAssetConfig::Rows& AvatarLevelAssetConfig::GetOtherSkillList(int32_t avatarId) {
    return Of(AllHeroLevels().WithOtherSkill, avatarId, HeroField);
}
int32_t AvatarLevelAssetConfig::GetMaxLevel(int32_t avatarId) {
    return Of(AllHeroLevels().MaxLevel, avatarId, HeroField);
}
const Row& AvatarLevelAssetConfig::GetData(int32_t avatarId, int32_t level) {
    return Of(AllHeroLevels().ByLevel, avatarId, HeroField).Get(level);
}

const sim::AvatarLevelData& AvatarLevelAssetConfig::GetBattleData(int32_t avatarId, int32_t level) {
    return InBattle(avatarId).Get(level);
}
sim::AvatarLevelData AvatarLevelAssetConfig::GetBattleValueData(int32_t avatarId, int32_t level) {
    sim::AvatarLevelData sum;
    for (auto [rowLevel, row] : InBattle(avatarId)) {
        if (rowLevel > level) continue;
        sum.Health += row->Health;
        sum.ReplyHealth += row->ReplyHealth;
        for (const sim::WeaponLevelData& weapon : row->WeaponLevels) {
            auto known = std::ranges::find(sum.WeaponLevels, weapon.Ilk, &sim::WeaponLevelData::Ilk);
            if (known == sum.WeaponLevels.end())
                sum.WeaponLevels.push_back(weapon);
            else
                known->Ratio += weapon.Ratio;
        }
    }
    return sum;
}
sim::AvatarLevelData AvatarLevelAssetConfig::GetBattleMaxValueData(int32_t avatarId) {
    return GetBattleValueData(avatarId, GetMaxLevel(avatarId));
}

const AvatarLevelSkillAssetData& AvatarLevelAssetConfig::GetSkillData(int32_t skillId) {
    return IndexOf<Skills, AvatarLevelAssetConfig>().ById.Get(skillId);
}
const AvatarLevelAppendixAssetData& AvatarLevelAssetConfig::GetAppendixData(int32_t appendixId) {
    return IndexOf<HeroAppendices, AvatarLevelAssetConfig>().ById.Get(appendixId);
}
std::vector<int32_t> AvatarLevelAssetConfig::GetNextLevelChangeSkillIds(int32_t avatarId, int32_t level) {
    std::vector<int32_t> changed;
    if (!HasNextLevel(avatarId, level)) return changed;
    for (const Row* row : GetList(avatarId)) {
        if (row->level > level) continue;
        for (int32_t skill : {row->skillId, row->otherSkillId}) {
            if (skill <= 0) continue;
            for (int32_t appendix : GetSkillData(skill).appendixIds)
                if (GetAppendixData(appendix).ChangeValue(level, level + 1) >= 1) changed.push_back(skill);
        }
    }
    return changed;
}
std::vector<int32_t> AvatarLevelAssetConfig::GetNextLevelUnlockSkillIds(int32_t avatarId, int32_t level) {
    std::vector<int32_t> unlocked;
    if (!HasNextLevel(avatarId, level)) return unlocked;
    const Row& row = GetData(avatarId, level + 1);
    for (int32_t skill : {row.skillId, row.otherSkillId})
        if (skill > 0) unlocked.push_back(skill);
    return unlocked;
}

} // namespace client
