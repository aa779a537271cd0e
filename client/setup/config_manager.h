#pragma once
#include <functional>

#include "client/framework/singleton.h"
#include "common/lifetimes.h"

namespace client {

class AbilityAssetConfig;
class AvatarAssetConfig;
class BattleAssetConfig;
class BuffAssetConfig;
class ChestAssetConfig;
class EffectAssetConfig;
class GameAssetConfig;
class HeadAssetConfig;
class IconAssetConfig;
class ItemDisplayAssetConfig;
class MultilingualAssetConfig;
class NewbieAssetConfig;
class PrizeConfig;
class PropAssetConfig;
class SkinAssetConfig;
class TaskAssetConfig;
class TeamAssetConfig;

// Loads the client's tables in groups.
class ConfigManager : public Framework::Singleton<ConfigManager> {
  public:
    using Callback = std::function<void()>;

    void EnterLoginConfigInit(Callback callback); // loads the 28 tables needed for the login, then calls back once
    void EnterLobbyConfigInit(Callback callback); // loads the 5 tables of the lobby
    // After a content update: the next EnterLoginConfigInit reloads the tables.
    static void HotUpdateDoneClearConfig();
    static inline auto& IsDoneHotUpdate = common::PerGame<bool>();

    // Null until their group is loaded.
    GameAssetConfig* Game = nullptr;
    MultilingualAssetConfig* Multilingual = nullptr;
    AvatarAssetConfig* Avatar = nullptr;
    HeadAssetConfig* Head = nullptr;
    BuffAssetConfig* Buff = nullptr;
    PropAssetConfig* Prop = nullptr;
    BattleAssetConfig* Battle = nullptr;
    AbilityAssetConfig* Ability = nullptr;
    ChestAssetConfig* Chest = nullptr;
    EffectAssetConfig* Effect = nullptr;
    ItemDisplayAssetConfig* ItemDisplay = nullptr;
    IconAssetConfig* Icon = nullptr;
    TaskAssetConfig* Task = nullptr;
    NewbieAssetConfig* Newbie = nullptr;
    SkinAssetConfig* Skin = nullptr;
    TeamAssetConfig* Team = nullptr;
    PrizeConfig* Prize = nullptr;
};

} // namespace client
