#include "engine/audio/synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace engine::sound {

using common::JsonValue;

namespace {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr int Step = 16; // samples between two looks at the curves

int Samples(float ms) { return int(ms * Rate / 1000); }

struct Random {
    uint32_t State;
    float Next() { // -1 to 1
        State ^= State << 13, State ^= State >> 17, State ^= State << 5;
        return float(int32_t(State)) * (1 / 2147483648.f);
    }
};

// State variable filter that stays stable while its frequency moves.
struct Filter {
    float A = 0, B = 0, G = 0, K = 0, D = 0;
    void Set(float hz, float q) {
        G = std::tan(Pi * std::clamp(hz, 10.f, Rate * 0.45f) / Rate);
        K = 1 / q;
        D = 1 / (1 + G * (G + K));
    }
    void Run(float in, float& low, float& band, float& high) {
        band = (A + G * (in - B)) * D;
        low = B + G * band;
        high = in - K * band - low;
        A = 2 * band - A, B = 2 * low - B;
        band *= K;
    }
};

// Rounds a jump in a wave, so that it makes no tones that don't belong.
float Blep(float phase, float step) {
    if (phase < step) return phase /= step, phase + phase - phase * phase - 1;
    if (phase > 1 - step) return phase = (phase - 1) / step, phase * phase + phase + phase + 1;
    return 0;
}

float WaveAt(Wave shape, float phase, float step, float bend) {
    switch (shape) {
    case Wave::Sine: return std::sin(2 * Pi * (phase + bend));
    case Wave::Triangle: return 4 * std::abs(phase - 0.5f) - 1;
    case Wave::Saw: return 2 * phase - 1 - Blep(phase, step);
    case Wave::Square: {
        float other = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
        return (phase < 0.5f ? 1.f : -1.f) + Blep(phase, step) - Blep(other, step);
    }
    case Wave::Noise: break;
    }
    return 0;
}

float SoftLimit(float x, float db) { return std::tanh(x * FromDb(db)) / std::tanh(FromDb(db)); }

// Adds one sounding of a layer at its place.
void Sound(const Layer& layer, float ratio, float holdMs, Random& random, float gain, size_t start,
           std::vector<float>& out) {
    float hold = layer.Hold + (layer.Sustain ? holdMs : 0);
    int attack = std::max(1, Samples(layer.Attack)), held = attack + Samples(hold), decay = Samples(layer.Decay);
    int count = held + decay;
    if (out.size() < start + size_t(count)) out.resize(start + size_t(count));
    Filter low, high, band;
    float side = std::exp2(layer.Detune / 1200), tracking = std::sqrt(ratio);
    float phases[3] = {0, 0.37f, 0.71f}, modulator = 0, fall = std::exp(-6.9078f / float(decay)), level = 1;
    int voices = layer.Detune > 0 ? 3 : 1;
    float pitch = 0, depth = 0, tremolo = 1;
    for (int i = 0; i < count; i++) {
        if (i % Step == 0) {
            float ms = float(i) * 1000 / Rate, seconds = ms / 1000;
            pitch = layer.Pitch.At(ms) * ratio / Rate;
            if (layer.VibratoHz > 0)
                pitch *= std::exp2(layer.VibratoCents / 1200 * std::sin(2 * Pi * layer.VibratoHz * seconds));
            if (layer.FmRatio > 0) depth = layer.FmDepth.At(ms);
            if (layer.TremoloHz > 0)
                tremolo = 1 - layer.TremoloDepth * (0.5f - 0.5f * std::cos(2 * Pi * layer.TremoloHz * seconds));
            if (layer.Low.IsSet()) low.Set(layer.Low.At(ms) * tracking, layer.Q);
            if (layer.High.IsSet()) high.Set(layer.High.At(ms) * tracking, 0.7f);
            if (layer.Band.IsSet()) band.Set(layer.Band.At(ms) * tracking, layer.Q);
        }
        float x = 0;
        if (layer.Shape == Wave::Noise) {
            x = random.Next();
        } else {
            float bend = 0;
            if (layer.FmRatio > 0) {
                bend = depth * std::sin(2 * Pi * modulator) / (2 * Pi);
                modulator += pitch * layer.FmRatio, modulator -= std::floor(modulator);
            }
            for (int v = 0; v < voices; v++) {
                float step = v == 0 ? pitch : v == 1 ? pitch * side : pitch / side;
                x += WaveAt(layer.Shape, phases[v], step, bend);
                phases[v] += step, phases[v] -= std::floor(phases[v]);
            }
        }
        float l, b, h;
        if (layer.High.IsSet()) high.Run(x, l, b, h), x = h;
        if (layer.Low.IsSet()) low.Run(x, l, b, h), x = l;
        if (layer.Band.IsSet()) band.Run(x, l, b, h), x = b;
        float envelope = 1;
        if (i < attack) envelope = float(i) / float(attack);
        if (i >= held) envelope = (level - 0.001f) / 0.999f, level *= fall;
        out[start + size_t(i)] += x * std::max(envelope, 0.f) * tremolo * gain;
    }
}

float Peak(const std::vector<float>& samples) {
    float peak = 1e-9f;
    for (float x : samples) peak = std::max(peak, std::abs(x));
    return peak;
}

// The power of the loudest 10 ms, as a level: makes noise and tones comparable, which peaks don't (noise peaks higher).
float Strength(const std::vector<float>& samples) {
    size_t window = size_t(Samples(10));
    double sum = 0, best = 1e-12;
    for (size_t i = 0; i < samples.size(); i++) {
        sum += double(samples[i]) * samples[i];
        if (i >= window) sum -= double(samples[i - window]) * samples[i - window];
        best = std::max(best, sum);
    }
    return float(std::sqrt(best / double(window)));
}

std::vector<float> Floats(const JsonValue& value) {
    std::vector<float> out;
    if (value.IsNumber()) return {float(value.AsDouble())};
    for (const JsonValue& item : value.AsList()) out.push_back(float(item.AsDouble()));
    return out;
}

void Pair(const JsonValue& object, std::string_view name, float& first, float& second) {
    const JsonValue* value = object.Take(name);
    if (!value) return;
    if (value->AsList().Count() != 2) value->Fail("two numbers are wanted");
    first = float((*value)[0].AsDouble()), second = float((*value)[1].AsDouble());
}

Layer ReadLayer(const JsonValue& value) {
    Layer layer;
    if (auto* v = value.Take("Wave")) {
        std::string_view name = v->AsText();
        if (name == "Sine") layer.Shape = Wave::Sine;
        else if (name == "Triangle") layer.Shape = Wave::Triangle;
        else if (name == "Saw") layer.Shape = Wave::Saw;
        else if (name == "Square") layer.Shape = Wave::Square;
        else if (name == "Noise") layer.Shape = Wave::Noise;
        else v->Fail("no such wave");
    }
    if (auto* v = value.Take("At")) layer.At = Floats(*v);
    for (auto [name, curve] : {std::pair{"Pitch", &layer.Pitch}, {"Low", &layer.Low}, {"High", &layer.High}, {"Band", &layer.Band}})
        if (auto* v = value.Take(name)) *curve = Curve(*v);
    if (auto* v = value.Take("Env")) {
        auto env = Floats(*v);
        if (env.size() == 2) env.insert(env.begin() + 1, 0);
        if (env.size() != 3) v->Fail("[attack, decay] or [attack, hold, decay] is wanted");
        layer.Attack = env[0], layer.Hold = env[1], layer.Decay = std::max(env[2], 3.f);
    }
    if (auto* v = value.Take("Fm")) {
        if (v->AsList().Count() != 2) v->Fail("[ratio, depth] is wanted");
        layer.FmRatio = float((*v)[0].AsDouble()), layer.FmDepth = Curve((*v)[1]);
    }
    if (auto* v = value.Take("Sustain")) layer.Sustain = v->AsBool();
    Pair(value, "Vibrato", layer.VibratoHz, layer.VibratoCents);
    Pair(value, "Tremolo", layer.TremoloHz, layer.TremoloDepth);
    layer.Rise = Number(value, "Rise", 0), layer.Fade = Number(value, "Fade", 0);
    layer.Detune = Number(value, "Detune", 0), layer.Q = Number(value, "Q", 0.7f);
    layer.Drive = Number(value, "Drive", 0), layer.Db = Number(value, "Db", 0);
    RefuseUnknown(value);
    return layer;
}

} // namespace

Curve::Curve(const JsonValue& value) {
    auto numbers = Floats(value);
    if (numbers.size() % 2 == 0) value.Fail("a number or [value, ms, value, ...] is wanted");
    float ms = 0;
    for (size_t i = 0; i < numbers.size(); i += 2) {
        if (i > 0) ms += numbers[i - 1];
        m_points.push_back({ms, std::max(numbers[i], 1e-3f)});
    }
}

float Curve::At(float ms) const {
    for (size_t i = 1; i < m_points.size(); i++) {
        const Point &a = m_points[i - 1], &b = m_points[i];
        if (ms < b.Ms) return a.Value * std::pow(b.Value / a.Value, (ms - a.Ms) / (b.Ms - a.Ms));
    }
    return m_points.back().Value;
}

float Number(const JsonValue& object, std::string_view name, float otherwise) {
    const JsonValue* value = object.Take(name);
    return value ? float(value->AsDouble()) : otherwise;
}

void RefuseUnknown(const JsonValue& object) {
    for (const JsonValue& member : object)
        if (!member.Taken()) member.Fail("no such setting");
}

Recipe ReadRecipe(const JsonValue& value) {
    Recipe recipe;
    recipe.Name = value.Name();
    if (auto* v = value.Take("Group")) recipe.Group = v->AsText();
    if (auto* v = value.Take("Layers"))
        for (const JsonValue& layer : v->AsList()) recipe.Layers.push_back(ReadLayer(layer));
    Pair(value, "Echo", recipe.EchoMs, recipe.EchoDb);
    Pair(value, "Room", recipe.RoomMs, recipe.RoomDb);
    recipe.Drive = Number(value, "Drive", 0), recipe.Loop = Number(value, "Loop", 0), recipe.Db = Number(value, "Db", 0);
    return recipe;
}

std::vector<float> Render(const Recipe& recipe, float ratio, float holdMs) {
    std::vector<float> out;
    Random random{2166136261u};
    for (char c : recipe.Name) random.State = (random.State ^ uint8_t(c)) * 16777619u; // same name, same sound
    for (const Layer& layer : recipe.Layers) {
        std::vector<float> one;
        float pitch = ratio, gain = 1;
        for (float at : layer.At) {
            Sound(layer, pitch, holdMs, random, gain, size_t(Samples(at)), one);
            pitch *= std::exp2(layer.Rise / 12), gain *= FromDb(layer.Fade);
        }
        if (layer.Drive > 0) {
            float scale = 1 / Peak(one);
            for (float& x : one) x = SoftLimit(x * scale, layer.Drive);
        }
        float scale = FromDb(layer.Db) / Strength(one);
        if (out.size() < one.size()) out.resize(one.size());
        for (size_t i = 0; i < one.size(); i++) out[i] += one[i] * scale;
    }
    if (recipe.Drive > 0) {
        float scale = 1 / Peak(out);
        for (float& x : out) x = SoftLimit(x * scale, recipe.Drive);
    }
    if (recipe.EchoMs > 0) {
        size_t delay = size_t(Samples(recipe.EchoMs)), times = size_t(std::min(8.f, 45 / -std::min(recipe.EchoDb, -1.f)));
        out.resize(out.size() + delay * times);
        float back = FromDb(recipe.EchoDb), dull = 0;
        for (size_t i = delay; i < out.size(); i++) dull += 0.35f * (out[i - delay] - dull), out[i] += back * dull;
    }
    if (recipe.RoomMs > 0) {
        out.resize(out.size() + size_t(Samples(recipe.RoomMs * 0.7f)));
        std::vector<float> wet(out.size() * 2);
        Room(recipe.RoomMs, recipe.RoomDb).Add(out.data(), wet.data(), int(out.size()));
        for (size_t i = 0; i < out.size(); i++) out[i] += wet[2 * i];
    }
    if (recipe.Loop > 0) { // the last 100 ms fade into what comes before the start
        size_t length = size_t(Samples(recipe.Loop)), fade = size_t(Samples(100)), lead = size_t(Samples(50));
        out.resize(std::max(out.size(), lead + fade + length));
        std::vector<float> loop(out.begin() + long(lead + fade), out.begin() + long(lead + fade + length));
        double both = 0, a = 1e-12, b = 1e-12; // how alike they are: like parts would add up to more
        for (size_t i = 0; i < fade; i++) {
            float x = loop[length - fade + i], y = out[lead + i];
            both += x * y, a += x * x, b += y * y;
        }
        float alike = float(std::max(0., both / std::sqrt(a * b)));
        for (size_t i = 0; i < fade; i++) {
            float t = float(i) / float(fade) * Pi / 2, c = std::cos(t), s = std::sin(t);
            float& x = loop[length - fade + i];
            x = (x * c + out[lead + i] * s) / std::sqrt(1 + 2 * alike * c * s);
        }
        return loop;
    }
    return out;
}

Room::Room(float ms, float db) : m_gain(FromDb(db) * 0.25f) {
    const float combs[4] = {29.7f, 37.1f, 41.1f, 43.7f}, passes[2] = {5.0f, 1.7f};
    for (int side = 0; side < 2; side++) {
        for (int i = 0; i < 4; i++) {
            float length = combs[i] + float(side) * 0.53f;
            m_combs[side][i] = {std::vector<float>(size_t(Samples(length))), 0, std::pow(10.f, -3 * length / ms), 0};
        }
        for (int i = 0; i < 2; i++)
            m_passes[side][i] = {std::vector<float>(size_t(Samples(passes[i] + float(side) * 0.11f))), 0, 0.7f, 0};
    }
}

void Room::Add(const float* mono, float* stereo, int frames) {
    for (int i = 0; i < frames; i++) {
        for (int side = 0; side < 2; side++) {
            float sum = 0;
            for (Line& comb : m_combs[side]) {
                float& slot = comb.Buffer[comb.At];
                sum += slot;
                comb.Dull += 0.5f * (slot - comb.Dull) + 1e-18f;
                slot = mono[i] + comb.Back * comb.Dull;
                if (++comb.At == comb.Buffer.size()) comb.At = 0;
            }
            for (Line& pass : m_passes[side]) {
                float& slot = pass.Buffer[pass.At];
                float old = slot;
                slot = sum + pass.Back * old;
                sum = old - pass.Back * slot;
                if (++pass.At == pass.Buffer.size()) pass.At = 0;
            }
            stereo[2 * i + side] += sum * m_gain;
        }
    }
}

float Loudness(const std::vector<float>& samples, int channels) {
    size_t frames = samples.size() / size_t(channels), window = size_t(Samples(400)), hop = size_t(Samples(10));
    std::vector<double> power(frames / hop + 1);
    for (int c = 0; c < channels; c++) {
        double a1 = 0, a2 = 0, b1 = 0, b2 = 0;
        for (size_t i = 0; i < frames; i++) {
            double x = samples[i * size_t(channels) + size_t(c)];
            double w = x + 1.69065929318241 * a1 - 0.73248077421585 * a2;
            double y = 1.53512485958697 * w - 2.69169618940638 * a1 + 1.19839281085285 * a2;
            a2 = a1, a1 = w;
            double v = y + 1.99004745483398 * b1 - 0.99007225036621 * b2;
            double z = v - 2 * b1 + b2;
            b2 = b1, b1 = v;
            power[i / hop] += z * z;
        }
    }
    double sum = 0, best = 1e-12;
    for (size_t i = 0; i < power.size(); i++) {
        sum += power[i];
        if (i >= window / hop) sum -= power[i - window / hop];
        best = std::max(best, sum);
    }
    return float(-0.691 + 10 * std::log10(best / double(window)));
}

Clip Finish(const Recipe& recipe, std::vector<float> samples, float level, int channels) {
    if (recipe.Loop <= 0) { // nothing below hearing, nothing that isn't centred
        float keep = std::exp(-2 * Pi * 35 / Rate);
        for (int c = 0; c < channels; c++) {
            float in = 0, out = 0;
            for (size_t i = size_t(c); i < samples.size(); i += size_t(channels)) {
                out = keep * (out + samples[i] - in), in = samples[i], samples[i] = out;
            }
        }
    }
    // Limiting takes some of the loudness away again: three rounds get close.
    const float Top = 0.89f, Knee = 0.6f;
    auto limit = [&](float x) {
        float a = std::abs(x);
        if (a > Knee) a = Knee + (Top - Knee) * std::tanh((a - Knee) / (Top - Knee));
        return std::copysign(a, x);
    };
    float gain = 1;
    std::vector<float> done = samples;
    for (int round = 0; round < 4; round++) {
        gain *= FromDb(std::min(level + recipe.Db - Loudness(done, channels), 40.f));
        gain = std::min(gain, 4 / Peak(samples)); // no more than 12 dB into the limit
        for (size_t i = 0; i < samples.size(); i++) done[i] = limit(samples[i] * gain);
    }
    if (recipe.Loop <= 0) {
        size_t end = done.size(), fade = size_t(Samples(8)) * size_t(channels);
        while (end > fade && std::abs(done[end - 1]) < 0.0006f) end--;
        end = std::min(done.size(), end + fade) / size_t(channels) * size_t(channels);
        done.resize(end);
        for (size_t i = 0; i < std::min(fade, end); i++) done[end - 1 - i] *= float(i / size_t(channels)) / float(fade / size_t(channels));
    }
    Clip clip{recipe.Name, recipe.Group, channels, recipe.Loop > 0, {}};
    clip.Samples.reserve(done.size());
    for (float x : done) clip.Samples.push_back(int16_t(std::lround(x * 32767)));
    return clip;
}

} // namespace engine::sound
