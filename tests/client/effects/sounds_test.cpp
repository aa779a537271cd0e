#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <set>

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/hit_effect.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/prop_skin_asset_config.h"
#include "common/content.h"
#include "common/json.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/audio/audio.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/loudness.h"
#include "engine/audio/mixer.h"
#include "engine/audio/spectrum.h"
#include "engine/scene/scene.h"
#include "engine/ui/button.h"
#include "lockstep/session/dispatcher.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/reward_system.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"
#include "tests/client/hud/hud_test.h"
#include "tools/pictures/fingers.h"
#include "wire/player_results.h"

namespace client {
namespace {

// Collects the sounds that templates and tables name.
void Collect(const common::JsonValue& value, const std::string& place, std::map<std::string, std::string>& names) {
    static const std::set<std::string_view> fields = {"m_AudioClip", "audioClip", "sound", "btnAudioRef"};
    if (value.IsText()) {
        if (fields.contains(value.Name()) && !value.AsText().empty()) names.emplace(value.AsText(), place);
    } else if (!value.IsNumber()) {
        for (const common::JsonValue& each : value) Collect(each, place, names);
    }
}

// Collects the sounds that scripts play: PlaySound "NAME".
void CollectFromScripts(std::map<std::string, std::string>& names) {
    for (const auto& entry : std::filesystem::directory_iterator(std::string(SourceContentFolder) + "/LuaScripts")) {
        std::ifstream stream(entry.path());
        constexpr std::string_view call = "PlaySound \"";
        for (std::string line; std::getline(stream, line);)
            if (size_t at = line.find(call); at != line.npos) {
                at += call.size();
                names.emplace(line.substr(at, line.find('"', at) - at), entry.path());
            }
    }
}

TEST(NamedSounds, AllExistAndAllArePlayed) {
    std::map<std::string, std::string> names{{"Assets/Res/Audio/BGM/music_logo.mp3", "the code"}};
    for (const char* name : engine::NamedSound::All()) names.emplace(name, "the code");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SourceContentFolder)) {
        const std::string path = entry.path().string();
        if (entry.path().extension() != ".json" || path.find("/Sounds/") != path.npos) continue;
        if (path.find("/Prefabs/") == path.npos && path.find("/Configs/") == path.npos &&
            path.find("/UI/") == path.npos && path.find("/Views/") == path.npos)
            continue;
        Collect(common::JsonDocument::Load(path).Root(), path, names);
    }
    EXPECT_GT(names.size(), 70u);
    CollectFromScripts(names);
    std::set<std::string> played;
    for (const auto& [name, place] : names) {
        const engine::SoundRef sound = engine::FindSound(name);
        EXPECT_TRUE(sound) << place << ": no sound " << name;
        if (sound) played.insert(sound->Name);
    }
    for (const engine::SoundRef& sound : engine::Audio::All()) // "Rifle, far" belongs to "Rifle"
        EXPECT_TRUE(played.contains(sound->Name.substr(0, sound->Name.find(',')))) << "nothing plays " << sound->Name;
}

// Measurements of what a listener would notice.

TEST(SoundMeasurements, WeaponsSoundDifferent) {
    engine::Audio::WaitUntilRendered();
    // Each shot has three variants: for the shooter, for others, and for those far away.
    std::map<std::string, std::vector<engine::SoundRef>> kinds;
    for (const engine::SoundRef& sound : engine::Audio::All())
        if (sound->Group == "Shots")
            kinds["Shots" + sound->Name.substr(std::min(sound->Name.find(','), sound->Name.size()))].push_back(sound);
    EXPECT_EQ(kinds.size(), 3u);
    for (const auto& [kind, sounds] : kinds)
        for (size_t i = 0; i < sounds.size(); ++i)
            for (size_t k = 0; k < i; ++k)
                EXPECT_GT(engine::Difference(*sounds[i], *sounds[k]), 5)
                    << sounds[i]->Name << " and " << sounds[k]->Name;
}

// Records the output, and what each sound group adds to it.
struct Recording {
    std::vector<float> Stereo;
    engine::SoundParts Groups;
    Recording() {
        engine::Audio::WaitUntilRendered();
        engine::Audio::Record(&Stereo, &Groups);
    }
    ~Recording() { engine::Audio::Record(nullptr); }
    float Loudness(const char* group) { return engine::LoudnessOf(Groups[group], 2); }
    // The fraction of the time in which the limiter reduces the level by more than this many dB.
    float Limited(float db) const {
        constexpr size_t Ahead = 192, Moment = 1920; // samples: the limiter's delay, 20 ms
        std::vector<float> sum(Stereo.size() + Ahead);
        for (const auto& [name, part] : Groups)
            for (size_t i = 0; i < part.size() && i + Ahead < sum.size(); ++i) sum[i + Ahead] += part[i];
        size_t count = 0, moments = Stereo.size() / Moment;
        for (size_t moment = 0; moment < moments; ++moment) {
            double in = 1e-9, out = 1e-9;
            for (size_t i = moment * Moment; i < (moment + 1) * Moment; ++i) {
                in += double(sum[i]) * sum[i];
                out += double(Stereo[i]) * Stereo[i];
            }
            count += 10 * std::log10(in / out) > double(db);
        }
        return float(count) / float(std::max<size_t>(moments, 1));
    }
};

TEST(SoundMeasurements, TenShootersStayClearAndTheOwnShotsAreLoudest) {
    engine::Application app({.Title = "Sounds", .Headless = true});
    engine::Audio::SetListener({0, 0, 0}, {1, 0, 0});
    Recording heard;
    struct {
        const char* Gun;
        float Every, Next;
        glm::vec3 Place;
    } shooters[] = {{"Rifle", 0.13f, 0.1f, {0, 0, 0}},       {"SubmachineGun", 0.08f, 0, {-9, 0, 10}},
                    {"Rifle", 0.13f, 0.02f, {12, 0, 13}},    {"Pistol", 0.27f, 0.1f, {3, 0, 11}},
                    {"Shotgun", 0.8f, 0.3f, {-14, 0, 6}},    {"SubmachineGun", 0.08f, 0.03f, {20, 0, 14}},
                    {"LongRifle", 1.6f, 0.7f, {-12, 0, 55}}, {"Rifle", 0.13f, 0.07f, {-20, 0, 20}},
                    {"Pistol", 0.27f, 0.2f, {15, 0, -30}},   {"Shotgun", 0.8f, 0.8f, {3, 0, -27}}};
    for (float now = 0; now < 4; now += 0.01f) {
        for (auto& each : shooters)
            if (now >= each.Next) {
                each.Next += each.Every;
                const bool isOwn = &each == shooters;
                isOwn ? engine::Audio::Play(each.Gun) : engine::Audio::PlayAt(each.Gun, each.Place);
            }
        engine::Audio::Step(0.01f);
    }
    EXPECT_GT(heard.Loudness("Shots, own"), heard.Loudness("Shots") + 4);
    EXPECT_LT(heard.Limited(1), 0.1f);
    EXPECT_LT(heard.Limited(6), 0.001f);
    EXPECT_LT(std::abs(*std::ranges::max_element(heard.Stereo, {}, [](float x) { return std::abs(x); })), 0.95f);
}

TEST(SoundMeasurements, MusicPausesInTheBackgroundAndRepeats) {
    engine::Application app({.Title = "Sounds", .Headless = true});
    Recording heard;
    auto& source = engine::NewObject("Box").Add<engine::AudioSource>();
    source.loop = true;
    source.SetClip(engine::FindSound("Battle"));
    for (int i = 0; i < 100; ++i) { // more than the mixer has voices
        source.Play();
        app.Frame(0.02);
    }
    source.SetTime(source.Clip()->Seconds() - 0.1f);
    for (const uint32_t what : {SDL_APP_WILLENTERBACKGROUND, SDL_APP_DIDENTERFOREGROUND}) {
        SDL_Event event{};
        event.type = what;
        SDL_PushEvent(&event);
        app.Frame(0.25);
        heard.Stereo.clear();
        for (int i = 0; i < 20; ++i) app.Frame(0.1);
        EXPECT_EQ(*std::ranges::max_element(heard.Stereo) > 0.01f, what == SDL_APP_DIDENTERFOREGROUND);
    }
}

// Battles of bots, as the followed player hears them. Not each battle has every sound: that depends on the balance.
TEST(NamedSounds, BattlesPlayThem) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Sounds", .Headless = true});
    std::set<std::string> unheard{"HitWall",     "HitBody",    "HitTaken", "HitGiven",     "Death",
                                  "PickUp",      "BoxOpening", "BoxOpens", "Steps",        "Throw",
                                  "Barge",       "Fade",       "Mend",     "SignalRocket", "SmokeTrick",
                                  "BattleStart", "Waiting",    "Battle",   "CircleShrinks"};
    for (int seed = 2; seed < 8 && !unheard.empty(); ++seed) {
        app.Frame(0); // deletes the last battle's objects
        OfflineBattleScene battle({.Seed = seed, .Steered = false});
        engine::Audio::TakePlayedSounds();
        Recording recording;
        std::map<std::string, int> heard;
        // Measured in ticks: the number of frames spent on loading depends on the machine.
        while (VorlanTools::GetFrameVerified() && VorlanTools::GetFrameVerified()->Number() < 30 * 150) {
            app.Frame(1 / 30.);
            for (const auto& sound : engine::Audio::TakePlayedSounds())
                heard[sound.Clip.substr(0, sound.Clip.find(','))] += 1;
        }
        for (const auto& [name, count] : heard) unheard.erase(name);
        EXPECT_LE(heard["CircleShrinks"], 2) << "once each time";
        const int shots =
            heard["Pistol"] + heard["Rifle"] + heard["Shotgun"] + heard["SubmachineGun"] + heard["LongRifle"];
        EXPECT_GT(shots, 50);
        struct {
            const char* Group;
            float Min, Max; // LUFS, of its loudest 400 ms
        } groups[] = {{"Shots, own", -19, -11},   {"Shots", -32, -15},      {"Hits, own", -22, -10},
                      {"Steps, own", -32, -24},   {"Music, own", -29, -20}, {"Alarms, own", -20, -13},
                      {"Ambience, own", -44, -30}};
        for (const auto& each : groups) {
            const float loudness = recording.Loudness(each.Group);
            if (std::getenv("LIST_SOUNDS")) std::printf("%5.1f %s\n", double(loudness), each.Group);
            EXPECT_GT(loudness, each.Min) << each.Group;
            EXPECT_LT(loudness, each.Max) << each.Group;
        }
        EXPECT_LT(recording.Limited(3), 0.01f);
        if (std::getenv("LIST_SOUNDS"))
            for (const auto& [name, count] : heard) std::printf("%5d %s\n", count, name.c_str());
    }
    EXPECT_TRUE(unheard.empty()) << *unheard.begin();
}

// The sounds since the last call: their loudness, by name. Those of distant bots are left out.
std::map<std::string, std::vector<float>> TakeLoudness() {
    std::map<std::string, std::vector<float>> loud;
    for (const auto& each : engine::Audio::TakePlayedSounds())
        if (each.Distance < 70) loud[each.Clip].push_back(each.Loudness);
    return loud;
}

// Each event sounds once, from its place.
TEST_F(BattleTest, HeroesAndBulletsAreHeardFromTheirPlaces) {
    std::vector<lockstep::EntityHandle> foes;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foes.push_back(entity);
    std::map<std::string, std::vector<float>> loud;
    const auto listen = [&] { loud = TakeLoudness(); };
    const int32_t bullet = PropSkinAssetConfig::GetPropSkinAssetData(1200).bulletId;
    HitEffect::PreloadHitEffectAsync(bullet, 4);
    using lockstep::EntityHandle, lockstep::SimEventDispatcher::Deliver;
    const struct {
        const char* Sound;
        std::function<void(EntityHandle)> Happens;
    } cases[] = {{"PickUp",
                  [](EntityHandle who) {
                      sim::EventSelectProp pick;
                      pick.Entity = who;
                      pick.PropId = 12001;
                      Deliver(pick);
                  }},
                 {"HitArmour",
                  [](EntityHandle who) {
                      sim::EventAvatarPropertyChange blow;
                      blow.Target = who;
                      blow.Type = sim::RecoverType::BaseArmor;
                      blow.Val = -10;
                      Deliver(blow);
                  }},
                 {"HitWall",
                  [&](EntityHandle who) {
                      HitEffect::Create(bullet, ToScene(Frame().Get<lockstep::Pose3D>(who).Position), true, {});
                  }},
                 {"Throw",
                  [](EntityHandle who) {
                      sim::EventTriggerThrow toss;
                      toss.Entity = who;
                      toss.PropId = 21001;
                      Deliver(toss);
                  }},
                 {"Emote",
                  [](EntityHandle who) {
                      sim::EventOnMsg emote;
                      emote.Entity = who;
                      emote.Value = 1;
                      Deliver(emote);
                  }},
                 {"PoisonTaken",
                  [](EntityHandle who) {
                      sim::EventEffectEvent effect;
                      effect.Entity = who;
                      effect.EffectInst.EffectId = 5015;
                      effect.FollowType = 1;
                      effect.EventType = sim::EffectEventType::Auto;
                      Deliver(effect);
                  }},
                 {"Revived", [&](EntityHandle who) { sim::OnTreatedEvent::ExecuteEvent(Frame(), who, 2); }}};
    std::map<std::string, float> before;
    for (const float away : {0.f, 14.f, 60.f}) {
        SCOPED_TRACE(away);
        const EntityHandle who = away > 0 ? foes[0] : self;
        for (const auto& each : cases) {
            const auto at = Frame().Get<lockstep::Pose3D>(self).Position + ToSim(glm::vec3(away, 0, 0));
            if (away > 0) sim::TransformUtils::SetPosition(Frame(), who, at);
            Play(10);
            listen();
            each.Happens(who);
            Play(6);
            listen();
            ASSERT_EQ(loud[each.Sound].size(), 1u) << each.Sound;
            if (away > 0) {
                EXPECT_LT(loud[each.Sound][0], 0.7f * before[each.Sound]) << each.Sound;
            }
            before[each.Sound] = loud[each.Sound][0];
        }
    }

    listen();
    for (int i = 0; i < 300; ++i) Play(1);
    listen();
    EXPECT_GT(loud["Steps"].size(), 10u);
    EXPECT_LT(loud["Steps"].size(), 100u) << "each sound has two steps, and must not overlap the next";

    for (const lockstep::EntityHandle killer : {foes[1], self}) { // only the player's kills have a sound
        const lockstep::EntityHandle victim = killer == self ? foes[2] : foes[0];
        Frame().Get<sim::Damageable>(victim).InvincibleTime = 0;
        sim::CombatUtils::ReceiveDamage(Frame(), victim, {sim::HarmSource::Weapon, 99999, false, {}, killer}, 0, 0,
                                        true);
        Play(3);
        listen();
        EXPECT_EQ(loud["Kill"].size(), killer == self ? 1u : 0u);
    }

    lockstep::EntityHandle monster;
    for (auto [entity, npc] : Frame().All<sim::Npc>()) monster = entity;
    ASSERT_TRUE(monster);
    const auto beside = Frame().Get<lockstep::Pose3D>(self).Position + ToSim(glm::vec3(2, 0, 0));
    sim::TransformUtils::SetPosition(Frame(), monster, beside);
    Play(10);
    sim::CombatUtils::ReceiveDamage(Frame(), monster, {sim::HarmSource::Weapon, 99999, false, {}, self}, 0, 0, true);
    Play(60);
    listen();
    EXPECT_EQ(loud["MonsterFalls"].size(), 1u);

    // Without bullets, the gun clicks about three times a second while the trigger is held.
    Frame().Get<sim::Knapsack>(self).BulletBagVal = 0;
    Frame().Get<sim::WeaponContainer>(self).Default.BulletNum = 0;
    engine::Audio::WaitUntilRendered();
    engine::Input::SetUsesTouch(true);
    for (const uint32_t what : {SDL_FINGERDOWN, SDL_FINGERUP}) {
        tools::Touch(what, 1, {1136, 580});
        Play(60);
    }
    engine::Input::SetUsesTouch(false);
    listen();
    EXPECT_NEAR(double(loud["PistolEmpty"].size()), 6, 1);
}

// Calls for help and the loss of a teammate only sound for the team. Single players are defeated at once.
TEST_F(ModeTest, KnockDownsAreHeard) {
    for (const int mode : {1, 2}) {
        SCOPED_TRACE(mode);
        Begin(mode);
        lockstep::EntityHandle mate, foe;
        for (auto [entity, squad] : Frame().All<sim::SquadFlag>())
            if (entity != self) (squad->Flag == sim::SquadUtils::Flag(Frame(), self) ? mate : foe) = entity;
        for (const lockstep::EntityHandle victim : {foe, mate, self}) {
            if (!victim) continue;
            const auto beside = Frame().Get<lockstep::Pose3D>(self).Position + ToSim(glm::vec3(3, 0, 0));
            if (victim != self) sim::TransformUtils::SetPosition(Frame(), victim, beside);
            Play(10);
            TakeLoudness();
            Strike(victim);
            Play(10);
            auto loud = TakeLoudness();
            EXPECT_EQ(loud["KnockedDown"].size(), mode == 2 ? 1u : 0u);
            EXPECT_EQ(loud["MateDown"].size(), victim == mate ? 1u : 0u);
            if (mode == 2) Strike(victim);
            Play(10);
            loud = TakeLoudness();
            EXPECT_EQ(loud["MateLost"].size(), victim == mate ? 1u : 0u);
        }
        battle.reset();
    }
}

TEST_F(ModeTest, FruitIsHeardWhenItIsPickedAndDelivered) {
    Begin(4);
    for (auto [entity, agent] : Frame().All<sim::AIAgent>()) // nobody else picks fruit
        if (entity != self) agent->AIType = sim::AvatarAIType::Training;
    Play(200); // picking is banned at first
    const bool isRed = sim::SquadUtils::Flag(Frame(), self) % 2;
    const std::pair<const char*, const char*> places[] = {{"Apple bush", "Fruit"},
                                                          {isRed ? "Red basket" : "Blue basket", "FruitSettled"}};
    for (const auto& [place, sound] : places) {
        const engine::Object* there = engine::Scene::Find(place);
        ASSERT_TRUE(there) << place;
        TakeLoudness();
        sim::TransformUtils::SetPosition(Frame(), self, ToSim(there->WorldPosition()));
        Play(50);
        EXPECT_EQ(TakeLoudness()[sound].size(), 1u) << sound;
    }
    Frame().UpdateResultData();
    EXPECT_GT(wire::PlayerResultOf(Frame(), self).PickNum, 0) << "players are paid for it";
}

TEST_F(ModeTest, ABountyIsAnnounced) {
    Begin(3);
    TakeLoudness();
    Frame().Get<sim::KdaRecord>(self).CurrData.RewardScore = 4;
    Frame().Get<sim::RewardInfo>(Frame().Global()->PoisonCircleEntity).FirstScore = 4;
    sim::RewardSystem::CheckBounty(Frame());
    Play(5);
    EXPECT_EQ(TakeLoudness()["Bounty"].size(), 1u);
}

TEST_F(BattleTest, TheMusicChangesWhenThreeSquadsAreLeft) {
    int32_t left = 6; // squads
    TakeLoudness();
    for (auto [entity, avatar] : Frame().All<sim::Avatar>()) {
        if (entity == self) continue;
        EXPECT_FALSE(TakeLoudness().contains("LastMinute")) << left;
        Frame().Get<sim::Damageable>(entity).InvincibleTime = 0;
        sim::CombatUtils::ReceiveDamage(Frame(), entity, {sim::HarmSource::Weapon, 99999, false, {}, self}, 0, 0, true);
        Play(40);
        if (--left == 3) break;
    }
    EXPECT_EQ(TakeLoudness()["LastMinute"].size(), 1u);
    Frame().UpdateResultData();
    EXPECT_EQ(wire::PlayerResultOf(Frame(), self).KillNum, 3);
}

} // namespace
} // namespace client
