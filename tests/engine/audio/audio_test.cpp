#include "engine/audio/audio.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "common/content.h"
#include "common/errors.h"
#include "common/json.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/loudness.h"
#include "engine/audio/mixer.h"
#include "engine/audio/sound_file.h"
#include "engine/audio/synth.h"
#include "engine/audio/tune.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

// A loud test tone, unique by its name.
SoundRef Tone(std::string name, float seconds, std::string group = "") {
    std::vector<int16_t> samples(size_t(seconds * SoundRate));
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = int16_t(12000 * std::sin(float(i) * 0.05f));
    return MakeSound(std::move(name), std::move(group), 1, std::move(samples));
}

std::string Bytes(uint32_t value, int count) { // little-endian
    std::string out;
    for (int i = 0; i < count; ++i) out += char(value >> (8 * i));
    return out;
}

struct Mixed {                           // peak values of a mixer's output over some time
    float Left = 0, Right = 0, Step = 0; // Step: the largest difference between two adjacent samples
    explicit Mixed(Mixer& mixer, float seconds) {
        std::vector<float> out(size_t(seconds * SoundRate) * 2);
        mixer.Mix(out.data(), int(out.size() / 2));
        for (size_t i = 0; i < out.size(); i += 2) {
            Left = std::max(Left, std::abs(out[i]));
            Right = std::max(Right, std::abs(out[i + 1]));
            if (i > 0) Step = std::max(Step, std::abs(out[i] - out[i - 2]));
        }
    }
};

struct MixerTest : testing::Test {
    Mixer mixer;
    MixerTest() {
        mixer.SetGroups({{.Name = "Shots", .Voices = 3, .Others = 0.5f},
                         {.Name = "Music", .StepsBackTo = 0.5f},
                         {.Name = "Blasts", .IsImportant = true}});
    }
};

TEST_F(MixerTest, TheQuietestVoiceOfAFullGroupIsDropped) {
    int faint = mixer.Start(Tone("a", 1), "Shots", {.Volume = 0.3f});
    int loud = mixer.Start(Tone("b", 1), "Shots", {.Volume = 0.8f});
    mixer.Start(Tone("c", 1), "Shots", {.Volume = 0.9f});
    EXPECT_EQ(mixer.Start(Tone("d", 1), "Shots", {.Volume = 0.2f}), 0);
    EXPECT_NE(mixer.Start(Tone("e", 1), "Shots", {.Volume = 0.5f}), 0);
    EXPECT_FALSE(mixer.IsPlaying(faint));
    EXPECT_TRUE(mixer.IsPlaying(loud));
    EXPECT_EQ(mixer.VoiceCount(), 3);
    EXPECT_EQ(mixer.Start(Tone("f", 1), "Music", {.Volume = 0.01f}), 0); // inaudible
}

TEST_F(MixerTest, IdenticalSimultaneousSoundsPlayOnce) {
    SoundRef clip = Tone("a", 1);
    EXPECT_NE(mixer.Start(clip, "Shots", {}), 0);
    EXPECT_EQ(mixer.Start(clip, "Shots", {}), 0);
    Mixed(mixer, 0.03f);
    EXPECT_NE(mixer.Start(clip, "Shots", {}), 0);
}

TEST_F(MixerTest, ChangesCauseNoClicks) {
    float usual = Mixed(mixer, 0).Step;
    int voice = mixer.Start(Tone("a", 1), "Music", {});
    usual = Mixed(mixer, 0.1f).Step;
    mixer.Stop(voice);
    int next = mixer.Start(Tone("a", 1), "Music", {});
    EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    mixer.Change(next, {.Volume = 0.1f, .Pan = 1});
    EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    mixer.Change(next, {});
    Mixed(mixer, 0.1f);
    for (bool isPaused : {true, false}) {
        mixer.Pause(next, isPaused);
        EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    }
    for (bool isPaused : {true, false}) {
        mixer.PauseAll(isPaused);
        EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    }
    EXPECT_GT(Mixed(mixer, 0.1f).Left, 0.1f); // it continues after the pause
    for (int i = 0; i < 4; ++i)
        mixer.Start(Tone("shot" + std::to_string(i), 1), "Shots", {.Volume = 0.1f}); // one above the limit of the group
    EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    mixer.SetVolume("", 0, 0);
    EXPECT_LT(Mixed(mixer, 0.1f).Step, 2 * usual);
    EXPECT_LT(Mixed(mixer, 0.1f).Left, 1e-4f);
}

TEST_F(MixerTest, LimitsPeaksAndAttenuatesOtherGroups) {
    for (int i = 0; i < 20; ++i) mixer.Start(Tone("a" + std::to_string(i), 1), "Music", {.Pan = -1});
    Mixed many(mixer, 0.5f);
    EXPECT_LE(many.Left, 0.92f); // limited, not clipped
    EXPECT_GT(many.Left, 0.5f);
    EXPECT_LT(many.Right, 0.1f);

    Mixer other;
    other.SetGroups({{.Name = "Music", .StepsBackTo = 0.25f}, {.Name = "Blasts", .IsImportant = true}});
    other.Start(Tone("music", 5), "Music", {.Pan = -1});
    float alone = Mixed(other, 0.3f).Left;
    other.Start(Tone("blast", 1), "Blasts", {.Pan = 1});
    Mixed(other, 0.3f);
    EXPECT_LT(Mixed(other, 0.3f).Left, alone * 0.5f);
    Mixed(other, 2);
    EXPECT_NEAR(Mixed(other, 0.3f).Left, alone, alone * 0.1f);
}

struct AudioTest : testing::Test {
    Object& object = NewObject("Bell");
    AudioSource& source = object.Add<AudioSource>();
    AudioTest() {
        Audio::SetListener({0, 0, 0}, {1, 0, 0});
        Audio::TakePlayedSounds();
    }
    ~AudioTest() override {
        object.Destroy();
        for (int i = 0; i < 10; ++i) Scene::Step(0.5f);
        Audio::SetVolume("Ambience", 1);
    }
};

TEST_F(AudioTest, ASourcePlaysPausesAndRestarts) {
    source.SetClip(Tone("Short", 0.3f));
    EXPECT_FALSE(source.IsPlaying());
    source.Play();
    Scene::Step(0.2f);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.2f, 0.02f);
    source.Pause();
    Scene::Step(0.5f);
    EXPECT_FALSE(source.IsPlaying());
    source.Resume();
    EXPECT_TRUE(source.IsPlaying());
    Scene::Step(0.05f);
    source.Play(); // restarts
    Scene::Step(0.2f);
    EXPECT_TRUE(source.IsPlaying());
    Scene::Step(0.2f);
    EXPECT_FALSE(source.IsPlaying());

    source.loop = true;
    source.Play();
    for (int i = 0; i < 10; ++i) Scene::Step(0.2f);
    EXPECT_TRUE(source.IsPlaying());
    object.SetActive(false);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, VolumeAndPanFollowThePosition) {
    source.SetClip(Tone("Bell", 1));
    source.spatialBlend = 1;
    source.minDistance = 5;
    struct {
        const char* Name;
        glm::vec3 Place;
        Rolloff Curve;
        float Max, Loudness;
        int Side;
    } cases[] = {
        {"here", {0, 0, 0}, Rolloff::Logarithmic, 500, 1, 0},
        {"near", {0, 0, 4}, Rolloff::Logarithmic, 500, 1, 0},
        {"right", {10, 0, 0}, Rolloff::Logarithmic, 500, 0.5f, 1},
        {"left and far", {-50, 0, 0}, Rolloff::Logarithmic, 500, 0.1f, -1},
        {"falls no longer", {0, 0, 500}, Rolloff::Logarithmic, 50, 0.1f, 0},
        {"line", {0, 0, 30}, Rolloff::Linear, 55, 0.5f, 0},
        {"line's end", {0, 0, 100}, Rolloff::Linear, 55, 0, 0},
        {"curve", {0, 0, 50}, Rolloff::Custom, 100, 0.5f, 0},
    };
    for (auto& each : cases) {
        object.Position = each.Place;
        source.rolloff = each.Curve;
        source.maxDistance = each.Max;
        source.Play();
        auto heard = Audio::TakePlayedSounds();
        ASSERT_EQ(heard.size(), 1u) << each.Name;
        EXPECT_EQ(heard[0].Clip, "Bell");
        EXPECT_NEAR(heard[0].Loudness, each.Loudness, 0.01f) << each.Name;
        EXPECT_EQ(heard[0].IsDropped, each.Loudness == 0) << each.Name;
        EXPECT_EQ((heard[0].Pan > 0.1f) - (heard[0].Pan < -0.1f), each.Side) << each.Name;
        Scene::Step(0.1f);
    }
}

TEST_F(AudioTest, GroupsHaveVolumes) {
    SoundRef clip = Tone("Wind", 1, "Ambience");
    Audio::SetVolume("Ambience", 0.5f);
    Scene::Step(0.1f);
    Audio::Play(clip);
    EXPECT_FLOAT_EQ(Audio::TakePlayedSounds().at(0).Loudness, 0.5f);
}

TEST_F(AudioTest, FadesCanEndASound) {
    source.SetClip(Tone("Long", 5));
    source.Play();
    source.FadeTo(0, 0.4f, true);
    Scene::Step(0.2f);
    EXPECT_NEAR(source.volume, 0.5f, 0.01f);
    EXPECT_TRUE(source.IsPlaying());
    Scene::Step(0.3f);
    EXPECT_FALSE(source.IsPlaying());
}

TEST(Sounds, AreFoundByNameOrKey) {
    ASSERT_TRUE(FindSound("Button"));
    EXPECT_EQ(FindSound("Button"), FindSound("Assets/Res/Audio/UI/Button.wav"));
    EXPECT_EQ(FindSound(""), nullptr);
    EXPECT_EQ(FindSound("NoSuchSound"), nullptr);
}

TEST(Sounds, DecodesSoundFiles) {
    // A WAV file: half a second of a tone, 24 kHz, two channels.
    constexpr uint32_t Count = 12000, Size = Count * 4;
    std::string wav = "RIFF" + Bytes(36 + Size, 4) + "WAVEfmt " + Bytes(16, 4) + Bytes(1, 2) + Bytes(2, 2) +
                      Bytes(24000, 4) + Bytes(96000, 4) + Bytes(4, 2) + Bytes(16, 2) + "data" + Bytes(Size, 4);
    for (uint32_t i = 0; i < Count; ++i) {
        auto sample = uint16_t(int16_t(10000 * std::sin(float(i) * 0.1f)));
        wav += Bytes(sample, 2) + Bytes(0, 2);
    }
    SoundRef clip = ReadSoundFile("Tone", wav);
    EXPECT_EQ(clip->Channels, 2);
    EXPECT_NEAR(clip->Seconds(), 0.5f, 0.01f);
    EXPECT_NEAR(*std::ranges::max_element(clip->Samples), 10000, 300);
    EXPECT_THROW(ReadSoundFile("Text", "this is no sound at all"), common::DataError);
    EXPECT_THROW(ReadSoundFile("Cut", wav.substr(0, 20)), common::DataError);
    for (const uint32_t rate : {10, 400'000'001})
        EXPECT_THROW(ReadSoundFile("Rate", std::string(wav).replace(24, 4, Bytes(rate, 4))), common::DataError) << rate;
}

TEST(Sounds, TheFormatMayChangeWithinAFile) {
    std::string mp3; // silent frames: stereo, mono, and with another sample rate
    for (const char* head : {"\xFF\xFB\x90\x04", "\xFF\xFB\x90\xC4", "\xFF\xFB\x94\xC4"})
        for (int i = 0; i < 50; ++i) mp3 += head + std::string(head[2] == '\x90' ? 413 : 380, '\0');
    SoundRef clip = ReadSoundFile("Changing", mp3);
    EXPECT_EQ(clip->Channels, 2);
    EXPECT_NEAR(clip->Seconds(), 100 * 1152 / 44100.f + 50 * 1152 / 48000.f, 0.25f);
}

TEST(Sounds, RecipesRefuseTimesThatTheyCannotRender) {
    const auto render = [](const char* recipe) {
        const auto json = common::JsonDocument::Parse(recipe, "recipe");
        return RenderSound(ReadSoundRecipe(json.Root())).size();
    };
    EXPECT_EQ(render(R"({"Loop": 60000, "Layers": [{"At": [0, 50000], "Env": [1, 100]}]})"), size_t(SoundRate) * 60);
    for (const char* recipe :
         {R"({"Layers": [{"At": [-50, 0], "Env": [1, 100]}]})", R"({"Layers": [{"At": 1e12, "Env": [1, 100]}]})",
          R"({"Layers": [{"Env": [1, 1e12, -1e12]}]})", R"({"Loop": 20, "Layers": [{"Env": [1, 100]}]})",
          R"({"Echo": [1e12, -3], "Layers": [{"Env": [1, 100]}]})", R"({"Length": 1e12, "Layers": []})",
          R"({"Loop": 1e12, "Layers": []})", R"({"Room": [1e12, -3], "Layers": [{"Env": [1, 100]}]})"})
        EXPECT_THROW(render(recipe), common::DataError) << recipe;
}

TEST(Sounds, TunesRefuseExtremeNumbers) {
    const Instruments instruments{{"Bell", {}}};
    const auto read = [&](const std::string& speed, const std::string& note) {
        const auto json = common::JsonDocument::Parse(R"({"Bpm": )" + speed + R"(, "Key": "D4", "Scale": "Major", )" +
                                                          R"("Tracks": [{"Play": "Bell", "A": ")" + note + "\"}]}",
                                                      "tune");
        Tune(json.Root(), instruments);
    };
    EXPECT_NO_THROW(read("120", "1"));
    EXPECT_THROW(read("1e-9", "1"), common::DataError);
    EXPECT_THROW(read("120", "2000000000"), common::DataError);
}

TEST(Sounds, AllAreRenderedAtTheLoudnessOfTheirGroup) {
    Audio::WaitUntilRendered();
    struct {
        const char* Name;
        float Loudness;
    } cases[] = {{"Pistol", -17}, {"Explosion", -13}, {"Button", -24}, {"Victory", -17}, {"Drink", -25}};
    for (auto& each : cases) {
        SoundRef clip = FindSound(each.Name);
        ASSERT_TRUE(clip && clip->IsReady) << each.Name;
        std::vector<float> samples(clip->Samples.begin(), clip->Samples.end());
        for (float& x : samples) x /= 32768;
        EXPECT_NEAR(LoudnessOf(samples), each.Loudness, 0.3f) << each.Name;
    }
    // All stay below the limit and are as loud as their group and recipe say. Loops are seamless, others start and end
    // in silence.
    const auto file = common::JsonDocument::Load(common::ContentFile("Sounds/Sounds"));
    const common::JsonValue &groups = file.Root().At("Groups"), &recipes = file.Root().At("Sounds");
    for (const SoundRef& clip : Audio::All()) {
        ASSERT_TRUE(clip->IsReady) << clip->Name;
        if (clip->Music) continue;
        ASSERT_GT(clip->Samples.size(), 400u) << clip->Name;
        int peak = 0, jump = 0;
        for (size_t i = 0; i < clip->Samples.size(); ++i) {
            peak = std::max(peak, std::abs(int(clip->Samples[i])));
            if (i) jump = std::max(jump, std::abs(clip->Samples[i] - clip->Samples[i - 1]));
        }
        EXPECT_LT(peak, 0.9f * 32768) << clip->Name;
        const int first = clip->Samples.front(), last = clip->Samples.back();
        if (clip->IsLoop) {
            EXPECT_LE(std::abs(first - last), jump) << clip->Name;
        } else {
            EXPECT_LT(std::abs(first), 0.06f * 32768) << clip->Name;
            EXPECT_LT(std::abs(last), 0.002f * 32768) << clip->Name;
        }
        const common::JsonValue& recipe = recipes.At(clip->Name.substr(0, clip->Name.find(',')));
        const common::JsonValue* db = recipe.Find("Db");
        const double wanted = groups.At(clip->Group).At("Loudness").AsDouble() + (db ? db->AsDouble() : 0);
        std::vector<float> samples(clip->Samples.begin(), clip->Samples.end());
        for (float& x : samples) x /= 32768;
        EXPECT_NEAR(LoudnessOf(samples), wanted, 1) << clip->Name;
    }
    SoundRef music = FindSound("Lobby");
    ASSERT_TRUE(music && music->Music);
    EXPECT_GT(music->Seconds(), 10);
}

} // namespace
} // namespace engine
