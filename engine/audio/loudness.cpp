#include "engine/audio/loudness.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/audio/sound_clip.h"
#include "engine/audio/sound_recipe.h"

namespace engine {

// K-weighting filters of BS.1770 for 48 kHz, which model the sensitivity of the ear.
struct EarFilter {
    double A1 = 0, A2 = 0, B1 = 0, B2 = 0;
    double Run(double in) {
        double a = in + 1.69065929318241 * A1 - 0.73248077421585 * A2;
        double shelf = 1.53512485958697 * a - 2.69169618940638 * A1 + 1.19839281085285 * A2;
        A2 = A1;
        A1 = a;
        double b = shelf + 1.99004745483398 * B1 - 0.99007225036621 * B2;
        double out = b - 2 * B1 + B2;
        B2 = B1;
        B1 = b;
        return out;
    }
};

float LoudnessOf(const std::vector<float>& samples, int channels) {
    const size_t frames = samples.size() / size_t(channels), hop = SoundRate / 100, hops = 40;
    std::vector<double> power(frames / hop + 1);
    for (int channel = 0; channel < channels; ++channel) {
        EarFilter ear;
        for (size_t i = 0; i < frames; ++i) {
            double heard = ear.Run(samples[i * size_t(channels) + size_t(channel)]);
            power[i / hop] += heard * heard;
        }
    }
    double sum = 0, best = 1e-12;
    for (size_t i = 0; i < power.size(); ++i) {
        sum += power[i];
        if (i >= hops) sum -= power[i - hops];
        best = std::max(best, sum);
    }
    return float(-0.691 + 10 * std::log10(best / double(hop * hops)));
}

static void CentreAndCutLows(std::vector<float>& samples) { // removes the offset and inaudible low frequencies
    const float keep = std::exp(-2 * std::numbers::pi_v<float> * 35 / SoundRate);
    float in = 0, out = 0;
    for (float& x : samples) {
        out = keep * (out + x - in);
        in = x;
        x = out;
    }
}

static void CutSilentEnd(std::vector<float>& samples) {
    size_t end = samples.size(), fade = SoundRate / 125;
    while (end > fade && std::abs(samples[end - 1]) < 0.0006f) --end;
    samples.resize(std::min(samples.size(), end + fade));
    fade = std::min(fade, samples.size());
    for (size_t i = 0; i < fade; ++i) samples[samples.size() - 1 - i] *= float(i) / float(fade);
}

static float Limited(float x) {
    constexpr float Top = 0.89f, Knee = 0.6f;
    float size = std::abs(x);
    if (size > Knee) size = Knee + (Top - Knee) * std::tanh((size - Knee) / (Top - Knee));
    return std::copysign(size, x);
}

std::vector<int16_t> Level(std::vector<float> samples, float loudness, bool isLoop) {
    if (!isLoop) CentreAndCutLows(samples);
    float peak = 1e-9f, gain = 1;
    for (float x : samples) peak = std::max(peak, std::abs(x));
    std::vector<float> done = samples;
    for (int round = 0; round < 4; ++round) { // repeated, since limiting reduces the loudness again
        gain *= FromDb(std::min(loudness - LoudnessOf(done), 40.f));
        gain = std::min(gain, 4 / peak); // raises peaks to at most 12 dB above full scale
        for (size_t i = 0; i < samples.size(); ++i) done[i] = Limited(samples[i] * gain);
    }
    if (!isLoop) CutSilentEnd(done);
    std::vector<int16_t> out;
    out.reserve(done.size());
    for (float x : done) out.push_back(int16_t(std::lround(x * 32767)));
    return out;
}

} // namespace engine
