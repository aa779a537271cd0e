#pragma once
#include <map>

#include "engine/audio/sound_recipe.h"

namespace engine {

using Instruments = std::map<std::string, SoundRecipe, std::less<>>; // each written as it plays A (440 Hz)

// Music written as text: chords, and tracks of patterns in steps of a scale, so that all of it is in key.
//     {"Bpm": 132, "Key": "D4", "Scale": "Major", "Tracks": [{"Play": "Brass", "A": "1 3 5 . 1+3+5+1' - - ."}]}
// A word is a step of the bar: "-" holds, "." rests, "'" is an octave up, "," one down, "x" and "X" hit a drum. "Bars"
// has one letter a bar, which names a pattern. With "Chord" steps count from the bar's chord, "Fold" takes the nearest
// inversion.
class Tune {
  public:
    struct Note {
        int Start; // in samples
        int Sample;
        float Left, Right;
        bool IsWet; // with reverberation
    };

    Tune(const common::JsonValue& value, const Instruments& instruments); // reads only; DataError
    void Render();                                                        // makes the notes' samples; on any thread
    void SetLoudness(float loudness);                                     // after Render: of one round
    std::vector<float> Bounce() const; // one playing to its very end, as stereo samples

    const std::string& Name() const { return m_name; }
    int Length() const { return m_length; }                    // of one round, in samples
    const std::vector<Note>& Notes() const { return m_notes; } // by start
    const std::vector<int16_t>& Samples(int index) const { return m_samples[size_t(index)]; }
    const std::vector<std::vector<int16_t>>& AllSamples() const { return m_samples; } // as Render made them
    void SetSamples(std::vector<std::vector<int16_t>> made) { m_samples = std::move(made); }

    float RoomMs = 1500, RoomDb = -15, Gain = 1;
    float Db = 0; // against its group

  private:
    struct Sound { // one for each instrument, pitch and length
        std::string Instrument;
        int Semitone, HoldMs;
        bool operator==(const Sound&) const = default;
    };
    struct Track;
    struct Reader;
    int SoundOf(const Sound& sound);

    std::string m_name;
    int m_length = 0;
    std::vector<Note> m_notes;
    std::vector<Sound> m_sounds;
    std::vector<std::vector<int16_t>> m_samples; // of the sounds
    Instruments m_instruments;                   // those that it plays
};

} // namespace engine
