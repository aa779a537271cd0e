#pragma once
#include <vector>

namespace engine {

struct SoundClip;

// Magnitude spectrum from 0 Hz to half the sample rate. The number of samples must be a power of two.
std::vector<float> Spectrum(const std::vector<float>& samples);

// Perceived difference between two sounds in dB, independent of their loudness: compares the spectra of five segments
// of their first 0.7 s. Below 4 they are hard to tell apart.
float Difference(const SoundClip& a, const SoundClip& b);

} // namespace engine
