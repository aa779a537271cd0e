#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <set>

#include "client/framework/vorlan_tools.h"
#include "client/screens/offline_battle.h"
#include "client/tables/prop_skin_asset_config.h"
#include "common/content.h"
#include "common/json.h"
#include "engine/app/application.h"
#include "engine/audio/audio.h"
#include "engine/ui/button.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

namespace client {
namespace {

// The settings of templates and tables that name a sound.
void Collect(const common::JsonValue& value, const std::string& place, std::map<std::string, std::string>& names) {
    static const std::set<std::string_view> fields = {"m_AudioClip", "audioClip", "audio",  "sound", "btnAudioRef",
                                                      "waiting",     "battle",    "ending", "over"};
    if (value.IsText()) {
        if (fields.contains(value.Name()) && !value.AsText().empty()) names.emplace(value.AsText(), place);
    } else if (!value.IsNumber()) {
        for (const common::JsonValue& each : value) Collect(each, place, names);
    }
}

// What scripts play: PlaySound "NAME".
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
    EXPECT_GT(names.size(), 100u);
    CollectFromScripts(names);
    std::set<std::string> played;
    for (const auto& [name, place] : names) {
        const engine::SoundRef sound = engine::FindSound(name);
        EXPECT_TRUE(sound) << place << ": no sound " << name;
        if (sound) played.insert(sound->Name);
    }
    for (const engine::SoundRef& sound : engine::Audio::All()) // "Rifle, far" is the rifle
        EXPECT_TRUE(played.contains(sound->Name.substr(0, sound->Name.find(',')))) << "nothing plays " << sound->Name;
}

// A whole battle of bots, as the followed one hears it.
TEST(NamedSounds, ABattleRaisesThem) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Sounds", .Headless = true});
    OfflineBattleScene battle({.Steered = false});
    engine::Audio::TakeHeard();
    std::map<std::string, int> heard;
    for (int i = 0; i < 30 * 150; ++i) {
        app.Frame(1 / 30.);
        for (const auto& sound : engine::Audio::TakeHeard()) heard[sound.Clip.substr(0, sound.Clip.find(','))] += 1;
    }
    for (const char* name : {"BattleStart", "CountdownTick", "CountdownLast", "HitGiven", "HitBody", "HitWall", "Death",
                             "PickWeapon", "BoxOpening", "BoxOpens", "StepStone", "Waiting", "Battle"})
        EXPECT_GT(heard[name], 0) << name;
    const int shots = heard["Pistol"] + heard["Rifle"] + heard["Shotgun"] + heard["SubmachineGun"] + heard["LongRifle"];
    EXPECT_GT(shots, 50);
    if (std::getenv("LIST_SOUNDS"))
        for (const auto& [name, count] : heard) std::printf("%5d %s\n", count, name.c_str());
}

} // namespace
} // namespace client
