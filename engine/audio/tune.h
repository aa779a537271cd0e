#pragma once
#include <map>

#include "engine/audio/sound_recipe.h"

namespace engine {

using Instruments = std::map<std::string, SoundRecipe, std::less<>>; // each recipe plays A (440 Hz)

// Music as text: chords, and tracks with patterns in steps of a scale.
//     {"Bpm": 132, "Key": "D4", "Scale": "Major", "Tracks": [{"Play": "Brass", "A": "1 3 5 . 1+3+5+1' - - ."}]}
// The words of a pattern divide the bar evenly: a number is a step of the scale, "-" holds the note, "." is a rest, "'"
// an octave up, "," an octave down, "x" and "X" are drum hits. "Bars" has one letter per bar, the name of its pattern.
// With "Chord", steps are relative to the bar's chord; "Fold" uses the nearest inversion.
class Tune {
  public:
    struct Note {
        int Start;         // in samples
        int Sample;        // index for Samples()
        float Left, Right; // volumes
        bool IsWet;        // with reverberation
    };

    Tune(const common::JsonValue& value, const Instruments& instruments); // only parses; throws DataError
    void Render();                     // renders the samples of all notes; on any thread
    void SetLoudness(float loudness);  // normalizes one round; call it after Render
    std::vector<float> Bounce() const; // the mixed tune with its decay, in stereo

    const std::string& Name() const { return m_name; }
    int Length() const { return m_length; }                    // of one round, in samples
    const std::vector<Note>& Notes() const { return m_notes; } // sorted by start
    const std::vector<int16_t>& Samples(int index) const { return m_samples[size_t(index)]; }
    const std::vector<std::vector<int16_t>>& AllSamples() const { return m_samples; } // rendered samples, for the cache
    void SetSamples(std::vector<std::vector<int16_t>> made) { m_samples = std::move(made); }

    float RoomMs = 1500, RoomDb = -15, Gain = 1;
    float Db = 0; // relative to its group

  private:
    struct Sound { // a note to render: one per instrument, pitch and length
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
    std::vector<std::vector<int16_t>> m_samples; // by index in m_sounds
    Instruments m_instruments;                   // only those in use
};

} // namespace engine
