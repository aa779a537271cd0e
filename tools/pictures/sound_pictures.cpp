#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numbers>

#include "client/setup/offline_battle_scene.h"
#include "common/format.h"
#include "engine/app/application.h"
#include "engine/audio/audio.h"
#include "engine/audio/loudness.h"
#include "engine/audio/mixer.h"
#include "engine/audio/spectrum.h"
#include "engine/render/picture.h"
#include "engine/render/texture.h"
#include "engine/scene/template.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/sprite.h"
#include "engine/ui/text.h"
#include "tools/pictures/pictures.h"

// Draws sounds as waveforms and spectra, which show whether they are too loud, too long, too similar or clipped.
namespace tools {
namespace {

constexpr int Width = 1600, Height = 900, Columns = 8, Rows = 6;
constexpr int CellWidth = Width / Columns, CellHeight = Height / Rows, Title = 34, Gap = 6;

using Samples = std::vector<float>; // one channel

// Spectrum of 1024 windowed samples.
std::vector<float> SpectrumAt(const float* from, size_t left) {
    std::vector<float> samples(1024);
    for (size_t i = 0; i < samples.size() && i < left; ++i)
        samples[i] = from[i] * (0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * float(i) / 1024)) / 256;
    return engine::Spectrum(samples);
}

struct Sheet {
    engine::Picture Picture{Width, Height, std::vector<uint8_t>(size_t(Width) * Height * 4, 255)};

    void Dot(int x, int y, glm::vec3 color) {
        if (x < 0 || y < 0 || x >= Width || y >= Height) return;
        for (int i = 0; i < 3; ++i)
            Picture.Pixels[size_t((y * Width + x) * 4 + i)] = uint8_t(std::clamp(color[i], 0.f, 1.f) * 255);
    }
    // Draws the waveform, and below it the spectrogram from 60 Hz to 16 kHz.
    void Draw(const Samples& samples, int left, int top, int width, int height) {
        const int half = height * 2 / 5;
        for (int x = 0; x < width; ++x) {
            const size_t from = samples.size() * size_t(x) / size_t(width);
            const size_t to = std::max(from + 1, samples.size() * size_t(x + 1) / size_t(width));
            float low = 0, high = 0;
            for (size_t i = from; i < to && i < samples.size(); ++i) {
                low = std::min(low, samples[i]);
                high = std::max(high, samples[i]);
            }
            const bool isHot = std::max(high, -low) > 0.95f;
            for (int y = 0; y < half; ++y) {
                const float value = 1 - 2 * float(y) / float(half - 1);
                const bool isIn = value <= high + 0.02f && value >= low - 0.02f;
                Dot(left + x, top + y,
                    !isIn   ? glm::vec3(0.1f, 0.12f, 0.2f)
                    : isHot ? glm::vec3(1, 0.3f, 0.2f)
                            : glm::vec3(0.4f, 0.85f, 1));
            }
            const std::vector<float> strengths =
                SpectrumAt(samples.data() + from, samples.size() - std::min(from, samples.size()));
            for (int y = half + 2; y < height; ++y) {
                const float part = 1 - float(y - half - 2) / float(height - half - 3);
                const float hz = 60 * std::pow(16000 / 60.f, part);
                const size_t bin = std::min(strengths.size() - 1, size_t(hz * 1024 / engine::SoundRate + 0.5f));
                const float loud = std::clamp((20 * std::log10(strengths[bin] + 1e-6f) + 80) / 70, 0.f, 1.f);
                Dot(left + x, top + y, {loud * 1.6f, loud * loud * 1.2f, 0.25f + 0.6f * loud * (1 - loud)});
            }
        }
    }
};

struct Label {
    int X, Y;
    std::string Text;
};

void Write(engine::Application& app, Sheet& sheet, const std::vector<Label>& labels,
           const std::filesystem::path& file) {
    std::vector<uint8_t> pixels; // bottom row first
    for (int y = Height; y-- > 0;)
        pixels.insert(pixels.end(), &sheet.Picture.Pixels[size_t(y * Width * 4)],
                      &sheet.Picture.Pixels[size_t(y * Width * 4)] + Width * 4);
    engine::Sprites::Add("SoundSheet", engine::MakeTexture({.Width = Width, .Height = Height}, pixels.data()));
    engine::Object& root = engine::NewObject("Sounds");
    root.Add<engine::Canvas>();
    const float unit = engine::Screen::Unit();
    auto place = [&](int x, int y, int width, int height) -> engine::Object& {
        engine::Object& made = engine::NewObject("Part", &root);
        made.Rect = std::make_unique<engine::Rect>();
        made.Rect->AnchorMin = made.Rect->AnchorMax = made.Rect->Pivot = {0, 1};
        made.Rect->Position = glm::vec2(x, -y) / unit;
        made.Rect->SizeDelta = glm::vec2(width, height) / unit;
        return made;
    };
    place(0, 0, Width, Height).Add<engine::Image>().sprite = "SoundSheet";
    for (const Label& label : labels) {
        auto& text = place(label.X, label.Y, CellWidth - Gap, Title).Add<engine::Text>();
        text.text = label.Text;
        text.size = 11;
        text.align = engine::Align::Left;
        text.fit = false;
    }
    app.DrawsPixels = true;
    for (int i = 0; i < 3; ++i) app.Frame(1 / 30.);
    Save(app, file);
    app.DrawsPixels = false;
    root.Destroy();
    app.Frame(1 / 30.);
    std::ranges::fill(sheet.Picture.Pixels, uint8_t(255));
}

// Prints the spectral difference between each pair of sounds, in dB.
void PrintDifferences(const char* kind, const std::vector<const char*>& names) {
    std::printf("%s\n", kind);
    for (const char* name : names) {
        std::printf("  %-16s", name);
        for (const char* other : names)
            std::printf("%6.1f", double(engine::Difference(*engine::FindSound(name), *engine::FindSound(other))));
        std::printf("\n");
    }
}

// All sounds but music, with name, group, loudness and length.
void DrawSounds(engine::Application& app, const std::string& folder) {
    std::vector<engine::SoundRef> clips = engine::Audio::All();
    std::erase_if(clips, [](const engine::SoundRef& clip) { return bool(clip->Music); });
    std::ranges::stable_sort(clips, {}, &engine::SoundClip::Group);
    Sheet sheet;
    std::vector<Label> labels;
    int page = 0;
    for (size_t i = 0; i < clips.size(); ++i) {
        Samples samples(clips[i]->Samples.begin(), clips[i]->Samples.end());
        for (float& x : samples) x /= 32768;
        const int cell = int(i) % (Columns * Rows), left = cell % Columns * CellWidth,
                  top = cell / Columns * CellHeight;
        sheet.Draw(samples, left, top + Title, CellWidth - Gap, CellHeight - Title - Gap);
        const int loud = int(std::lround(engine::LoudnessOf(samples))), ms = int(clips[i]->Seconds() * 1000);
        labels.push_back(
            {left, top,
             common::Format("<color=#102040>{0}\n{1}  {2} LUFS  {3} ms", clips[i]->Name, clips[i]->Group, loud, ms)});
        if (cell + 1 < Columns * Rows && i + 1 < clips.size()) continue;
        Write(app, sheet, labels, std::filesystem::path(folder) / common::Format("sounds-{0}.png", ++page));
        labels.clear();
    }
}

// Prints for each group: its loudest 400 ms, its median level while it plays, and how far it exceeds all other groups
// in its most prominent third-octave band (median and lowest tenth).
void PrintGroups(const engine::SoundParts& groups) {
    constexpr size_t Size = 8192, Bands = 17;
    auto moment = [](const Samples& stereo, size_t from) {
        Samples mono(Size);
        for (size_t i = 0; i < Size && 2 * (from + i) + 1 < stereo.size(); ++i)
            mono[i] = (stereo[2 * (from + i)] + stereo[2 * (from + i) + 1]) / 2;
        return mono;
    };
    auto bands = [](const Samples& samples) {
        const Samples strengths = engine::Spectrum(samples);
        std::array<double, Bands> powers{};
        auto bin = [](size_t band) { return size_t(200 * std::exp2(double(band) / 3) * Size / engine::SoundRate); };
        for (size_t band = 0; band < Bands; ++band)
            for (size_t i = bin(band); i < bin(band + 1); ++i) powers[band] += double(strengths[i]) * strengths[i];
        return powers;
    };
    Samples all;
    for (const auto& [name, part] : groups) {
        all.resize(std::max(all.size(), part.size()));
        for (size_t i = 0; i < part.size(); ++i) all[i] += part[i];
    }
    for (const auto& [name, part] : groups) {
        std::vector<double> loud, over;
        for (size_t from = 0; 2 * (from + Size) < part.size(); from += Size) {
            const Samples own = moment(part, from);
            double power = 1e-12;
            for (float x : own) power += double(x) * x / Size;
            if (power < 1e-6) continue;
            loud.push_back(10 * std::log10(power));
            Samples others = moment(all, from);
            for (size_t i = 0; i < Size; ++i) others[i] -= own[i];
            const auto a = bands(own), b = bands(others);
            double maxRatio = 0;
            for (size_t i = 0; i < Bands; ++i) maxRatio = std::max(maxRatio, a[i] / (b[i] + 1e-3));
            over.push_back(10 * std::log10(maxRatio + 1e-6));
        }
        if (loud.empty()) continue;
        std::ranges::sort(loud);
        std::ranges::sort(over);
        std::printf("  %-16s loudest %5.1f, mostly %5.1f; over the rest %4.0f dB (%3.0f); %2.0f %% of the time\n",
                    name.c_str(), double(engine::LoudnessOf(part, 2)), loud[loud.size() / 2], over[over.size() / 2],
                    over[over.size() / 10], 100. * double(loud.size()) * 2 * Size / double(all.size()));
    }
}

// Records two minutes of a battle on each map: draws two parts of 30 s each and prints levels and dropped sounds.
void DrawBattles(engine::Application& app, const std::string& folder) {
    Sheet sheet;
    std::vector<Label> labels;
    int row = 0;
    for (const char* map : {"Harbour", "Quarry", "Orchard"}) {
        client::OfflineBattleScene battle({.Map = map, .Steered = false});
        std::vector<float> stereo;
        engine::Audio::TakePlayedSounds();
        engine::SoundParts groups;
        engine::Audio::Record(&stereo, &groups);
        double slowest = 0;
        size_t dropped = 0, all = 0;
        for (int i = 0; i < 30 * 120; ++i) {
            const auto start = std::chrono::steady_clock::now();
            engine::Audio::Step(0);
            slowest =
                std::max(slowest, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
            app.Frame(1 / 30.);
            for (const auto& heard : engine::Audio::TakePlayedSounds()) {
                ++all;
                dropped += heard.IsDropped;
            }
        }
        engine::Audio::Record(nullptr);
        float peak = 0;
        int held = 0;
        for (float x : stereo) {
            peak = std::max(peak, std::abs(x));
            held += std::abs(x) > 0.9f;
        }
        const float loudness = engine::LoudnessOf(stereo, 2);
        std::printf("%s: peak %.2f, at the limit %.4f %%, loudest %.1f LUFS, %zu sounds, %zu dropped\n", map,
                    double(peak), 100.0 * held / double(stereo.size()), double(loudness), all, dropped);
        PrintGroups(groups);
        constexpr int Parts = 2;
        for (int part = 0; part < Parts; ++part, ++row) {
            Samples mono;
            const size_t seconds = part == 0 ? 20 : 70, from = seconds * engine::SoundRate * 2;
            for (size_t i = from; i < from + 30 * engine::SoundRate * 2 && i + 1 < stereo.size(); i += 2)
                mono.push_back((stereo[i] + stereo[i + 1]) / 2);
            if (mono.empty()) continue;
            sheet.Draw(mono, 0, row * CellHeight + Title, Width, CellHeight - Title - Gap);
            labels.push_back(
                {0, row * CellHeight, common::Format("<color=#102040>{0}\nfrom {1} s on", map, int(seconds))});
        }
    }
    Write(app, sheet, labels, std::filesystem::path(folder) / "sounds-battles.png");
}

} // namespace

int TakeSoundPictures(const std::string& folder) {
    DrawInto(folder);
    setenv("SDL_AUDIODRIVER", "none", 1); // no sound device: the output is only recorded
    using Clock = std::chrono::steady_clock;
    auto milliseconds = [](Clock::time_point from) {
        return std::chrono::duration<double, std::milli>(Clock::now() - from).count();
    };
    Clock::time_point start = Clock::now();
    const size_t count = engine::Audio::All().size();
    std::printf("%zu sound definitions read in %.1f ms\n", count, milliseconds(start));
    start = Clock::now();
    engine::Audio::WaitUntilRendered();
    size_t bytes = 0;
    for (const auto& clip : engine::Audio::All()) bytes += clip->Samples.size() * 2;
    std::printf("synthesized in %.0f ms; %.1f MB without music\n", milliseconds(start), double(bytes) / 1e6);
    engine::Application app({.Title = "Sounds", .Width = Width, .Height = Height, .Samples = 1});
    app.DrawsPixels = false;
    PrintDifferences("Weapons", {"Pistol", "Rifle", "SubmachineGun", "Shotgun", "LongRifle", "Fists"});
    DrawSounds(app, folder);
    DrawBattles(app, folder);
    return 0;
}

} // namespace tools
