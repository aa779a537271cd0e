#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "common/json.h"

// The definition of a synthesized sound: layers, each with a waveform, pitch, filters and an envelope. Times are in ms.
//     "Pistol": {"Group": "Shots", "Layers": [
//         {"Wave": "Noise", "Band": [2300, 40, 1500], "Q": 2, "Env": [0.3, 6, 110], "Drive": 8}]}
namespace engine {

// A constant, such as 900, or a value that changes over time: [2400, 30, 900, 100, 300] goes from 2400 to 900 within 30
// ms, then to 300 within 100 ms.
class SoundRamp {
  public:
    SoundRamp() = default;
    SoundRamp(float value) : m_points{{0, value}} {}
    explicit SoundRamp(const common::JsonValue& value);
    bool IsSet() const { return !m_points.empty(); }
    float At(float ms) const; // exponential interpolation, which sounds even

  private:
    struct Point {
        float Ms, Value;
    };
    std::vector<Point> m_points;
};

enum class SoundWave : uint8_t { Sine, Triangle, Saw, Square, Noise };

struct SoundLayer {
    SoundWave Wave = SoundWave::Sine;
    std::vector<float> At{0};    // start times in ms; the layer plays once for each
    float Rise = 0, Fade = 0;    // changes from one start time to the next, in semitones and dB
    SoundRamp Pitch{440};        // in Hz
    float Attack = 0.5f;         // in ms
    float Hold = 0, Decay = 100; // in ms
    bool Sustain = false;        // holds the note for its full length
    float Detune = 0;            // in cents; above 0: three detuned oscillators
    float FmRatio = 0;           // frequency modulation: the modulator's frequency relative to the pitch
    SoundRamp FmDepth;
    SoundRamp Low, High, Band; // cutoff frequencies in Hz of a low-pass, high-pass and band-pass filter
    float Q = 0.7f;
    float Drive = 0; // saturation in dB, which adds overtones
    float VibratoHz = 0, VibratoCents = 0;
    float TremoloHz = 0, TremoloDepth = 0;
    float Db = 0; // level relative to the other layers, measured over the loudest 10 ms
};

struct SoundRecipe {
    std::string Name, Group;
    std::vector<SoundLayer> Layers;
    float Drive = 0;              // saturation of all layers together, in dB
    float EchoMs = 0, EchoDb = 0; // decaying echoes
    float RoomMs = 0, RoomDb = 0; // reverberation: time to decay by 60 dB, level
    float Loop = 0;               // length in ms of a seamless loop; 0: no loop
    float Length = 0;             // minimum length in ms, padded with silence
    float Db = 0;                 // relative to its group
};

SoundRecipe ReadSoundRecipe(const common::JsonValue& value);
std::vector<SoundLayer> ReadSoundLayers(const common::JsonValue& list);

// These mark the members that they read; RefuseUnknown then throws DataError for any others, such as typing errors.
float TakeNumber(const common::JsonValue& object, std::string_view name, float otherwise);
bool TakeFlag(const common::JsonValue& object, std::string_view name);
void TakePair(const common::JsonValue& object, std::string_view name, float& first, float& second);
void RefuseUnknown(const common::JsonValue& object);

inline float FromDb(float db) { return __builtin_powf(10, db / 20); }

} // namespace engine
