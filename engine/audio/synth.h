#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "common/json.h"

// Makes sounds from recipes: a recipe is a few layers, each a wave with a moving pitch, filters and an envelope.
namespace engine::sound {

constexpr int Rate = 48000;

// A value that may move: 900, or [2400, 30, 900, 100, 300]: from 2400 within 30 ms to 900, in 100 ms more to 300.
class Curve {
  public:
    Curve() = default;
    Curve(float value) : m_points{{0, value}} {}
    explicit Curve(const common::JsonValue& value);
    bool IsSet() const { return !m_points.empty(); }
    float At(float ms) const; // moves by equal ratios, as ears hear

  private:
    struct Point {
        float Ms, Value;
    };
    std::vector<Point> m_points;
};

enum class Wave : uint8_t { Sine, Triangle, Saw, Square, Noise };

struct Layer {
    Wave Shape = Wave::Sine;
    std::vector<float> At{0};    // ms: once for each
    float Rise = 0, Fade = 0;    // semitones and dB from one time to the next
    Curve Pitch{440};            // Hz
    float Attack = 0.5f;         // ms up,
    float Hold = 0, Decay = 100; // ms full, ms down to nothing
    bool Sustain = false;        // held as long as the note
    float Detune = 0;            // cents: three waves side by side
    float FmRatio = 0;           // a sine of RATIO times the pitch bends the wave
    Curve FmDepth;
    Curve Low, High, Band; // filters: what passes lies below, above, around so many Hz
    float Q = 0.7f;
    float Drive = 0;                      // dB into a soft limit: adds overtones
    float VibratoHz = 0, VibratoCents = 0;
    float TremoloHz = 0, TremoloDepth = 0;
    float Db = 0; // its loudest 10 ms, against the other layers'
};

struct Recipe {
    std::string Name, Group;
    std::vector<Layer> Layers;
    float Drive = 0;              // dB, over all layers
    float EchoMs = 0, EchoDb = 0; // repeats, each duller
    float RoomMs = 0, RoomDb = 0; // reverberation: time to fall by 60 dB, level
    float Loop = 0;               // ms: a clip without ends
    float Db = 0;                 // against its group
};

struct Clip {
    std::string Name, Group;
    int Channels = 1;
    bool Loop = false;
    std::vector<int16_t> Samples;
    float Seconds() const { return float(Samples.size()) / float(Channels * Rate); }
};

// Reverberation: what goes in comes back from four combs of different lengths, left and right apart.
class Room {
  public:
    Room(float ms, float db);
    void Add(const float* mono, float* stereo, int frames);

  private:
    struct Line {
        std::vector<float> Buffer;
        size_t At = 0;
        float Back = 0, Dull = 0;
    };
    float m_gain;
    Line m_combs[2][4], m_passes[2][2];
};

Recipe ReadRecipe(const common::JsonValue& value);
std::vector<float> Render(const Recipe& recipe, float ratio = 1, float holdMs = 0); // ratio: note against A (440 Hz)

// The loudest 400 ms as ears weigh it (ITU-R BS.1770), in LUFS.
float Loudness(const std::vector<float>& samples, int channels = 1);
// Brings the loudness to the level, softly limits peaks, cuts the silent end.
Clip Finish(const Recipe& recipe, std::vector<float> samples, float level, int channels = 1);

// DataError for members that nobody took: a typing error.
void RefuseUnknown(const common::JsonValue& object);
float Number(const common::JsonValue& object, std::string_view name, float otherwise);

inline float FromDb(float db) { return __builtin_powf(10, db / 20); }

} // namespace engine::sound
