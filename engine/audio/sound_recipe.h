#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "common/json.h"

// What a sound is made from: a few layers, each a wave with a moving pitch, filters and an envelope. Times are in ms.
//     "Pistol": {"Group": "Shots", "Layers": [
//         {"Wave": "Noise", "Band": [2300, 40, 1500], "Q": 2, "Env": [0.3, 6, 110], "Drive": 8}]}
namespace engine {

// A value that may move: 900, or [2400, 30, 900, 100, 300]: from 2400 within 30 ms to 900, in 100 ms more to 300.
class SoundRamp {
  public:
    SoundRamp() = default;
    SoundRamp(float value) : m_points{{0, value}} {}
    explicit SoundRamp(const common::JsonValue& value);
    bool IsSet() const { return !m_points.empty(); }
    float At(float ms) const; // moves by equal ratios, as ears hear

  private:
    struct Point {
        float Ms, Value;
    };
    std::vector<Point> m_points;
};

enum class SoundWave : uint8_t { Sine, Triangle, Saw, Square, Noise };

struct SoundLayer {
    SoundWave Wave = SoundWave::Sine;
    std::vector<float> At{0};    // ms: once for each
    float Rise = 0, Fade = 0;    // semitones and dB from one time to the next
    SoundRamp Pitch{440};        // Hz
    float Attack = 0.5f;         // ms up,
    float Hold = 0, Decay = 100; // ms full, ms down to nothing
    bool Sustain = false;        // held as long as the note
    float Detune = 0;            // cents: three waves side by side
    float FmRatio = 0;           // a sine of RATIO times the pitch bends the wave
    SoundRamp FmDepth;
    SoundRamp Low, High, Band; // filters: what passes lies below, above, around so many Hz
    float Q = 0.7f;
    float Drive = 0; // dB into a soft limit: adds overtones
    float VibratoHz = 0, VibratoCents = 0;
    float TremoloHz = 0, TremoloDepth = 0;
    float Db = 0; // its loudest 10 ms, against the other layers'
};

struct SoundRecipe {
    std::string Name, Group;
    std::vector<SoundLayer> Layers;
    float Drive = 0;              // dB, over all layers
    float EchoMs = 0, EchoDb = 0; // repeats, each duller
    float RoomMs = 0, RoomDb = 0; // reverberation: time to fall by 60 dB, level
    float Loop = 0;               // ms: a clip without ends
    float Db = 0;                 // against its group
};

SoundRecipe ReadSoundRecipe(const common::JsonValue& value);
std::vector<SoundLayer> ReadSoundLayers(const common::JsonValue& list);

// Reading by name: what nobody took at the end is a typing error.
float TakeNumber(const common::JsonValue& object, std::string_view name, float otherwise);
bool TakeFlag(const common::JsonValue& object, std::string_view name);
void TakePair(const common::JsonValue& object, std::string_view name, float& first, float& second);
void RefuseUnknown(const common::JsonValue& object); // DataError

inline float FromDb(float db) { return __builtin_powf(10, db / 20); }

} // namespace engine
