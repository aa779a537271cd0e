#pragma once
#include "client/tables/table.h"
#include "sim/model/prop_type.h"

namespace client {

struct MonsterVoice {
    int32_t id = 0;
    SoundAsset sound;
    RECORD(MonsterVoice, 0, id, sound)
};
struct PickSound {
    sim::PropType type = sim::PropType::Any;
    SoundAsset sound;
    RECORD(PickSound, 0, type, sound)
};

// What happens in a battle, and how it sounds. What weapons, effects and things on the map play by themselves stands in
// their templates.
class BattleSoundConfig : public ClientTable<BattleSoundConfig> {
  public:
    // Harm to others, to oneself, and what bullets meet.
    SoundAsset hitGiven, hitTaken, poisonTaken, armourBreaks;
    SoundAsset bulletMeetsWall, bulletMeetsWood, bulletMeetsBody, bulletMeetsArmour;
    // Ends and returns: anybody's, one's own, a mate's, a foe's. Kills: since the last revival.
    SoundAsset death, killed, mateLost, knockedDown, mateDown, foeDown, revived, rebirth;
    std::vector<SoundAsset> kills;
    // Things.
    std::vector<PickSound> picks;
    SoundAsset pickOther, throws, thrownLands, flight, propFalls, propLands;
    // Heroes and monsters that move. One hears what a monster thinks of the player when it comes near.
    SoundAsset stepOnGrass, stepOnStone, stepOnDirt, stepOnWood, bossSteps, abilityReady, door;
    float stepLength = 1.7f, monsterStepLength = 1.2f, monsterRange = 10; // units
    std::vector<MonsterVoice> monsters;
    SoundAsset bossComes, monsterFalls, bossFalls;
    // The course of the battle.
    SoundAsset start, countdown, countdownEnds, circleShrinks, fewLeft, victory, defeat;
    SoundAsset bounty, fruit, fruitSettled, tip, progress; // of single modes
    RECORD(BattleSoundConfig, 0, hitGiven, hitTaken, poisonTaken, armourBreaks, bulletMeetsWall, bulletMeetsWood,
           bulletMeetsBody, bulletMeetsArmour, death, killed, mateLost, knockedDown, mateDown, foeDown, revived,
           rebirth, kills, picks, pickOther, throws, thrownLands, flight, propFalls, propLands, stepOnGrass,
           stepOnStone, stepOnDirt, stepOnWood, bossSteps, abilityReady, door, stepLength, monsterStepLength,
           monsterRange, monsters, bossComes, monsterFalls, bossFalls, start, countdown, countdownEnds, circleShrinks,
           fewLeft, victory, defeat, bounty, fruit, fruitSettled, tip, progress)
    static constexpr const char* Path = "Assets/Packages/Configs/BattleSoundConfig.asset";

    const SoundAsset& GetPick(sim::PropType type) const;
    const SoundAsset& GetKill(int32_t number) const;  // the last one from there on
    const SoundAsset* FindVoice(int32_t npcId) const; // null: it has none
};

} // namespace client
