#include "sim/commands/cue.h"

#include "sim/match/frame_extensions.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/avatar_config.h"

namespace sim {
namespace {

struct Cue {
    int32_t SquadFlag::* Number;
    FixedVector2 SquadFlag::* Point;
};
constexpr Cue Cues[] = {{&SquadFlag::HelpNumber, &SquadFlag::HelpPoint},
                        {&SquadFlag::WarnNumber, &SquadFlag::WarnPoint},
                        {&SquadFlag::ResNumber, &SquadFlag::ResPoint}};
const Cue* CueOf(int32_t type) { return uint32_t(type) < std::size(Cues) ? &Cues[type] : nullptr; }

} // namespace

int32_t CommandCue::GetTick(Frame& frame, EntityHandle entity, int32_t type) {
    const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Cue* cue = CueOf(type);
    if (!squad || !cue) return AvatarConfig::CueInterval1;
    int32_t passed = frame.Number() - squad->*cue->Number;
    return passed < AvatarConfig::CueInterval1 ? passed : 0;
}

bool CommandCue::CheckShowCue(Frame& frame, EntityHandle entity, int32_t type) {
    const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Cue* cue = CueOf(type);
    if (!squad || !cue || squad->*cue->Number == 0) return false;
    return frame.Number() - squad->*cue->Number < AvatarConfig::CueShowTime1;
}

void CommandCue::Check(Frame& frame, EntityHandle entity) {
    if (FrameExtensions::InBanInteracting(frame)) return;
    const CommandCue* command = Get(frame, entity);
    SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (!command || !squad || !pose || GetTick(frame, entity, command->Type) >= 1) return;
    if (const Cue* cue = CueOf(command->Type)) {
        squad->*cue->Number = frame.Number();
        squad->*cue->Point = pose->Position.XZ();
    }
}

} // namespace sim
