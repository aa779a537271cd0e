#include "engine/audio/reverb.h"

#include <cmath>

#include "engine/audio/sound_clip.h"
#include "engine/audio/sound_recipe.h"

namespace engine {

Reverb::Line Reverb::MakeLine(float ms, float back) {
    return {std::vector<float>(size_t(ms * SoundRate / 1000)), 0, back, 0};
}

Reverb::Reverb(float ms, float db) : m_gain(FromDb(db) * 0.25f) {
    const float combs[4] = {29.7f, 37.1f, 41.1f, 43.7f}, passes[2] = {5.0f, 1.7f};
    for (int side = 0; side < 2; ++side) {
        for (int i = 0; i < 4; ++i) {
            float length = combs[i] + float(side) * 0.53f;
            m_combs[side][i] = MakeLine(length, std::pow(10.f, -3 * length / ms));
        }
        for (int i = 0; i < 2; ++i) m_passes[side][i] = MakeLine(passes[i] + float(side) * 0.11f, 0.7f);
    }
}

void Reverb::Add(const float* mono, float* stereo, int frames) {
    for (int side = 0; side < 2; ++side) {
        for (int i = 0; i < frames; ++i) {
            float sum = 0;
            for (Line& comb : m_combs[side]) {
                float& slot = comb.Buffer[comb.At];
                sum += slot;
                comb.Dull += 0.5f * (slot - comb.Dull) + 1e-18f; // the constant avoids denormal numbers, which are slow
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

} // namespace engine
