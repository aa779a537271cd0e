#include "engine/audio/spectrum.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>

#include "engine/audio/sound_clip.h"

namespace engine {

std::vector<float> Spectrum(const std::vector<float>& samples) {
    const size_t size = samples.size();
    std::vector<std::complex<float>> x(samples.begin(), samples.end());
    for (size_t i = 1, j = 0; i < size; ++i) {
        size_t bit = size >> 1;
        for (; j & bit; bit >>= 1) j ^= bit;
        j ^= bit;
        if (i < j) std::swap(x[i], x[j]);
    }
    std::vector<std::complex<float>> turns(size / 2);
    for (size_t i = 0; i < turns.size(); ++i)
        turns[i] = std::polar(1.f, -2 * std::numbers::pi_v<float> * float(i) / float(size));
    for (size_t span = 2; span <= size; span *= 2)
        for (size_t i = 0; i < size; i += span)
            for (size_t k = 0; k < span / 2; ++k) {
                const auto a = x[i + k], b = x[i + k + span / 2] * turns[k * (size / span)];
                x[i + k] = a + b;
                x[i + k + span / 2] = a - b;
            }
    std::vector<float> strengths(size / 2);
    for (size_t i = 0; i < strengths.size(); ++i) strengths[i] = std::abs(x[i]);
    return strengths;
}

namespace {

constexpr size_t Bands = 21;                                         // third-octave bands from 100 Hz
constexpr std::array<size_t, 6> Stretches{0, 20, 60, 150, 350, 700}; // boundaries of the time segments in ms
using Shape = std::array<float, Bands*(Stretches.size() - 1)>;       // levels in dB

Shape ShapeOf(const SoundClip& clip) {
    constexpr size_t Size = 32768;
    const size_t channels = size_t(clip.Channels), length = clip.Samples.size() / channels;
    Shape shape;
    double all = 1e-9;
    for (size_t i = 0; i < length; ++i) all += std::pow(clip.Samples[i * channels], 2.);
    for (size_t stretch = 0; stretch + 1 < Stretches.size(); ++stretch) {
        const size_t from = Stretches[stretch] * SoundRate / 1000, to = Stretches[stretch + 1] * SoundRate / 1000;
        std::vector<float> samples(Size);
        for (size_t i = from; i < to && i < length; ++i) samples[i - from] = clip.Samples[i * channels];
        const std::vector<float> strengths = Spectrum(samples);
        for (size_t band = 0; band < Bands; ++band) {
            auto bin = [](size_t at) { return size_t(100 * std::exp2(double(at) / 3) * Size / SoundRate); };
            double power = 0;
            for (size_t i = bin(band); i < bin(band + 1); ++i) power += double(strengths[i]) * strengths[i];
            shape[stretch * Bands + band] = float(10 * std::log10(power / all / double(to - from) + 1e-12));
        }
    }
    const float loudest = *std::ranges::max_element(shape);
    for (float& db : shape) db = std::max(db, loudest - 45); // quieter parts are inaudible
    return shape;
}

} // namespace

float Difference(const SoundClip& a, const SoundClip& b) {
    const Shape one = ShapeOf(a), other = ShapeOf(b);
    float sum = 0;
    for (size_t i = 0; i < one.size(); ++i) sum += (one[i] - other[i]) * (one[i] - other[i]);
    return std::sqrt(sum / float(one.size()));
}

} // namespace engine
