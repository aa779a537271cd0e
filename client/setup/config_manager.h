#pragma once
#include <functional>

#include "client/framework/singleton.h"
#include "common/lasting.h"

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

// Loads the client's tables in sets.
class ConfigManager : public Framework::Singleton<ConfigManager> {
  public:
    using Callback = std::function<void()>;

    void EnterLoginConfigInit(Callback callback); // all 28 that the login needs, then the callback, once
    void EnterLobbyConfigInit(Callback callback); // the 5 of the lobby
    // The next EnterLoginConfigInit reads its tables anew: new assets have come.
    static void HotUpdateDoneClearConfig();
    static inline auto& IsDoneHotUpdate = common::PerGame<bool>();

    // Null until their set is there.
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
