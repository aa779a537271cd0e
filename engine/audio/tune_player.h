#pragma once
#include "engine/audio/reverb.h"
#include "engine/audio/tune.h"

namespace engine {

// Plays a tune bit by bit. Notes ring on over the end of a round, so a loop has no seam.
class TunePlayer {
  public:
    TunePlayer(const Tune& tune, bool isLoop);
    void Mix(float* stereo, int frames); // adds
    bool HasEnded() const { return !m_isLoop && m_next == m_tune->Notes().size() && m_voices.empty(); }
    void Skip(int frames);          // as Mix, when nobody listens
    int At() const { return m_at; } // samples since the round's start
    void SetAt(int sample);

  private:
    static constexpr int Block = 256;
    struct Voice {
        const Tune::Note* Note;
        size_t At;
    };
    void Add(Voice& voice, int from, int count);

    const Tune* m_tune;
    bool m_isLoop;
    int m_at = 0;
    size_t m_next = 0; // note
    std::vector<Voice> m_voices;
    Reverb m_room;
    float m_dry[2 * Block], m_wet[Block];
};

} // namespace engine
