#pragma once
#include <vector>

namespace engine {

struct SoundClip;

// How strong each pitch is, from 0 Hz to half the rate. As many samples as a power of two.
std::vector<float> Spectrum(const std::vector<float>& samples);

// How far apart two sounds are for the ear, in dB, whatever their loudness: by what they are made of in five stretches
// of their first 0.7 s. Below 4 one takes them for the same.
float Difference(const SoundClip& a, const SoundClip& b);

} // namespace engine
