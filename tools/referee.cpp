// Simulates an online battle from its history, to verify the results that clients report. The server starts this
// program for each battle; see server/battles/referee.h.
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>

#include "common/json_record.h"
#include "common/log.h"
#include "common/newer_files.h"
#include "lockstep/session/replay.h"
#include "server/base/blocks.h"
#include "sim/model/frame.h"
#include "sim/setup/battle_session.h"
#include "wire/player_results.h"

namespace {

using namespace lockstep;

constexpr rlim_t MostSeconds = 30; // of processor time

std::string TextOf(const server::Block& block) { return {reinterpret_cast<const char*>(block.data()), block.size()}; }

// Input blocks: the list of downloaded files, the map's name, the runtime config, a snapshot to start from (may be
// empty), the numbers of the ticks whose results are requested, then each tick. Output blocks: the checksum and the
// snapshot of the last tick, then the requested results.
server::Block Judge(std::span<const server::Block> battle) {
    if (battle.size() < 5) throw common::DataError("the battle's data is incomplete");
    const auto newer = common::FromJson<common::NewerFiles>(TextOf(battle[0]));
    common::SetNewerFiles(std::make_shared<const common::NewerFiles>(newer));
    battle = battle.subspan(1);
    SessionStartParameters parameters;
    parameters.MapName = TextOf(battle[0]);
    parameters.RuntimeConfig = battle[1];
    sim::UseBattleRules(parameters);
    const auto context = parameters.MakeContext(parameters);
    const auto made = parameters.MakeFrame(*context);
    auto& frame = static_cast<sim::Frame&>(*made);
    frame.Start();
    if (!battle[2].empty()) {
        frame.Deserialize(battle[2]);
        frame.OnResync();
    }
    std::vector<int32_t> wanted(battle[3].size() / sizeof(int32_t));
    std::memcpy(wanted.data(), battle[3].data(), wanted.size() * sizeof(int32_t));
    uint64_t checksum = 0;
    server::Block results;
    auto ticks = battle.subspan(4);
    for (const int32_t tick : wanted) {
        const size_t count = std::min(ticks.size(), size_t(std::max(0, tick - frame.Number())));
        const uint64_t last = Replay(frame, ticks.first(count));
        if (last != 0) checksum = last; // 0: none of these ticks has a checksum
        ticks = ticks.subspan(count);
        wire::BattleResult result = wire::BattleResultOf(frame);
        result.Tick = frame.Number();
        server::AddBlock(results, server::BytesOf(common::ToJson(result)));
    }
    server::Block answer;
    server::AddBlock(answer, std::as_bytes(std::span(&checksum, 1)));
    server::AddBlock(answer, frame.Serialize());
    answer.insert(answer.end(), results.begin(), results.end());
    return answer;
}

} // namespace

int main() {
    // These signals may reach the server's whole process group, but the server needs the verdict to pay the last
    // rewards.
    for (int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, SIG_IGN);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const rlimit limit{MostSeconds, MostSeconds};
    setrlimit(RLIMIT_CPU, &limit);
    (void)!nice(10); // running battles have priority
    common::SimLog::Init({}, {}, {}, {});
    try {
        const server::Block answer = Judge(server::ReadBlocks(STDIN_FILENO));
        return write(STDOUT_FILENO, answer.data(), answer.size()) == ssize_t(answer.size()) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "referee: %s\n", error.what());
        return 1;
    }
}
