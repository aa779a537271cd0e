#pragma once
#include "engine/audio/reverb.h"
#include "engine/audio/tune.h"

namespace engine {

// Streams a tune. Notes at the end of a round continue into the next one, so loops are seamless.
class TunePlayer {
  public:
    TunePlayer(const Tune& tune, bool isLoop);
    void Mix(float* stereo, int frames); // adds to the buffer
    bool HasEnded() const { return !m_isLoop && m_next == m_tune->Notes().size() && m_voices.empty(); }
    void Skip(int frames);          // advances like Mix, without output
    int At() const { return m_at; } // samples since the start of the round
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
    size_t m_next = 0; // index of the next note
    std::vector<Voice> m_voices;
    Reverb m_room;
    float m_dry[2 * Block], m_wet[Block];
};

} // namespace engine
