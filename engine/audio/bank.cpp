#include "engine/audio/bank.h"

#include <algorithm>
#include <chrono>

namespace engine::sound {

std::vector<float> Bounce(const Tune& tune, bool loop) {
    TunePlayer player(tune, loop);
    std::vector<float> out;
    if (loop) {
        std::vector<float> first(size_t(tune.Frames()) * 2);
        player.Mix(first.data(), tune.Frames());
        out.resize(first.size());
        player.Mix(out.data(), tune.Frames());
        return out;
    }
    int tail = int(tune.RoomMs * 0.7f) * Rate / 1000;
    while (!player.Ended() || tail > 0) {
        if (player.Ended()) tail -= 1024;
        out.resize(out.size() + 2048);
        player.Mix(out.data() + out.size() - 2048, 1024);
    }
    return out;
}

Bank Bank::Load(const std::string& file) {
    Bank bank;
    auto last = std::chrono::steady_clock::now();
    auto took = [&](std::string part) {
        auto now = std::chrono::steady_clock::now();
        bank.Took.emplace_back(std::move(part), std::chrono::duration<double, std::milli>(now - last).count()), last = now;
    };
    auto document = common::JsonDocument::Load(file);
    const auto& root = document.Root();
    for (auto& group : root.At("Groups")) bank.Groups.emplace(group.Name(), float(group.AsDouble()));
    auto level = [&](const common::JsonValue& value) {
        auto found = bank.Groups.find(value.At("Group").AsText());
        if (found == bank.Groups.end()) value.Fail("no such group");
        return found->second;
    };
    for (auto& value : root.At("Instruments")) {
        bank.Plays.emplace(value.Name(), ReadRecipe(value));
        RefuseUnknown(value);
    }
    took("reading");
    for (auto& value : root.At("Sounds")) {
        Recipe recipe = ReadRecipe(value);
        if (auto* tune = value.Take("Tune")) { // a jingle: written as music, kept as a clip
            auto stereo = Bounce(Tune(*tune, bank.Plays), false);
            std::vector<float> mono;
            for (size_t i = 0; i < stereo.size(); i += 2) mono.push_back(stereo[i] + stereo[i + 1]);
            bank.Clips.push_back(Finish(recipe, std::move(mono), level(value)));
        } else {
            bank.Clips.push_back(Finish(recipe, Render(recipe), level(value)));
        }
        RefuseUnknown(value);
    }
    took("sounds");
    for (auto& value : root.At("Music")) {
        auto tune = std::make_unique<Tune>(value, bank.Plays);
        took("notes of " + tune->Name());
        tune->Gain = FromDb(bank.Groups.at("Music") + tune->Db - Loudness(Bounce(*tune, false), 2));
        took("its loudness");
        bank.Tunes.push_back(std::move(tune));
    }
    return bank;
}

} // namespace engine::sound
