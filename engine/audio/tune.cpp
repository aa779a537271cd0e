#include "engine/audio/tune.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>

#include "common/text.h"
#include "engine/audio/loudness.h"
#include "engine/audio/sound_clip.h"
#include "engine/audio/synth.h"
#include "engine/audio/tune_player.h"

namespace engine {

using common::JsonValue;

static std::vector<std::string> Words(std::string_view text, char between) { // ignores repeated separators
    std::vector<std::string> words = common::Split(text, between);
    std::erase(words, "");
    return words;
}

static int ReadKey(const JsonValue& value) { // parses "D4" or "F#3" as a MIDI note number: A4 is 69
    std::string_view text = value.AsText();
    size_t letter = text.empty() ? text.npos : std::string_view("C D EF G A B").find(text[0]);
    bool isSharp = text.size() == 3 && text[1] == '#';
    bool isNote = letter != text.npos && text[0] != ' ' && text.size() == (isSharp ? 3u : 2u);
    if (!isNote || text.back() < '0' || text.back() > '9') value.Fail("expected a note such as D4");
    return int(letter) + isSharp + 12 * (text.back() - '0' + 1);
}

using Scale = std::array<int, 7>; // semitones of the seven steps
static Scale ReadScale(const JsonValue& value) {
    if (value.AsText() == "Major") return {0, 2, 4, 5, 7, 9, 11};
    if (value.AsText() == "Minor") return {0, 2, 3, 5, 7, 8, 10};
    if (value.AsText() == "Dorian") return {0, 2, 3, 5, 7, 9, 10};
    value.Fail("no such scale");
}

// The settings of one track.
struct Tune::Track {
    const JsonValue& Json;
    const SoundRecipe& Instrument;
    int Octave; // in semitones
    float Gain, Pan;
    bool IsChord, IsFolded, IsDry;
};

struct Tune::Reader {
    Tune& Made;
    float Bar; // length in samples
    int Key;
    engine::Scale Scale;
    std::vector<std::string> Chords;

    int Semitones(int step) const { // semitones above the key's root for a step of the scale
        int octave = int(std::floor(float(step) / 7));
        return Scale[size_t(step - 7 * octave)] + 12 * octave;
    }

    // Parses a step of the scale with octave marks and sharps, as "5'" or "3#". Returns semitones relative to A4.
    int Pitch(const Track& track, const std::string& tone, int root) const {
        int step = 0;
        auto [end, error] = std::from_chars(tone.data(), tone.data() + tone.size(), step);
        if (error != std::errc() || step < -50 || step > 50) track.Json.Fail("no such note: " + tone);
        int semitone = Semitones(step - 1 + (track.IsChord ? root : 0));
        if (track.IsFolded) semitone = ((semitone + 5) % 12 + 12) % 12 - 5;
        for (const char* sign = end; sign < tone.data() + tone.size(); ++sign) {
            if (*sign == '\'')
                semitone += 12;
            else if (*sign == ',')
                semitone -= 12;
            else if (*sign == '#')
                semitone += 1;
            else
                track.Json.Fail("no such note: " + tone);
        }
        return semitone + Key + track.Octave - 69;
    }

    void AddNote(const Track& track, const std::string& tone, int root, int start, float length, bool isOnBeat) {
        int semitone = 0;
        float loud = isOnBeat ? 1 : 0.85f;
        if (tone == "X")
            loud = 1;
        else if (tone == "x")
            loud = 0.6f;
        else if (tone == "o")
            loud = 0.3f;
        else
            semitone = Pitch(track, tone, root);
        bool isHeld = std::ranges::any_of(track.Instrument.Layers, &SoundLayer::Sustain);
        int sound = Made.SoundOf({track.Instrument.Name, semitone, isHeld ? int(length * 1000 / SoundRate) : 0});
        float angle = (track.Pan + 1) * std::numbers::pi_v<float> / 4, gain = track.Gain * loud / 32768;
        Made.m_notes.push_back({start, sound, gain * std::cos(angle), gain * std::sin(angle), !track.IsDry});
    }

    void ReadBar(const Track& track, size_t bar, char pattern) {
        if (pattern == '.') return;
        std::string name(1, pattern);
        std::vector<std::string> words = Words(track.Json.At(name).AsText(), ' ');
        track.Json.Take(name);
        if (words.empty()) track.Json.Fail("an empty pattern");
        float step = Bar / float(words.size());
        int root = Chords.empty() ? 0 : Chords[bar][0] - '1';
        for (size_t i = 0; i < words.size(); ++i) {
            if (words[i] == "." || words[i] == "-") continue;
            size_t held = 1;
            while (i + held < words.size() && words[i + held] == "-") ++held;
            int start = int(std::lround(float(bar) * Bar + float(i) * step));
            for (const std::string& tone : Words(words[i], '+'))
                AddNote(track, tone, root, start, float(held) * step, i % 4 == 0);
        }
    }

    size_t ReadTrack(const JsonValue& json, const Instruments& instruments) { // returns its number of bars
        const JsonValue& play = json.At("Play");
        json.Take("Play");
        auto instrument = instruments.find(play.AsText());
        if (instrument == instruments.end()) play.Fail("no such instrument");
        Made.m_instruments.insert(*instrument);
        Track track{json,
                    instrument->second,
                    int(TakeNumber(json, "Octave", 0)) * 12,
                    FromDb(TakeNumber(json, "Db", 0)),
                    TakeNumber(json, "Pan", 0),
                    TakeFlag(json, "Chord"),
                    TakeFlag(json, "Fold"),
                    TakeFlag(json, "Dry")};
        std::string order = "A";
        if (auto* bars = json.Take("Bars")) order = bars->AsText();
        std::erase(order, ' ');
        if (!Chords.empty() && order.size() != Chords.size()) json.Fail("Bars and Chords differ in length");
        for (size_t bar = 0; bar < order.size(); ++bar) ReadBar(track, bar, order[bar]);
        RefuseUnknown(json);
        return order.size();
    }
};

int Tune::SoundOf(const Sound& sound) {
    auto it = std::ranges::find(m_sounds, sound);
    if (it == m_sounds.end()) it = m_sounds.insert(it, sound);
    return int(it - m_sounds.begin());
}

Tune::Tune(const JsonValue& value, const Instruments& instruments) : m_name(value.Name()) {
    const JsonValue &speed = value.At("Bpm"), &key = value.At("Key"), &scale = value.At("Scale");
    if (speed.AsDouble() < 10) speed.Fail("expected at least 10 beats a minute");
    Reader reader{*this, 4 * 60 / float(speed.AsDouble()) * SoundRate, ReadKey(key), ReadScale(scale), {}};
    if (auto* chords = value.Take("Chords")) reader.Chords = Words(chords->AsText(), ' ');
    TakePair(value, "Room", RoomMs, RoomDb);
    Db = TakeNumber(value, "Db", 0);
    size_t bars = reader.Chords.size();
    for (const JsonValue& track : value.At("Tracks").AsList())
        bars = std::max(bars, reader.ReadTrack(track, instruments));
    for (const char* name : {"Bpm", "Key", "Scale", "Tracks", "Group"}) value.Take(name);
    RefuseUnknown(value);
    if (bars == 0) value.Fail("it has no bars");
    std::ranges::stable_sort(m_notes, {}, &Note::Start);
    m_length = int(std::lround(float(bars) * reader.Bar));
}

void Tune::Render() {
    m_samples.clear();
    for (const Sound& sound : m_sounds) {
        const SoundRecipe& instrument = m_instruments.find(sound.Instrument)->second;
        std::vector<float> samples =
            RenderSound(instrument, std::exp2(float(sound.Semitone) / 12), float(sound.HoldMs));
        float peak = 1e-9f;
        for (float x : samples) peak = std::max(peak, std::abs(x));
        while (!samples.empty() && std::abs(samples.back()) < peak * 0.0005f) samples.pop_back();
        auto& made = m_samples.emplace_back();
        made.reserve(samples.size());
        for (float x : samples) made.push_back(int16_t(x / peak * 32000));
    }
}

std::vector<float> Tune::Bounce() const {
    TunePlayer player(*this, false);
    constexpr int Block = 1024;
    std::vector<float> out;
    int tail = int(RoomMs * 0.7f) * SoundRate / 1000; // the decay of the reverberation
    while (!player.HasEnded() || tail > 0) {
        if (player.HasEnded()) tail -= Block;
        out.resize(out.size() + 2 * Block);
        player.Mix(&out[out.size() - 2 * Block], Block);
    }
    return out;
}

void Tune::SetLoudness(float loudness) { Gain = FromDb(loudness + Db - LoudnessOf(Bounce(), 2)); }

} // namespace engine
