#include "engine/audio/synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/audio/reverb.h"
#include "engine/audio/sound_clip.h"

namespace engine {
namespace {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr int Step = 16; // samples between two updates of time-dependent parameters

int Samples(float ms) { return int(ms * SoundRate / 1000); }

struct Noise {
    uint32_t State;
    float Next() { // white noise, -1 to 1
        State ^= State << 13;
        State ^= State >> 17;
        State ^= State << 5;
        return float(int32_t(State)) * (1 / 2147483648.f);
    }
};

// A state variable filter, stable while its frequency changes.
struct Filter {
    float A = 0, B = 0, G = 0, K = 0, D = 0;
    struct Bands {
        float Low, Band, High;
    };
    void Set(float hz, float q) {
        G = std::tan(Pi * std::clamp(hz, 10.f, SoundRate * 0.45f) / SoundRate);
        K = 1 / q;
        D = 1 / (1 + G * (G + K));
    }
    Bands Run(float in) {
        float band = (A + G * (in - B)) * D, low = B + G * band;
        float high = in - K * band - low;
        A = 2 * band - A;
        B = 2 * low - B;
        return {low, band * K, high};
    }
};

// Smooths the steps of a waveform to avoid aliasing (PolyBLEP).
float Rounding(float phase, float step) {
    if (phase < step) {
        float t = phase / step;
        return t + t - t * t - 1;
    }
    if (phase > 1 - step) {
        float t = (phase - 1) / step;
        return t * t + t + t + 1;
    }
    return 0;
}

float WaveAt(SoundWave wave, float phase, float step, float bend) {
    switch (wave) {
    case SoundWave::Sine:
        return std::sin(2 * Pi * (phase + bend));
    case SoundWave::Triangle:
        return 4 * std::abs(phase - 0.5f) - 1;
    case SoundWave::Saw:
        return 2 * phase - 1 - Rounding(phase, step);
    case SoundWave::Square: {
        float other = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
        return (phase < 0.5f ? 1.f : -1.f) + Rounding(phase, step) - Rounding(other, step);
    }
    case SoundWave::Noise:
        break;
    }
    return 0;
}

float Peak(const std::vector<float>& samples) {
    float peak = 1e-9f;
    for (float x : samples) peak = std::max(peak, std::abs(x));
    return peak;
}

// Level of the loudest 10 ms by power. Unlike the peak, it makes noise and tones comparable.
float Strength(const std::vector<float>& samples) {
    size_t window = size_t(Samples(10));
    double sum = 0, best = 1e-12;
    for (size_t i = 0; i < samples.size(); ++i) {
        sum += double(samples[i]) * samples[i];
        if (i >= window) sum -= double(samples[i - window]) * samples[i - window];
        best = std::max(best, sum);
    }
    return float(std::sqrt(best / double(window)));
}

void LimitSoftly(std::vector<float>& samples, float db) {
    if (db <= 0) return;
    float gain = FromDb(db), scale = gain / Peak(samples), top = std::tanh(gain);
    for (float& x : samples) x = std::tanh(x * scale) / top;
}

// One note of a layer.
struct Voice {
    const SoundLayer& Layer;
    float Ratio, Side; // Side: frequency ratio of the detuned oscillators
    Filter Low, High, Band;
    float Phases[3] = {0, 0.37f, 0.71f}, Modulator = 0;
    float Pitch = 0, Depth = 0, Tremolo = 1; // current values

    Voice(const SoundLayer& layer, float ratio) : Layer(layer), Ratio(ratio), Side(std::exp2(layer.Detune / 1200)) {}

    void UpdateParameters(float ms) { // those that depend on the time
        float seconds = ms / 1000, tracking = std::sqrt(Ratio);
        Pitch = Layer.Pitch.At(ms) * Ratio / SoundRate;
        if (Layer.VibratoHz > 0)
            Pitch *= std::exp2(Layer.VibratoCents / 1200 * std::sin(2 * Pi * Layer.VibratoHz * seconds));
        if (Layer.FmRatio > 0) Depth = Layer.FmDepth.At(ms);
        if (Layer.TremoloHz > 0)
            Tremolo = 1 - Layer.TremoloDepth * (0.5f - 0.5f * std::cos(2 * Pi * Layer.TremoloHz * seconds));
        if (Layer.Low.IsSet()) Low.Set(Layer.Low.At(ms) * tracking, Layer.Q);
        if (Layer.High.IsSet()) High.Set(Layer.High.At(ms) * tracking, 0.7f);
        if (Layer.Band.IsSet()) Band.Set(Layer.Band.At(ms) * tracking, Layer.Q);
    }
    float Tone() {
        float bend = 0, sum = 0;
        if (Layer.FmRatio > 0) {
            bend = Depth * std::sin(2 * Pi * Modulator) / (2 * Pi);
            Modulator += Pitch * Layer.FmRatio;
            Modulator -= std::floor(Modulator);
        }
        const float steps[3] = {Pitch, Pitch * Side, Pitch / Side};
        for (int i = 0, count = Layer.Detune > 0 ? 3 : 1; i < count; ++i) {
            sum += WaveAt(Layer.Wave, Phases[i], steps[i], bend);
            Phases[i] += steps[i];
            Phases[i] -= std::floor(Phases[i]);
        }
        return sum;
    }
    float Next(Noise& noise) {
        float x = Layer.Wave == SoundWave::Noise ? noise.Next() : Tone();
        if (Layer.High.IsSet()) x = High.Run(x).High;
        if (Layer.Low.IsSet()) x = Low.Run(x).Low;
        if (Layer.Band.IsSet()) x = Band.Run(x).Band;
        return x * Tremolo;
    }
};

void AddSounding(const SoundLayer& layer, float ratio, float holdMs, Noise& noise, float gain, size_t start,
                 std::vector<float>& out) {
    int attack = std::max(1, Samples(layer.Attack));
    int held = attack + Samples(layer.Hold + (layer.Sustain ? holdMs : 0)), decay = Samples(layer.Decay);
    int count = held + decay;
    if (out.size() < start + size_t(count)) out.resize(start + size_t(count));
    Voice voice(layer, ratio);
    const float fall = std::exp(-6.9078f / float(decay)); // -60 dB
    float level = 1;
    for (int i = 0; i < count; ++i) {
        if (i % Step == 0) voice.UpdateParameters(float(i) * 1000 / SoundRate);
        float envelope = 1;
        if (i < attack) envelope = float(i) / float(attack);
        if (i >= held) {
            envelope = std::max((level - 0.001f) / 0.999f, 0.f);
            level *= fall;
        }
        out[start + size_t(i)] += voice.Next(noise) * envelope * gain;
    }
}

std::vector<float> RenderLayer(const SoundLayer& layer, float ratio, float holdMs, Noise& noise) {
    std::vector<float> out;
    float pitch = ratio, gain = 1;
    for (float at : layer.At) {
        AddSounding(layer, pitch, holdMs, noise, gain, size_t(Samples(at)), out);
        pitch *= std::exp2(layer.Rise / 12);
        gain *= FromDb(layer.Fade);
    }
    LimitSoftly(out, layer.Drive);
    return out;
}

void AddEcho(std::vector<float>& samples, float ms, float db) {
    size_t delay = size_t(Samples(ms)), times = size_t(std::min(8.f, 45 / -std::min(db, -1.f)));
    samples.resize(samples.size() + delay * times);
    float back = FromDb(db), dull = 0;
    for (size_t i = delay; i < samples.size(); ++i) {
        dull += 0.35f * (samples[i - delay] - dull);
        samples[i] += back * dull;
    }
}

void AddRoom(std::vector<float>& samples, float ms, float db) {
    samples.resize(samples.size() + size_t(Samples(ms * 0.7f)));
    std::vector<float> wet(samples.size() * 2);
    Reverb(ms, db).Add(samples.data(), wet.data(), int(samples.size()));
    for (size_t i = 0; i < samples.size(); ++i) samples[i] += wet[2 * i];
}

// Cuts a seamless loop by cross-fading its last 100 ms into the part before its start.
std::vector<float> CutLoop(std::vector<float> samples, float ms) {
    size_t length = size_t(Samples(ms)), fade = size_t(Samples(100)), lead = size_t(Samples(50));
    samples.resize(std::max(samples.size(), lead + fade + length));
    std::vector<float> loop(samples.begin() + long(lead + fade), samples.begin() + long(lead + fade + length));
    double both = 0, a = 1e-12, b = 1e-12; // the correlation of both parts determines the cross-fade's gain
    for (size_t i = 0; i < fade; ++i) {
        double x = loop[length - fade + i], y = samples[lead + i];
        both += x * y;
        a += x * x;
        b += y * y;
    }
    float alike = float(std::max(0., both / std::sqrt(a * b)));
    for (size_t i = 0; i < fade; ++i) {
        float angle = float(i) / float(fade) * Pi / 2, out = std::cos(angle), in = std::sin(angle);
        float& x = loop[length - fade + i];
        x = (x * out + samples[lead + i] * in) / std::sqrt(1 + 2 * alike * out * in);
    }
    return loop;
}

} // namespace

std::vector<float> RenderSound(const SoundRecipe& recipe, float ratio, float holdMs) {
    Noise noise{2166136261u};
    // Seeded by the name, so that the result is reproducible.
    for (char c : recipe.Name) noise.State = (noise.State ^ uint8_t(c)) * 16777619u;
    std::vector<float> out;
    for (const SoundLayer& layer : recipe.Layers) {
        std::vector<float> one = RenderLayer(layer, ratio, holdMs, noise);
        float scale = FromDb(layer.Db) / Strength(one);
        if (out.size() < one.size()) out.resize(one.size());
        for (size_t i = 0; i < one.size(); ++i) out[i] += one[i] * scale;
    }
    LimitSoftly(out, recipe.Drive);
    if (recipe.EchoMs > 0) AddEcho(out, recipe.EchoMs, recipe.EchoDb);
    if (recipe.RoomMs > 0) AddRoom(out, recipe.RoomMs, recipe.RoomDb);
    if (recipe.Loop > 0) return CutLoop(std::move(out), recipe.Loop);
    return out;
}

} // namespace engine
