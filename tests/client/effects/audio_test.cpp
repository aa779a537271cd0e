#include "engine/audio/audio.h"

#include <gtest/gtest.h>

#include "client/bridge/entity_view_base.h"
#include "client/effects/audio_manager.h"
#include "client/effects/handheld_manager.h"
#include "client/effects/preload_controller.h"
#include "client/framework/animation_extend.h"
#include "client/tables/prop_asset_config.h"
#include "common/content.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "sim/bots/ai_preload.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/events.h"
#include "sim/setup/offline_battle.h"
#include "tests/content_folder.h"

using namespace client;

namespace {

engine::SoundRef Tone(const char* name, float seconds) {
    return engine::MakeSound(name, "Shots", 1, std::vector<int16_t>(size_t(seconds * engine::SoundRate), 9000));
}

struct Sounds : testing::Test {
    AudioManager& Player = AudioManager::Instance();
    engine::Ref<engine::Object> Box = &engine::NewObject("Box");
    AudioSourceInfo& Info = Box->Add<AudioSourceInfo>();
    int Ended = 0;

    Sounds() {
        Info.SetAudioClip(Tone("Bang", 0.2f), 0.5f);
        engine::Audio::TakePlayedSounds();
    }
    ~Sounds() override {
        if (Box) Box->Destroy();
        Player.StopBGM();
        Player.SetMusicVolume(1);
        Player.SetSoundVolume(1);
        Wait(0.05f);
    }
    static void Wait(float seconds) {
        for (; seconds > 0; seconds -= 0.02f) engine::Scene::Step(0.02f);
    }
    auto End() {
        return [this] { ++Ended; };
    }
};

TEST_F(Sounds, HaveOneVoiceEachAndReportTheirEnd) {
    EXPECT_EQ(Player.PlaySound(Info, End()), 0);
    Player.PlaySound(Info);
    EXPECT_EQ(engine::Audio::TakePlayedSounds().size(), 2u);
    size_t voices = GlobalGameObject().Children().size();
    Box->SetActive(false); // the sound continues
    Wait(0.1f);
    EXPECT_TRUE(Info.IsPlaying);
    EXPECT_EQ(Ended, 0);
    Wait(0.3f);
    EXPECT_FALSE(Info.IsPlaying);
    EXPECT_EQ(Ended, 1);
    Info.m_Loop = true;
    Player.PlaySound(Info, End());
    Wait(0.5f);
    EXPECT_EQ(Ended, 1);
    EXPECT_EQ(GlobalGameObject().Children().size(), voices); // reuses the voice
    Box->Destroy();
    Wait(0.05f);
    EXPECT_EQ(Ended, 2);
}

TEST_F(Sounds, FollowTheVolumeSetting) {
    auto loudness = [this] {
        Player.StopSound(Info);
        engine::Audio::TakePlayedSounds();
        Player.PlaySound(Info);
        return engine::Audio::TakePlayedSounds().at(0).Loudness;
    };
    EXPECT_FLOAT_EQ(loudness(), 0.5f);
    Player.SetSoundVolume(0.5f);
    EXPECT_FLOAT_EQ(loudness(), 0.25f);
    Player.SetSoundVolume(0);
    EXPECT_FLOAT_EQ(loudness(), 0);
}

TEST_F(Sounds, SoundsForAnotherPlayerAreNotPlayed) {
    Box->Add<EntityViewBase>().EntityHandle = lockstep::EntityHandle{7, 1};
    Info.m_AudioPlayFlags = AudioPlayFlags::Self;
    EXPECT_EQ(Player.PlaySound(Info, End()), 1);
    EXPECT_EQ(Ended, 1);
    Info.m_AudioPlayFlags = AudioPlayFlags::All;
    EXPECT_EQ(Player.PlaySound(Info), 0);
}

TEST_F(Sounds, APooledModelsSoundsFollowItsCurrentOwner) {
    engine::Object &first = engine::NewObject("First"), &second = engine::NewObject("Second");
    engine::Object& model = engine::NewObject("Model", &first);
    auto& steps = model.Add<AudioSourceInfo>();
    EntityViewBase &one = first.Add<EntityViewBase>(), &other = second.Add<EntityViewBase>();
    EXPECT_EQ(steps.AudioSource(), &one);
    model.SetActive(false);
    model.SetParent(&second);
    model.SetActive(true);
    EXPECT_EQ(steps.AudioSource(), &other);
    first.Destroy();
    second.Destroy();
}

TEST_F(Sounds, NewMusicReplacesTheOld) {
    Info.PlayEnd = End();
    Player.PlayBGM(Info);
    Player.SetMusicVolume(0.5f);
    EXPECT_TRUE(Info.IsPlaying);
    engine::Audio::TakePlayedSounds();
    Player.PlayBGM("Battle", false);
    EXPECT_EQ(Ended, 1);
    EXPECT_FALSE(Info.IsPlaying);
    std::vector<engine::Audio::PlayedSound> heard = engine::Audio::TakePlayedSounds();
    ASSERT_EQ(heard.size(), 1u);
    EXPECT_EQ(heard[0].Group, "Music");
    EXPECT_FLOAT_EQ(heard[0].Loudness, 0.5f);
}

TEST_F(Sounds, APanelsMusicEndsWithItAndThePreviousOneResumes) {
    engine::Object& panel = engine::NewObject("Panel", Box.Get());
    auto& its = panel.Add<AudioSourceInfo>();
    its.SetAudioClip(Tone("Waltz", 5), 1);
    Player.PlayBGM(Info);
    Player.PlayBGM(its);
    EXPECT_TRUE(its.IsPlaying && !Info.IsPlaying);
    panel.SetActive(false);
    Wait(0.05f);
    EXPECT_TRUE(Info.IsPlaying && !its.IsPlaying);
    Box->SetActive(false); // as between two scenes
    Wait(0.05f);
    EXPECT_TRUE(Info.IsPlaying);
}

TEST_F(Sounds, PlayWheneverTheirObjectIsShown) {
    engine::Object& shown = engine::NewObject("Shown", Box.Get());
    shown.SetActive(false);
    auto& info = shown.Add<AudioSourceInfo>();
    info.SetAudioClip(Tone("Pop", 0.1f), 1);
    info.m_PlayOnShow = info.m_PlayOnAwake = true;
    for (int i = 0; i < 2; ++i) {
        shown.SetActive(true);
        Wait(0.2f);
        shown.SetActive(false);
    }
    EXPECT_EQ(engine::Audio::TakePlayedSounds().size(), 2u);
}

// --- Vibration, animation clips, preloading

struct Felt : engine::Device::Vibration {
    std::string& Log;
    explicit Felt(std::string& log) : Log(log) {}
    void Vibrate() override { Log += "v "; }
    void Play(engine::Haptic pattern) override { Log += std::to_string(int(pattern)) + " "; }
    void Pulse(float amplitude, float frequency) override { Log += common::Format("{0}/{1} ", amplitude, frequency); }
};

TEST(Vibration, PlaysPatternsAndPulses) {
    std::string felt;
    engine::Device::SetVibration(std::make_unique<Felt>(felt));
    HandheldManager& hand = HandheldManager::Instance();
    engine::Scene::Step(0.1f);
    hand.Haptic(sim::VibrateType::Simple);
    hand.Haptic(sim::VibrateType::HeavyImpact);
    hand.Haptic(sim::VibrateType::Success); // too soon
    EXPECT_EQ(std::exchange(felt, ""), "6 ");
    hand.Vibrate(1.2f);
    for (int i = 0; i < 200; ++i) engine::Scene::Step(0.02f);
    EXPECT_EQ(std::exchange(felt, ""), "v v v ");
    HandheldManager::OpenHandheld = false;
    hand.Haptic(sim::VibrateType::HeavyImpact);
    hand.Vibrate(0.5f);
    engine::Scene::Step(0.1f);
    HandheldManager::OpenHandheld = true;
    EXPECT_EQ(felt, "");
    sim::EventTriggerVibration others;
    others.Entity = {99, 1};
    lockstep::SimEventDispatcher::Deliver(others);
    EXPECT_EQ(felt, "");
    engine::Device::SetVibration(nullptr);
}

TEST(Clips, StartAtAnyTimeAndReportTheirEnd) {
    engine::Object& box = engine::NewObject("Box");
    auto& anim = box.Add<engine::Animation>();
    auto clip = std::make_shared<engine::AnimationClip>();
    clip->length = 1;
    clip->tracks = {{"", "Position", {{0, 0, 0, 0}, {1, 10, 0, 0}}, engine::KeyShape::Straight, {}}};
    clip->Prepare();
    anim.AddClip(clip, "Go");
    std::string heard;
    AnimationExtend::GotoAndPlay(anim, "None", 0, [&] { heard += "none "; });
    AnimationExtend::GotoAndPlay(anim, "Go", 0.5f, [&] { heard += "first "; });
    AnimationExtend::GotoAndPlay(anim, "Go", 0.5f, [&] { heard += "second "; });
    EXPECT_EQ(clip->events.size(), 1u);
    engine::Scene::Step(0.25f);
    EXPECT_NEAR(box.Position.x, 7.5f, 0.01f);
    engine::Scene::Step(0.3f);
    EXPECT_EQ(heard, "second ");
    AnimationExtend::GotoAndStop(anim, "Go", 0.2f);
    for (int i = 0; i < 9; ++i) engine::Scene::Step(0.3f);
    EXPECT_NEAR(box.Position.x, 2, 0.01f);
    box.Destroy();
    engine::Scene::Step(0);
}

TEST(Preloading, FillsThePoolsOnceAndLoadsTheBotsAssets) {
    std::string before = common::ContentFolder();
    common::SetContentFolder(SourceContentFolder);
    std::string asked;
    auto ask = [&](const char* what) {
        return [&asked, what](int32_t id, int32_t count) { asked += common::Format("{0}{1}x{2} ", what, id, count); };
    };
    PreloadController::Pools() = {ask("b"), ask("h"), ask("o")};
    PropAssetConfig props;
    props.bullets.resize(2);
    props.bullets[0].id = 5;
    props.bullets[0].bulletEffect.Path = props.bullets[0].outEffect.Path = "Bullet";
    PropAssetConfig::SetInstance(props);
    const bool isFirst = sim::SdGraphConfig::Count == 0; // else an earlier battle has loaded the graphs
    PreloadController::Instance().PreloadAll();
    PreloadController::Instance().PreloadAll();
    EXPECT_EQ(asked, "b5x4 o5x4 ");
    EXPECT_FALSE(sim::AICoreSystem::AssetObjectCache.empty());
    PreloadController::Pools() = {};
    PropAssetConfig::Clear();
    PreloadController::Instance().Destroy(); // waits for the graphs
    engine::Scene::Step(0);
    for (const auto& asset : sim::SharedAssets()->All()) {
        const auto* graph = dynamic_cast<const sim::SdGraph*>(asset.get());
        EXPECT_TRUE(!graph || !isFirst || graph->CopiesInBytes() > 0) << asset->Path;
    }
    common::SetContentFolder(before);
}

} // namespace
