#include "engine/audio/sound_recipe.h"

#include <algorithm>
#include <cmath>

namespace engine {

using common::JsonValue;

static std::vector<float> Floats(const JsonValue& value) {
    if (value.IsNumber()) return {float(value.AsDouble())};
    std::vector<float> numbers;
    for (const JsonValue& item : value.AsList()) numbers.push_back(float(item.AsDouble()));
    return numbers;
}

static void CheckTime(const JsonValue& value, float ms) { // the synthesizer relies on this range
    if (ms < 0 || ms > 120'000) value.Fail("expected times of 0 to 120,000 ms");
}
static std::vector<float> Times(const JsonValue& value) {
    std::vector<float> times = Floats(value);
    for (float ms : times) CheckTime(value, ms);
    return times;
}

SoundRamp::SoundRamp(const JsonValue& value) {
    std::vector<float> numbers = Floats(value);
    if (numbers.size() % 2 == 0) value.Fail("expected a number or [value, ms, value, ...]");
    float ms = 0;
    for (size_t i = 0; i < numbers.size(); i += 2) {
        if (i > 0) ms += numbers[i - 1];
        m_points.push_back({ms, std::max(numbers[i], 1e-3f)});
    }
}

float SoundRamp::At(float ms) const {
    for (size_t i = 1; i < m_points.size(); ++i) {
        const Point &a = m_points[i - 1], &b = m_points[i];
        if (ms < b.Ms) return a.Value * std::pow(b.Value / a.Value, (ms - a.Ms) / (b.Ms - a.Ms));
    }
    return m_points.back().Value;
}

float TakeNumber(const JsonValue& object, std::string_view name, float otherwise) {
    const JsonValue* value = object.Take(name);
    return value ? float(value->AsDouble()) : otherwise;
}
bool TakeFlag(const JsonValue& object, std::string_view name) {
    const JsonValue* value = object.Take(name);
    return value && value->AsBool();
}
void TakePair(const JsonValue& object, std::string_view name, float& first, float& second) {
    const JsonValue* value = object.Take(name);
    if (!value) return;
    if (value->AsList().Count() != 2) value->Fail("expected two numbers");
    first = float((*value)[0].AsDouble());
    second = float((*value)[1].AsDouble());
}
void RefuseUnknown(const JsonValue& object) {
    for (const JsonValue& member : object)
        if (!member.Taken()) member.Fail("no such setting");
}

static SoundWave ReadWave(const JsonValue& value) {
    constexpr std::string_view names[] = {"Sine", "Triangle", "Saw", "Square", "Noise"};
    auto it = std::ranges::find(names, value.AsText());
    if (it == std::end(names)) value.Fail("no such wave");
    return SoundWave(it - std::begin(names));
}

static SoundLayer ReadLayer(const JsonValue& value) {
    SoundLayer layer;
    if (auto* wave = value.Take("Wave")) layer.Wave = ReadWave(*wave);
    if (auto* at = value.Take("At")) layer.At = Times(*at);
    std::pair<const char*, SoundRamp*> ramps[] = {
        {"Pitch", &layer.Pitch}, {"Low", &layer.Low}, {"High", &layer.High}, {"Band", &layer.Band}};
    for (auto [name, ramp] : ramps)
        if (auto* moving = value.Take(name)) *ramp = SoundRamp(*moving);
    if (auto* envelope = value.Take("Env")) {
        std::vector<float> times = Times(*envelope);
        if (times.size() == 2) times.insert(times.begin() + 1, 0);
        if (times.size() != 3) envelope->Fail("expected [attack, decay] or [attack, hold, decay]");
        layer.Attack = times[0];
        layer.Hold = times[1];
        layer.Decay = std::max(times[2], 3.f);
    }
    if (auto* bend = value.Take("Fm")) {
        if (bend->AsList().Count() != 2) bend->Fail("expected [ratio, depth]");
        layer.FmRatio = float((*bend)[0].AsDouble());
        layer.FmDepth = SoundRamp((*bend)[1]);
    }
    layer.Sustain = TakeFlag(value, "Sustain");
    TakePair(value, "Vibrato", layer.VibratoHz, layer.VibratoCents);
    TakePair(value, "Tremolo", layer.TremoloHz, layer.TremoloDepth);
    layer.Rise = TakeNumber(value, "Rise", 0);
    layer.Fade = TakeNumber(value, "Fade", 0);
    layer.Detune = TakeNumber(value, "Detune", 0);
    layer.Q = TakeNumber(value, "Q", 0.7f);
    layer.Drive = TakeNumber(value, "Drive", 0);
    layer.Db = TakeNumber(value, "Db", 0);
    RefuseUnknown(value);
    return layer;
}

std::vector<SoundLayer> ReadSoundLayers(const JsonValue& list) {
    std::vector<SoundLayer> layers;
    for (const JsonValue& layer : list.AsList()) layers.push_back(ReadLayer(layer));
    return layers;
}

SoundRecipe ReadSoundRecipe(const JsonValue& value) {
    SoundRecipe recipe;
    recipe.Name = value.Name();
    if (auto* group = value.Take("Group")) recipe.Group = group->AsText();
    if (auto* layers = value.Take("Layers")) recipe.Layers = ReadSoundLayers(*layers);
    TakePair(value, "Echo", recipe.EchoMs, recipe.EchoDb);
    TakePair(value, "Room", recipe.RoomMs, recipe.RoomDb);
    recipe.Drive = TakeNumber(value, "Drive", 0);
    recipe.Loop = TakeNumber(value, "Loop", 0);
    recipe.Length = TakeNumber(value, "Length", 0);
    recipe.Db = TakeNumber(value, "Db", 0);
    for (float ms : {recipe.EchoMs, recipe.RoomMs, recipe.Loop, recipe.Length}) CheckTime(value, ms);
    if (recipe.Loop > 0 && recipe.Loop < 100) value.Fail("expected a loop of at least 100 ms");
    return recipe;
}

} // namespace engine
