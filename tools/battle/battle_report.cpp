#include "tools/battle/battle_report.h"

#include <algorithm>
#include <cstdio>

#include "common/json_record.h"
#include "sim/model/components.h"
#include "tools/measure.h"

namespace tools {

using namespace sim;

namespace {

struct Standing {
    int32_t userId, hero, team, level, rank, kills, harm;
    RECORD(Standing, 0, userId, hero, team, level, rank, kills, harm)
};
std::vector<Standing> Standings(LocalBattle& battle) { // sorted by rank
    std::vector<Standing> all;
    Frame& frame = battle.Frame();
    for (auto [entity, record] : frame.All<KdaRecord>()) {
        const InputLink* link = frame.TryGet<InputLink>(entity);
        const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
        const Avatar* avatar = frame.TryGet<Avatar>(entity);
        if (!link || !avatar) continue;
        const KdaRecordData& data = record->ResultData;
        all.push_back({link->UserId, avatar->AvatarId, squad ? squad->Flag : 0, battle.LevelOf(link->UserId), data.Rank,
                       data.KillNum, data.TotalHarmVal});
    }
    std::ranges::stable_sort(all, {}, &Standing::rank);
    return all;
}

struct TickTimes { // in microseconds
    double median = 0, p99 = 0, max = 0;
    RECORD(TickTimes, 0, median, p99, max)

    explicit TickTimes(std::vector<double> seconds) {
        if (seconds.empty()) return;
        std::ranges::sort(seconds);
        auto at = [&](double share) { return seconds[size_t(double(seconds.size() - 1) * share)] * 1e6; };
        median = at(0.5);
        p99 = at(0.99);
        max = at(1);
    }
};

} // namespace

std::string BattleReport::ToJson(LocalBattle& battle, const BattleOptions& options) const {
    Frame& frame = battle.Frame();
    const auto copy = battle.NewFrame();
    const std::vector<Standing> ranking = Standings(battle);
    int32_t kills = 0;
    for (const Standing& each : ranking) kills += each.kills;
    char checksum[20];
    std::snprintf(checksum, sizeof checksum, "%016llx", static_cast<unsigned long long>(frame.Checksum()));

    common::JsonWriter json;
    auto add = [&json](std::string_view name, const auto& value) { common::WriteJson(json.Name(name), value); };
    json.Object();
    add("map", battle.MapName());
    add("mode", battle.ModeName());
    add("seed", options.Seed);
    add("players", options.Players);
    add("threads", options.Threads);
    add("ticks", Ticks);
    add("status", battle.Status());
    add("checksum", std::string_view(checksum));
    add("errors", Errors);
    add("seconds", Seconds);
    add("ticksPerSecond", Ticks / std::max(Seconds, 1e-9));
    add("tickMicros", TickTimes(TickSeconds));
    add("frameCopyMicros", MedianSeconds([&] { copy->CopyFrom(frame); }, 200) * 1e6);
    add("frameBytes", frame.Store().BytesInUse());
    add("copyMiBMicros", SecondsOfACopy() * 1e6);
    add("kills", kills);
    add("ranking", ranking);
    return json.End().Text();
}

void BattleReport::Print(LocalBattle& battle) const {
    std::printf("\nrank  player  hero  team  level  kills    harm\n");
    for (const Standing& s : Standings(battle))
        std::printf("%4d  %6d  %4d  %4d  %5d  %5d  %6d\n", s.rank, s.userId, s.hero, s.team, s.level, s.kills, s.harm);
    const TickTimes times(TickSeconds);
    std::printf("\n%d ticks in %.1f s; a tick of the fight takes %.0f us (99%%: %.0f us)\n", Ticks, Seconds,
                times.median, times.p99);
}

} // namespace tools
