#pragma once
#include "engine/audio/synth.h"

// Music written as text: chords, and tracks of patterns in steps of a scale, so that all of it is in key.
namespace engine::sound {

using Instruments = std::map<std::string, Recipe, std::less<>>; // each written as it plays A (440 Hz)

class Tune {
  public:
    struct Note {
        int Start; // frames
        int Clip;
        float Left, Right;
        bool Wet;
    };

    Tune(const common::JsonValue& value, const Instruments& instruments);

    const std::string& Name() const { return m_name; }
    int Frames() const { return m_frames; } // one round
    const std::vector<Note>& Notes() const { return m_notes; }
    const std::vector<int16_t>& Samples(int clip) const { return m_clips[size_t(clip)]; }
    size_t Bytes() const;

    float RoomMs = 1500, RoomDb = -15, Gain = 1, Db = 0;

  private:
    std::string m_name;
    int m_frames = 0;
    std::vector<Note> m_notes; // by start
    std::vector<std::vector<int16_t>> m_clips; // one per instrument, pitch and length
};

// Plays a tune bit by bit. Notes ring on over the end of a round, so a loop has no seam.
class TunePlayer {
  public:
    TunePlayer(const Tune& tune, bool loop);
    void Mix(float* stereo, int frames); // adds
    bool Ended() const { return !m_loop && m_next == m_tune.Notes().size() && m_voices.empty(); }

  private:
    struct Voice {
        const Tune::Note* Note;
        size_t At;
    };
    const Tune& m_tune;
    bool m_loop;
    int m_frame = 0;
    size_t m_next = 0;
    std::vector<Voice> m_voices;
    Room m_room;
};

} // namespace engine::sound
