#include "engine/audio/tune.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <sstream>
#include <tuple>

namespace engine::sound {

using common::JsonValue;

namespace {

std::vector<std::string> Words(std::string_view text) {
    std::istringstream in{std::string(text)};
    std::vector<std::string> out;
    for (std::string word; in >> word;) out.push_back(word);
    return out;
}

int ReadKey(const JsonValue& value) { // "D4", "F#3"
    std::string_view text = value.AsText();
    size_t letter = std::string_view("C D EF G A B").find(text.empty() ? ' ' : text[0]);
    bool sharp = text.size() == 3 && text[1] == '#';
    if (letter > 11 || text[0] == ' ' || text.size() != (sharp ? 3u : 2u)) value.Fail("a note like D4 is wanted");
    return int(letter) + sharp + 12 * (text.back() - '0' + 1);
}

const std::array<int, 7>& ReadScale(const JsonValue& value) {
    static const std::array<int, 7> major{0, 2, 4, 5, 7, 9, 11}, minor{0, 2, 3, 5, 7, 8, 10}, dorian{0, 2, 3, 5, 7, 9, 10};
    if (value.AsText() == "Major") return major;
    if (value.AsText() == "Minor") return minor;
    if (value.AsText() == "Dorian") return dorian;
    value.Fail("no such scale");
}

} // namespace

Tune::Tune(const JsonValue& value, const Instruments& instruments) : m_name(value.Name()) {
    float bar = 4 * 60 / float(value.At("Bpm").AsDouble()) * Rate;
    value.Take("Bpm"), value.Take("Group");
    int key = ReadKey(*value.Take("Key"));
    const auto& scale = ReadScale(*value.Take("Scale"));
    auto semitones = [&](int step) { // 0: the key's note
        int octave = int(std::floor(float(step) / 7));
        return scale[size_t(step - 7 * octave)] + 12 * octave;
    };
    std::vector<std::string> chords;
    if (auto* v = value.Take("Chords")) chords = Words(v->AsText());
    if (auto* v = value.Take("Room")) RoomMs = float((*v)[0].AsDouble()), RoomDb = float((*v)[1].AsDouble());
    Db = Number(value, "Db", 0);

    std::map<std::tuple<std::string, int, int>, int> made;
    size_t bars = chords.size();
    for (const JsonValue& track : value.Take("Tracks")->AsList()) {
        const JsonValue& play = *track.Take("Play");
        auto instrument = instruments.find(play.AsText());
        if (instrument == instruments.end()) play.Fail("no such instrument");
        int octave = int(Number(track, "Octave", 0)) * 12;
        float gain = FromDb(Number(track, "Db", 0)), pan = Number(track, "Pan", 0);
        auto flag = [&](std::string_view name) { auto* v = track.Take(name); return v && v->AsBool(); };
        bool chord = flag("Chord"), fold = flag("Fold"), dry = flag("Dry");
        std::string order = "A";
        if (auto* v = track.Take("Bars")) order = v->AsText();
        std::erase(order, ' ');
        if (!chords.empty() && order.size() != bars) track.Fail("Bars has " + std::to_string(order.size()) + " bars, Chords " + std::to_string(bars));
        bars = std::max(bars, order.size());
        for (size_t b = 0; b < order.size(); b++) {
            if (order[b] == '.') continue;
            auto words = Words(track.At(std::string_view(&order[b], 1)).AsText());
            track.Take(std::string_view(&order[b], 1));
            float step = bar / float(words.size());
            int root = chords.empty() ? 0 : chords[b][0] - '1';
            for (size_t s = 0; s < words.size(); s++) {
                if (words[s] == "." || words[s] == "-") continue;
                size_t length = 1;
                while (s + length < words.size() && words[s + length] == "-") length++;
                int start = int(std::lround(float(b) * bar + float(s) * step));
                std::istringstream tones(words[s]);
                for (std::string tone; std::getline(tones, tone, '+');) {
                    int semitone = 0;
                    float loud = s % 4 ? 0.85f : 1;
                    if (tone == "x" || tone == "X" || tone == "o") {
                        loud = tone == "X" ? 1 : tone == "x" ? 0.6f : 0.3f;
                    } else {
                        size_t used = 0;
                        int degree = std::stoi(tone, &used) - 1 + (chord ? root : 0);
                        semitone = semitones(degree);
                        if (fold) semitone = ((semitone + 5) % 12 + 12) % 12 - 5; // the nearest inversion
                        for (char c : tone.substr(used))
                            semitone += c == '\'' ? 12 : c == ',' ? -12 : c == '#' ? 1 : (track.Fail("no such note: " + tone), 0);
                        semitone += key + octave - 69;
                    }
                    bool sustain = std::ranges::any_of(instrument->second.Layers, &Layer::Sustain);
                    int holdMs = sustain ? int(float(length) * step * 1000 / Rate) : 0;
                    auto [entry, isNew] = made.try_emplace({instrument->first, semitone, holdMs}, int(m_clips.size()));
                    if (isNew) {
                        auto samples = Render(instrument->second, std::exp2(float(semitone) / 12), float(holdMs));
                        float peak = 1e-9f;
                        for (float x : samples) peak = std::max(peak, std::abs(x));
                        while (!samples.empty() && std::abs(samples.back()) < peak * 0.0005f) samples.pop_back();
                        auto& clip = m_clips.emplace_back();
                        for (float x : samples) clip.push_back(int16_t(x / peak * 32000));
                    }
                    float angle = (pan + 1) * std::numbers::pi_v<float> / 4, g = gain * loud / 32768;
                    m_notes.push_back({start, entry->second, g * std::cos(angle), g * std::sin(angle), !dry});
                }
            }
        }
        RefuseUnknown(track);
    }
    RefuseUnknown(value);
    std::ranges::stable_sort(m_notes, {}, &Note::Start);
    m_frames = int(std::lround(float(bars) * bar));
}

size_t Tune::Bytes() const {
    size_t bytes = m_notes.size() * sizeof(Note);
    for (auto& clip : m_clips) bytes += clip.size() * 2;
    return bytes;
}

TunePlayer::TunePlayer(const Tune& tune, bool loop) : m_tune(tune), m_loop(loop), m_room(tune.RoomMs, tune.RoomDb) {}

void TunePlayer::Mix(float* stereo, int frames) {
    constexpr int Block = 256;
    const auto& notes = m_tune.Notes();
    while (frames > 0) {
        int count = std::min({frames, Block, m_loop ? m_tune.Frames() - m_frame : Block});
        float dry[2 * Block] = {}, wet[Block] = {};
        auto add = [&](Voice& voice, int from) {
            const auto& samples = m_tune.Samples(voice.Note->Clip);
            int n = std::min(count - from, int(samples.size() - voice.At));
            for (int i = 0; i < n; i++) {
                float x = samples[voice.At + size_t(i)], l = x * voice.Note->Left, r = x * voice.Note->Right;
                dry[2 * (from + i)] += l, dry[2 * (from + i) + 1] += r;
                if (voice.Note->Wet) wet[from + i] += l + r;
            }
            voice.At += size_t(n);
        };
        for (Voice& voice : m_voices) add(voice, 0);
        for (; m_next < notes.size() && notes[m_next].Start < m_frame + count; m_next++) {
            Voice voice{&notes[m_next], 0};
            add(voice, std::max(0, notes[m_next].Start - m_frame));
            m_voices.push_back(voice);
        }
        std::erase_if(m_voices, [&](const Voice& v) { return v.At >= m_tune.Samples(v.Note->Clip).size(); });
        m_room.Add(wet, dry, count);
        for (int i = 0; i < 2 * count; i++) stereo[i] += dry[i] * m_tune.Gain;
        stereo += 2 * count, frames -= count, m_frame += count;
        if (m_loop && m_frame >= m_tune.Frames()) m_frame = 0, m_next = 0;
    }
}

} // namespace engine::sound
