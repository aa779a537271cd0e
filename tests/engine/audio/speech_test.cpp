#include "engine/audio/speech.h"

#include <gtest/gtest.h>
#include <opus.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <random>
#include <utility>

#include "engine/audio/audio.h"
#include "engine/audio/speech_decoder.h"
#include "engine/audio/speech_encoder.h"
#include "engine/scene/scene.h"

// Speech on its way from the microphone to the loudspeaker of another player.
namespace engine {
namespace {

constexpr int Rate = SpeechEncoder::Rate, Block = SpeechEncoder::Block;
using Samples = std::vector<float>;
using Packets = std::vector<Speech::Packet>;

// Syllables of changing vowels and pitch, with a pause after each six.
Samples Speak(float seconds) {
    constexpr float Vowels[][3] = {{730, 1090, 2440}, {270, 2290, 3010}, {300, 870, 2240}, {530, 1840, 2480}};
    Samples out(size_t(seconds * Rate));
    float phase = 0, last[3] = {}, lastButOne[3] = {};
    for (size_t i = 0; i < out.size(); ++i) {
        const float t = float(i) / Rate;
        const int syllable = int(t * 5);
        phase += 120 * (1 + 0.2f * std::sin(t * 4)) / Rate;
        const float pulse = phase >= 1 ? 1.f : 0;
        phase -= pulse;
        float sum = 0;
        for (size_t k = 0; k < 3; ++k) { // a resonance of the mouth
            const float turn = 1.94f * std::cos(6.2832f * Vowels[syllable % 4][k] / Rate);
            const float now = pulse + turn * last[k] - 0.94f * lastButOne[k];
            lastButOne[k] = std::exchange(last[k], now);
            sum += now / float(1 + k);
        }
        if (syllable % 8 < 6) out[i] = 0.1f * sum * std::sin(3.1416f * std::fmod(t * 5, 1.f));
    }
    return out;
}

Packets Encode(SpeechEncoder& encoder, const Samples& recorded) {
    Packets packets;
    for (size_t at = 0; at + Block <= recorded.size(); at += Block) {
        int16_t block[Block];
        for (size_t i = 0; i < Block; ++i) block[i] = int16_t(32767 * std::clamp(recorded[at + i], -1.f, 1.f));
        encoder.Encode(block);
        for (auto& packet : encoder.TakePackets()) packets.push_back(std::move(packet));
    }
    return packets;
}

Samples Loudness(const Samples& samples, int rate) { // of each 20 ms, in dB above silence
    Samples out;
    for (size_t at = 0, block = size_t(rate) / 50; at + block <= samples.size(); at += block) {
        float power = 0;
        for (size_t i = at; i < at + block; ++i) power += samples[i] * samples[i];
        out.push_back(std::max(0.f, 50 + 10 * std::log10(power / float(block) + 1e-9f)));
    }
    return out;
}

struct Match {
    double Likeness = 0; // correlation of the loudness over time; 1: the same
    int Delay = 0;       // ms
};
Match Compare(const Samples& said, const Samples& heard, float fromSeconds) {
    const Samples a = Loudness(said, Rate), b = Loudness(heard, SoundRate);
    const size_t from = size_t(fromSeconds * 50);
    Match best;
    for (size_t delay = 0; delay < 25; ++delay) {
        double count = 0, x = 0, y = 0, xx = 0, yy = 0, xy = 0;
        for (size_t i = from; i < a.size() && i + delay < b.size(); ++i, ++count) {
            x += a[i];
            y += b[i + delay];
            xx += a[i] * a[i];
            yy += b[i + delay] * b[i + delay];
            xy += a[i] * b[i + delay];
        }
        const double spread = std::sqrt((xx - x * x / count) * (yy - y * y / count));
        const double likeness = (xy - x * y / count) / (spread + 1e-9);
        if (likeness > best.Likeness) best = {likeness, int(delay) * 20};
    }
    return best;
}

TEST(Speech, IsHeardOverABadNetwork) {
    const Samples said = Speak(12);
    SpeechEncoder encoder;
    const Packets packets = Encode(encoder, said);
    struct {
        const char* Name;
        float Lost;      // part of the packets
        int Jitter;      // ms
        int Stall = 0;   // ms for which no packet arrives, after which all do at once
        int Restart = 0; // added to the numbers from then on
        int Garbage = 0; // random packets between two good ones, for 5 s
        int Pause = 0;   // ms for which nothing is played
        double Likeness = 0.9;
        int MaxDelay = 160; // ms
    } cases[] = {
        {.Name = "good", .Lost = 0, .Jitter = 0, .Likeness = 0.95, .MaxDelay = 100},
        {.Name = "mobile", .Lost = 0.1f, .Jitter = 60, .Likeness = 0.95},
        {.Name = "poor", .Lost = 0.2f, .Jitter = 60, .Likeness = 0.93},
        {.Name = "stalled", .Lost = 0, .Jitter = 20, .Stall = 400, .MaxDelay = 300},
        {.Name = "the speaker restarts the game", .Lost = 0, .Jitter = 20, .Restart = -250},
        {.Name = "the microphone was closed", .Lost = 0, .Jitter = 20, .Restart = 100'000},
        {.Name = "the game was in the background", .Lost = 0, .Jitter = 20, .Pause = 3000},
        {.Name = "altered game", .Lost = 0, .Jitter = 20, .Garbage = 3},
    };
    for (const auto& each : cases) {
        std::mt19937 random(1);
        std::multimap<int, Speech::Packet> network; // by arrival in ms
        for (Speech::Packet packet : packets) {
            int at = int(packet.Number) * 20 + 20 + int(random() % unsigned(each.Jitter + 1));
            if (at > 5000 && at < 5000 + each.Stall) at = 5000 + each.Stall;
            if (at > 5000) packet.Number += uint32_t(each.Restart);
            if (float(random() % 1000) < 1000 * each.Lost) continue;
            if (random() % 20 == 0) network.emplace(at + 5, packet); // twice
            network.emplace(at, std::move(packet));
            for (int i = 0; at < 5000 && i < each.Garbage; ++i) {
                Speech::Packet garbage{uint32_t(random()) >> random() % 32, std::vector<uint8_t>(random() % 500)};
                for (uint8_t& byte : garbage.Opus) byte = uint8_t(random());
                network.emplace(at, std::move(garbage));
            }
        }
        SpeechDecoder decoder;
        Samples heard;
        for (int ms = 0; ms < 12000; ms += 10) {
            for (; !network.empty() && network.begin()->first <= ms; network.erase(network.begin()))
                decoder.Add(network.begin()->second.Number, network.begin()->second.Opus);
            float stereo[2 * SoundRate / 100] = {};
            if (ms < 3000 || ms >= 3000 + each.Pause) decoder.Mix(stereo, SoundRate / 100, 1);
            for (size_t i = 0; i < std::size(stereo); i += 2) heard.push_back(stereo[i]);
        }
        EXPECT_LE(*std::ranges::max_element(heard), 1) << each.Name;
        const Match match = Compare(said, heard, 7);
        EXPECT_GT(match.Likeness, each.Likeness) << each.Name;
        EXPECT_LE(match.Delay, each.MaxDelay) << each.Name;
    }
}

// The game levels the speech that it sends, but others could send anything.
TEST(Speech, AlteredGamesCantHurtThePlayersEars) {
    int error = 0;
    OpusEncoder* encoder = opus_encoder_create(SoundRate, 1, OPUS_APPLICATION_AUDIO, &error);
    SpeechDecoder decoder;
    double power = 0; // in the second second; about 0.001 for speech
    for (uint32_t number = 0; number < 100; ++number) {
        constexpr int Frames = SoundRate / 50;
        float loudest[Frames], stereo[2 * Frames] = {};
        for (int i = 0; i < Frames; ++i) loudest[i] = i / 24 % 2 == 0 ? 1 : -1;
        uint8_t opus[Speech::MaxPacket];
        const int size = opus_encode_float(encoder, loudest, Frames, opus, int(std::size(opus)));
        decoder.Add(number, {opus, size_t(size)});
        decoder.Mix(stereo, Frames, 1);
        if (number >= 50) power += std::inner_product(stereo, std::end(stereo), stereo, 0.) / (50 * 2 * Frames);
    }
    opus_encoder_destroy(encoder);
    EXPECT_LT(power, 0.006);
}

TEST(Speech, TheLoudspeakersEchoIsRemoved) {
    // A battle's noise, which the microphone hears 80 ms later. In the sixth second the microphone is opened again,
    // with another delay. From the tenth second on the player speaks, too.
    Samples recorded(16 * Rate), played;
    const Samples said = Speak(6);
    std::ranges::copy(said, recorded.begin() + 10 * Rate);
    std::mt19937 random(1);
    float noise = 0, shot = 0;
    for (size_t i = 0; i < recorded.size(); ++i) {
        if (random() % (Rate / 4) == 0) shot = 1;
        shot *= 0.9994f;
        noise += ((float(random() % 2001) / 1000 - 1) * shot - noise) * 0.4f;
        for (int k = 0; k < 6; ++k) played.push_back(noise * 0.5f);
        const size_t heard = i + (i < 6 * Rate ? 80 : 84) * Rate / 1000;
        if (heard < recorded.size()) recorded[heard] += noise * 0.3f;
    }
    SpeechEncoder encoder;
    Packets packets;
    for (size_t at = 0; at < recorded.size(); at += Block) {
        if (at == 0 || at == 6 * Rate) encoder.Restart();
        encoder.AddPlayed(&played[at * 6], 3 * Block);
        for (auto& packet : Encode(encoder, {recorded.begin() + long(at), recorded.begin() + long(at) + Block}))
            packets.push_back(std::move(packet));
    }
    const auto count = [&](float from, float to) { // in seconds
        return std::ranges::count_if(
            packets, [&](auto& packet) { return float(packet.Number) >= from * 50 && float(packet.Number) < to * 50; });
    };
    EXPECT_LT(count(4, 6.5f) + count(8, 10), 15) << "the echo is sent";
    EXPECT_GT(count(10, 16), 200) << "speech isn't sent";
}

TEST(Speech, OthersAreHeardWithoutAMicrophone) {
    SpeechEncoder encoder;
    const Packets packets = Encode(encoder, Speak(1));
    Audio::Play(MakeSound("Nothing", "", 1, std::vector<int16_t>(1)));
    Speech::Start([](const Packets&) { ADD_FAILURE() << "there is no microphone"; });
    Speech::Add(7);
    uint32_t number = 0;
    const auto hear = [&] { // its loudness
        Samples stereo;
        Audio::Record(&stereo);
        for (size_t i = 0; i < 50; ++i, ++number) {
            if (i < packets.size()) Speech::Receive(7, number, packets[i].Opus);
            Scene::Step(0.02f);
        }
        Audio::Record(nullptr);
        return std::sqrt(std::inner_product(stereo.begin(), stereo.end(), stereo.begin(), 0.f) / float(stereo.size()));
    };
    const float usual = hear();
    EXPECT_GT(usual, 0.05f);
    EXPECT_TRUE(Speech::IsSpeaking(7) && !Speech::IsSpeaking(8) && !Speech::IsSpeaking());
    Speech::SetLoudspeaker({.Volume = -20});
    EXPECT_NEAR(hear(), usual / 2, usual / 8);
    Speech::Mute(7, true);
    hear(); // what was said before
    EXPECT_EQ(hear(), 0);
    EXPECT_TRUE(Speech::IsSpeaking(7));
    Speech::Mute(7, false);
    Speech::SetLoudspeaker({.IsMuted = true});
    hear();
    EXPECT_EQ(hear(), 0);
    Speech::SetLoudspeaker({});
    EXPECT_NEAR(hear(), usual, usual / 8);
    for (int i = 0; i < 20; ++i) Scene::Step(0.02f);
    EXPECT_FALSE(Speech::IsSpeaking(7));
    Speech::Stop();
    hear();
    EXPECT_EQ(hear(), 0);
}

} // namespace
} // namespace engine
