#include "tests/battle/whole_battles.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <optional>
#include <thread>

#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/kda.h"
#include "sim/model/poison_circle.h"
#include "sim/tables/birth_config.h"
#include "tests/battle/beginner.h"
#include "tests/long_runs.h"

namespace tests {

using namespace sim;

double Middle(std::vector<double> values) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

void Figures::Add(const Figures& other) {
    for (auto list : {&Figures::Seconds, &Figures::Lives, &Figures::AtFirstMove, &Figures::AfterFirstMove,
                      &Figures::Places, &Figures::OwnPoints, &Figures::OthersPoints})
        (this->*list).insert((this->*list).end(), (other.*list).begin(), (other.*list).end());
    Wins += other.Wins;
    Deaths += other.Deaths;
    ByFriends += other.ByFriends;
}
double Figures::AmongTheFirst(int place) const {
    return double(std::ranges::count_if(Places, [=](double own) { return own <= place; })) / double(Places.size());
}

static Figures Play(tools::LocalBattle& battle) {
    Figures sum;
    Frame& frame = battle.Frame();
    while (frame.GameStatus() != GameStatus::Gaming) battle.Tick();
    const int start = frame.Number();
    const EntityHandle first = battle.AvatarOf(0);
    std::map<int32_t, int> since; // tick at which each character's life began, by entity index
    double place = 1;
    while (!battle.IsOver()) {
        battle.Tick();
        int up = 0, all = 0;
        for (auto [entity, avatar] : frame.All<Avatar>()) {
            const bool isDead = frame.Get<CombatFsm>(entity).State == CombatState::Death;
            ++all;
            up += !isDead;
            if (!isDead) {
                since.try_emplace(entity.Index, frame.Number());
            } else if (auto life = since.extract(entity.Index)) {
                const EntityHandle killer = frame.Get<KdaRecord>(entity).Killer;
                sum.Lives.push_back((frame.Number() - life.mapped()) / 30.0);
                ++sum.Deaths;
                sum.ByFriends += killer != entity && frame.Has<Avatar>(killer) &&
                                 SquadUtils::Flag(frame, killer) == SquadUtils::Flag(frame, entity);
                if (entity == first) place = 0;
            }
        }
        if (place == 0) place = up + 1;
        const PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
        if (!circle) continue;
        if (sum.AtFirstMove.empty() && circle->InShrink) sum.AtFirstMove.push_back(double(up) / all);
        if (!sum.AtFirstMove.empty() && sum.AfterFirstMove.empty() && !circle->InShrink)
            sum.AfterFirstMove.push_back(double(up) / all);
    }
    sum.Seconds.push_back((frame.Number() - start) / 30.0);
    sum.Places.push_back(place);
    if (BirthConfig::GameModel1 == GameModel::Versus) {
        const VersusSystem::Scores scores = VersusSystem::CalcScore(frame);
        sum.OwnPoints.push_back(scores.Odd); // of the first player's team, whose flag is 1
        sum.OthersPoints.push_back(scores.Even);
        sum.Wins += scores.Odd > scores.Even;
    } else {
        sum.Wins += place == 1;
    }
    return sum;
}

Figures PlayOne(int seed, const Kind& kind) {
    tools::BattleOptions options;
    options.Seed = seed;
    options.Mode = kind.Mode;
    options.Players = kind.Players;
    options.Team = kind.Team;
    options.Levels = kind.Levels;
    options.ShuffleHeroes = true;
    options.Humans = kind.HasBeginner;
    options.MinParallelMicros = 1'000'000;
    tools::LocalBattle battle(options);
    std::optional<Beginner> beginner;
    if (kind.HasBeginner) beginner.emplace(battle, uint32_t(seed));
    return Play(battle);
}

Figures Sum(int count, const std::function<Figures(int)>& play) {
    std::vector<Figures> battles{size_t(count)};
    std::atomic<int> next = 0;
    std::vector<std::jthread> jobs;
    for (int job = 0; job < Setting("JOBS", 1); ++job)
        jobs.emplace_back([&] {
            for (int i; (i = next++) < count;) battles[size_t(i)] = play(i + 1);
        });
    jobs.clear(); // joins the threads
    Figures sum;
    for (const Figures& each : battles) sum.Add(each);
    return sum;
}
Figures PlayMany(int count, const Kind& kind) {
    return Sum(count, [&](int seed) { return PlayOne(seed, kind); });
}

} // namespace tests
