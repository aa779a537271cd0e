#pragma once
#include <vector>

namespace engine {

// A reverberation of four comb filters and two all-pass filters per channel.
class Reverb {
  public:
    Reverb(float ms, float db); // time to decay by 60 dB, level
    void Add(const float* mono, float* stereo, int frames);

  private:
    struct Line {
        std::vector<float> Buffer;
        size_t At = 0;
        float Back = 0, Dull = 0;
    };
    static Line MakeLine(float ms, float back);
    float m_gain;
    Line m_combs[2][4], m_passes[2][2];
};

} // namespace engine
