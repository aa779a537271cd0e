#include <algorithm>

#include "sim/match/squad_ex.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"
#include "sim/model/qrandom.h"
#include "sim/model/squad_flag.h"
#include "sim/model/systems.h"

namespace sim {
namespace {

const CombatFsm* Living(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death ? fsm : nullptr;
}
bool IsStanding(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = Living(frame, entity);
    return fsm && fsm->State != CombatState::Fall;
}

} // namespace

namespace SquadUtils {

int32_t Flag(ThreadFrameView frame, EntityHandle entity) {
    if (const SquadFlag* squad = frame->TryGet<SquadFlag>(entity)) return squad->Flag;
    const Obstacle* obstacle = frame->TryGet<Obstacle>(entity);
    return obstacle ? obstacle->Val : 0;
}

int32_t Index(ThreadFrameView frame, EntityHandle entity) {
    const SquadFlag* squad = frame->TryGet<SquadFlag>(entity);
    return squad ? squad->Index : -100;
}

void SetIndex(Frame& frame, EntityHandle entity) {
    SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    if (!squad) return;
    PooledList<EntityHandle> mates;
    SquadFlagSystem::GetTeams(frame, entity, mates);
    auto isTaken = [&](int32_t index) {
        return std::any_of(mates.begin(), mates.end(), [&](EntityHandle e) { return Index(frame, e) == index; });
    };
    int32_t index = 0;
    while (isTaken(index)) ++index;
    squad->Index = index;
}

void UpdateFlag(Frame& frame, EntityHandle entity, int32_t flag, int32_t index) {
    if (SquadFlag* squad = frame.TryGet<SquadFlag>(entity)) {
        squad->Flag = flag;
        squad->Index = index;
    }
    if (Obstacle* obstacle = frame.TryGet<Obstacle>(entity)) *obstacle = {flag, ObstacleType::Role};
}

} // namespace SquadUtils

namespace SquadEx {

Squad SafeGetTeammates(ThreadFrameView frame, int32_t flag) {
    Squad squad;
    size_t count = 0;
    for (auto [entity, member] : frame->All<SquadFlag>()) {
        if (member->Flag != flag) continue;
        squad[count++] = entity;
        if (count == squad.size()) break;
    }
    std::reverse(squad.begin(), squad.begin() + count);
    return squad;
}

void PaddingTeammate(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list) {
    const int32_t flag = SquadUtils::Flag(frame, entity);
    if (flag < 1) return;
    const Squad squad = SafeGetTeammates(frame, flag);
    if (list.size() < squad.size()) list.resize(squad.size());
    std::copy(squad.begin(), squad.end(), list.begin());
}

EntityHandle GetNearestTeammate(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange,
                                TeammateSearchType searchType, bool isInBattle) {
    const SquadFlag* own = frame->TryGet<SquadFlag>(entity);
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    QRandom* random = nullptr;
    if (!own || !pose || !QRandom::Check(frame, entity, random)) return {};

    EntityHandle best;
    FixedNum nearest = FixedNum::Max();
    const FixedNum limit = searchRange * searchRange;
    for (EntityHandle mate : SafeGetTeammates(frame, own->Flag)) {
        if (!mate || mate == entity) continue;
        const CombatFsm* fsm = Living(frame, mate);
        const Pose3D* matePose = frame->TryGet<Pose3D>(mate);
        if (!fsm || !matePose || (isInBattle && !fsm->InBattle)) continue;
        const FixedNum distance = (matePose->Position - pose->Position).SqrLength();
        if (distance > nearest || distance > limit) continue;
        const bool isDown = fsm->State == CombatState::Fall;
        if (searchType == TeammateSearchType::Nearest && isDown) continue;
        if (searchType == TeammateSearchType::Fall && !isDown) continue;
        if (searchType == TeammateSearchType::Random && best && random->Next() < FixedNum::Half()) continue;
        best = mate;
        nearest = distance;
    }
    return best;
}

int32_t GetTeammateValidCount(ThreadFrameView frame, EntityHandle entity) {
    const SquadFlag* own = frame->TryGet<SquadFlag>(entity);
    if (!own) return 0;
    const Squad squad = SafeGetTeammates(frame, own->Flag);
    return int32_t(std::count_if(squad.begin(), squad.end(),
                                 [&](EntityHandle mate) { return mate != entity && Living(frame, mate); }));
}

EntityHandle GetTeamLeader(ThreadFrameView frame, EntityHandle entity) {
    const Avatar* avatar = frame->TryGet<Avatar>(entity);
    return avatar ? avatar->Leader : EntityHandle();
}

} // namespace SquadEx

namespace SquadFlagSystem {

void GetTeams(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list, bool includeSelf) {
    for (EntityHandle mate : SquadEx::SafeGetTeammates(frame, SquadUtils::Flag(frame, entity)))
        if ((includeSelf || mate != entity) && Living(frame, mate)) list.push_back(mate);
}

void GetTeams(ThreadFrameView frame, int32_t flag, std::vector<EntityHandle>& list) {
    for (EntityHandle mate : SquadEx::SafeGetTeammates(frame, flag))
        if (Living(frame, mate)) list.push_back(mate);
}

int32_t IdleValue(ThreadFrameView frame, EntityHandle entity) {
    const Squad squad = SquadEx::SafeGetTeammates(frame, SquadUtils::Flag(frame, entity));
    return int32_t(std::count_if(squad.begin(), squad.end(),
                                 [&](EntityHandle mate) { return mate != entity && IsStanding(frame, mate); }));
}

bool IsSquadDead(ThreadFrameView frame, EntityHandle entity) { return IdleValue(frame, entity) == 0; }

int32_t SurvivalTeamCount(ThreadFrameView frame) {
    PooledList<int32_t> flags;
    for (auto [entity, squad] : frame->All<SquadFlag>())
        if (std::find(flags.begin(), flags.end(), squad->Flag) == flags.end()) flags.push_back(squad->Flag);
    auto survives = [&](int32_t flag) {
        const Squad squad = SquadEx::SafeGetTeammates(frame, flag);
        return std::any_of(squad.begin(), squad.end(), [&](EntityHandle e) { return IsStanding(frame, e); });
    };
    return int32_t(std::count_if(flags.begin(), flags.end(), survives));
}
int32_t UpdateSurvivalTeamCount(Frame& frame) { return frame.Global()->SurvivalTeamCount = SurvivalTeamCount(frame); }

// Squads are computed from the frame, so the system has nothing to update.
std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<SignalOnlySystem>("SquadFlagSystem"); }

} // namespace SquadFlagSystem
} // namespace sim
