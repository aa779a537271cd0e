#include "client/bridge/sight.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/tables/avatar_asset_config.h"
#include "common/lifetimes.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/squad_flag.h"

namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::Pose3D;
using sim::CombatState;
using Entities = std::vector<EntityHandle>;

static auto& s_autoScout = common::PerGame<bool>();
bool Sight::AutoScout() { return s_autoScout; }
void Sight::SetAutoScout(bool isOn) { s_autoScout = isOn; }

bool Sight::IsNoticed(const RoomData& data, const sim::Avatar& by, FixedNum distance) {
    return data.InScoutRange ? distance < by.SeparationDistance || !data.CanBeingScout
                             : distance < by.ScoutDistance && data.CanBeingScout;
}

bool Sight::CheckInScoutRange(sim::Frame& frame, EntityHandle entity, const Entities& teams) {
    if (s_autoScout) return true;
    const RoomData* data = RoomData::GetData(entity);
    if (!data || data->IsHidden() || data->IsDisguise) return false;
    for (EntityHandle member : teams) {
        const RoomData* own = RoomData::GetData(member);
        const auto* avatar = frame.TryGet<sim::Avatar>(member);
        if (!own || !avatar) continue;
        const FixedNum distance =
            own->State == CombatState::Death ? FixedNum::Max() : Distance(own->Point.XZ(), data->Point.XZ());
        if (IsNoticed(*data, *avatar, distance)) return true;
    }
    return false;
}

InvisibleType Sight::UpdateTeamInvisibleType(sim::Frame& frame, EntityHandle entity, bool hasFsm) {
    const auto* fsm = hasFsm ? frame.TryGet<sim::CombatFsm>(entity) : nullptr;
    if (fsm && fsm->State == CombatState::Death) return InvisibleType::None;
    return sim::AvatarThreadSystem::CheckInvisible(frame, entity) ? InvisibleType::TeamVisible : InvisibleType::None;
}

InvisibleType Sight::UpdateOtherInvisibleType(sim::Frame& frame, const Entities& teams, EntityHandle entity,
                                              bool hasData) {
    if (s_autoScout) return InvisibleType::None;
    lockstep::FixedVector3 point;
    if (hasData) {
        const RoomData* data = RoomData::GetData(entity);
        if (!data || data->State == CombatState::Death) return InvisibleType::None;
        point = data->Point;
    } else if (const Pose3D* pose = frame.TryGet<Pose3D>(entity)) {
        point = pose->Position;
    }
    const auto* hidden = frame.TryGet<sim::AvatarInvisible>(entity);
    if (!hidden || !sim::AvatarThreadSystem::CheckInvisible(frame, entity)) return InvisibleType::None;
    for (EntityHandle member : teams) {
        const RoomData* own = RoomData::GetData(member);
        const auto* avatar = frame.TryGet<sim::Avatar>(member);
        if (!own || !avatar) continue;
        const FixedNum distance = Distance(own->Point, point);
        if (distance <= hidden->DetectDistance && distance <= avatar->ViewRadius) return InvisibleType::RangeVisible;
    }
    return InvisibleType::Absolutely;
}

// Steps of UpdateVisibility.
namespace {

struct Visibility {
    sim::Frame& Frame;
    const RoomData& Main;
    const Entities &Teams, &Others;
    FixedNum ShotRange;

    void UpdateFoundState() {
        for (EntityHandle entity : Others)
            if (RoomData* data = RoomData::GetData(entity))
                data->InvisibleType = Sight::UpdateOtherInvisibleType(Frame, Teams, entity, true);
        for (EntityHandle member : Teams) {
            RoomData* own = RoomData::GetData(member);
            if (!own) continue;
            own->InvisibleType = Sight::UpdateTeamInvisibleType(Frame, member, true);
            own->BeFound = own->ViewBlockBeFound = false;
            for (EntityHandle entity : Others) {
                const RoomData* other = RoomData::GetData(entity);
                const auto* avatar = Frame.TryGet<sim::Avatar>(entity);
                if (!other || !avatar || other->State == CombatState::Death) continue;
                const FixedNum distance = Distance(own->Point, other->Point);
                if (own->InvisibleType == InvisibleType::TeamVisible && distance < avatar->ViewRadius)
                    own->BeFound = true;
                if (own == &Main && other->InBlindSpot && distance < other->ViewBlockRadius)
                    own->ViewBlockBeFound = true;
            }
        }
        for (EntityHandle entity : Others)
            if (RoomData* data = RoomData::GetData(entity))
                data->ViewBlockBeFound = data->State != CombatState::Death && data->InBlindSpot &&
                                         Distance(Main.Point.XZ(), data->Point.XZ()) < Main.ViewBlockRadius;
    }

    void Scout(RoomData& data) {
        const bool isIn = Sight::CheckInScoutRange(Frame, data.Entity, Teams);
        if (data.InScoutRange || isIn) data.IsFirstScout = !data.InScoutRange;
        data.InScoutRange = isIn;
    }

    // Alternates between true and false while the character is in range: the HUD's indicator has its own timing.
    void UpdateShotRange(RoomData& data) {
        data.InShotRange = !data.InShotRange && !data.InCamera && !data.IsHidden() &&
                           Distance(Main.Point.XZ(), data.Point.XZ()) <= ShotRange;
    }

    void UpdateSelfScoutRange(RoomData& data) {
        if (data.InCamera) {
            if (data.InSelfScoutRange) data.IsSelfFirstScout = false;
            data.InSelfScoutRange = false;
        } else {
            const bool isIn = CameraFollow::CheckInSelfScoutRange(Frame, data.Entity);
            if (data.InSelfScoutRange || isIn) data.IsSelfFirstScout = !data.InSelfScoutRange;
            data.InSelfScoutRange = isIn;
        }
    }
};

} // namespace

void Sight::UpdateVisibility(sim::Frame& frame) {
    Entities &teams = CameraFollow::TeamList, &others = CameraFollow::OtherList;
    const EntityHandle followed = CameraFollow::Followed();
    const auto* avatar = frame.TryGet<sim::Avatar>(followed);
    OnTeamMoved.Raise(frame, teams);
    const RoomData* main = RoomData::MainData();
    if (!avatar || !main) return;

    const auto* squad = frame.TryGet<sim::SquadFlag>(followed);
    teams.clear();
    others.clear();
    for (auto [entity, data] : RoomData::PlayerDict())
        if (frame.Has<sim::Avatar>(entity))
            (squad && sim::SquadUtils::AreAllies(data->Flag, squad->Flag) ? teams : others).push_back(entity);

    const FixedNum shotRange = FromFloat(AvatarAssetConfig::GetData(avatar->AvatarId).shotRange);
    Visibility visibility{frame, *main, teams, others, shotRange};
    visibility.UpdateFoundState();
    for (EntityHandle entity : others) {
        RoomData& data = *RoomData::GetData(entity);
        visibility.Scout(data);
        visibility.UpdateShotRange(data);
        visibility.UpdateSelfScoutRange(data);
    }
    OnTeamSeen.Raise(frame, teams);
}

} // namespace client
