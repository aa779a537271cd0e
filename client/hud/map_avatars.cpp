#include "client/hud/map_avatars.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/map_picture.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_mini_map.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "lockstep/session/sim_game.h"
#include "sim/commands/cue.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

COMPONENT(UIMapAvatarControl, SimViewCallbacks, iconsRect, deathsRect, marksRect, helpsRect, warnsRect, ressRect,
          enemyRect, enemyParent, markLine, markDiff, markLength, markInterval, markColor)
COMPONENT(UIMiniAvatarControl, UIMapAvatarControl)

void UIMapAvatarControl::OnAwake() {
    m_enemyPool = std::make_unique<Marks::Pool>(enemyRect, enemyParent.Get(), int(ParkedEnemies()));
}
void UIMapAvatarControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    ClearEnemies();
    if (sim::Frame* frame = VorlanTools::GetFrameVerified()) OnUpdateView(*frame);
}
void UIMapAvatarControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    ClearEnemies();
}
void UIMapAvatarControl::ClearEnemies() {
    for (const Enemy& enemy : EnemyDict)
        if (enemy.Icon) m_enemyPool->Recycle(*enemy.Icon);
    EnemyDict.clear();
}

void UIMapAvatarControl::OnUpdateView(sim::Frame& frame) {
    if (!frame.Exists(CameraFollow::Followed())) return;
    TeamList.clear();
    OtherList.clear();
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const auto* flag = frame.TryGet<sim::SquadFlag>(entity);
        (flag && CameraFollow::IsFlag(flag->Flag, false) ? TeamList : OtherList).push_back(entity);
    }
    const bool showsPlayers = ShowsPlayers(frame);
    UpdateSquad(frame, !showsPlayers);
    if (!showsPlayers) return;
    UpdateEnemies(frame);
    UpdateMarkLine(frame);
}

void UIMapAvatarControl::Place(Object& mark, vec2 world, Kind kind) const {
    mark.Rect->Position = ToMap(world);
    Clamp(mark, kind);
}

void UIMapAvatarControl::UpdateSquad(sim::Frame& frame, bool onlyMarks) {
    m_slots.assign(iconsRect.size(), {});
    for (EntityHandle member : TeamList) {
        const auto* flag = frame.TryGet<sim::SquadFlag>(member);
        if (!flag) continue;
        const auto slot = size_t(flag->Index);
        if (slot >= m_slots.size()) {
            common::SimLog::Error("Squad Flag out of range");
            continue;
        }
        m_slots[slot] = member;
        if (CameraFollow::IsFollow(member)) iconsRect[slot]->SetSiblingIndex(2);
    }
    for (size_t i = 0; i < m_slots.size(); ++i)
        if (m_slots[i] != EntityHandle())
            UpdateMember(frame, m_slots[i], i, onlyMarks);
        else
            for (const auto* marks : {&iconsRect, &deathsRect, &marksRect, &helpsRect, &warnsRect, &ressRect})
                SetShown((*marks)[i], false);
}

void UIMapAvatarControl::UpdateMember(sim::Frame& frame, EntityHandle member, size_t slot, bool onlyMarks) {
    const RoomData* data = RoomData::GetData(member);
    if (!data) return;
    const vec3 at = ToScene(data->Point);
    const bool isDead = data->State == sim::CombatState::Death;
    if (CameraFollow::IsFollow(member)) SetSelfPoint(ToMap({at.x, at.z}));
    SetShown(iconsRect[slot], !onlyMarks && !isDead);
    SetShown(deathsRect[slot], !onlyMarks && isDead);
    Place(*iconsRect[slot], {at.x, at.z}, Kind::Member);
    Place(*deathsRect[slot], {at.x, at.z}, Kind::Member);

    const auto& flag = frame.Get<sim::SquadFlag>(member);
    const bool isMarked = flag.showMark && !isDead;
    SetShown(marksRect[slot], isMarked);
    if (isMarked) Place(*marksRect[slot], {ToFloat(flag.MarkPoint.X), ToFloat(flag.MarkPoint.Z)}, Kind::Mark);

    struct Cue {
        Object& Icon;
        lockstep::FixedVector2 Point;
    };
    const Cue cues[] = {
        {*helpsRect[slot], flag.HelpPoint}, {*warnsRect[slot], flag.WarnPoint}, {*ressRect[slot], flag.ResPoint}};
    for (int type = 0; type < 3; ++type) {
        const bool isShown = sim::CommandCue::CheckShowCue(frame, member, type);
        SetShown(&cues[type].Icon, isShown);
        if (isShown) Place(cues[type].Icon, ToScene(cues[type].Point), Kind::Cue);
    }
}

void UIMapAvatarControl::UpdateEnemies(sim::Frame& frame) {
    for (Enemy& enemy : EnemyDict) enemy.IsSeen = false;
    for (EntityHandle entity : OtherList) {
        const RoomData* data = frame.Exists(entity) ? RoomData::GetData(entity) : nullptr;
        if (!data || data->State == sim::CombatState::Death || !data->InScoutRange) continue;
        auto enemy =
            std::find_if(EnemyDict.begin(), EnemyDict.end(), [&](const Enemy& e) { return e.Entity == entity; });
        if (enemy == EnemyDict.end()) {
            enemy = EnemyDict.insert(enemy, {entity, &m_enemyPool->Take(), true});
            enemy->Icon->SetActive(true);
        }
        enemy->IsSeen = true;
        Place(*enemy->Icon, {ToFloat(data->Point.X), ToFloat(data->Point.Z)}, Kind::Enemy);
    }
    std::erase_if(EnemyDict, [this](const Enemy& enemy) {
        if (!enemy.IsSeen && enemy.Icon) m_enemyPool->Recycle(*enemy.Icon);
        return !enemy.IsSeen;
    });
}

void UIMapAvatarControl::UpdateMarkLine(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    const RoomData* data = RoomData::GetData(followed);
    const auto* flag = frame.TryGet<sim::SquadFlag>(followed);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(followed);
    const bool isDead = fsm && fsm->State == sim::CombatState::Death;
    if (!ShowsLine(frame) || isDead || !data || !flag || !flag->showMark) return SetShown(markLine, false);
    const vec2 from = LineEnd(ToMap({ToFloat(data->Point.X), ToFloat(data->Point.Z)}));
    const vec2 to = LineEnd(ToMap({ToFloat(flag->MarkPoint.X), ToFloat(flag->MarkPoint.Z)}));
    MapPicture::ShowDottedLine(*markLine, m_mDottedLine, from, to, {markLength, markInterval, markColor});
}

// --- The big map

bool UIMapAvatarControl::ShowsPlayers(sim::Frame& frame) const {
    return frame.GameStatus() != sim::GameStatus::Matching && frame.GameStatus() != sim::GameStatus::Waiting;
}
bool UIMapAvatarControl::ShowsLine(sim::Frame& frame) const { return frame.GameStatus() != sim::GameStatus::End; }
vec2 UIMapAvatarControl::ToMap(vec2 world) const { return UIMap::GetLocalPosition(world.x, world.y); }
void UIMapAvatarControl::SetSelfPoint(vec2 point) const { UIMap::SelfPoint = vec3(point, 0); }
void UIMapAvatarControl::Clamp(Object& mark, Kind kind) const {
    if (kind == Kind::Member || kind == Kind::Mark) UIMap::UpdateViewLocalPosition(mark);
}

// --- The minimap

bool UIMiniAvatarControl::ShowsLine(sim::Frame& frame) const { return frame.GameStatus() == sim::GameStatus::Gaming; }
vec2 UIMiniAvatarControl::ToMap(vec2 world) const { return UIMiniMap::GetLocalPosition(world.x, world.y); }
void UIMiniAvatarControl::SetSelfPoint(vec2 point) const { UIMiniMap::SelfPoint = vec3(point, 0); }
vec2 UIMiniAvatarControl::LineEnd(vec2 point) const { return UIMiniMap::GetPos(point, 0); }
void UIMiniAvatarControl::Clamp(Object& mark, Kind kind) const {
    constexpr float EnemyInset = 8.5f;
    const vec2 at = UIMiniMap::UpdateViewLocalPosition(mark, kind == Kind::Mark    ? 0
                                                             : kind == Kind::Enemy ? EnemyInset
                                                                                   : -1);
    const float fromMiddle = glm::distance(at, vec2(UIMiniMap::CenterPoint));
    // Enemies beyond the rim get a smaller icon, as many may be side by side there.
    if (kind == Kind::Enemy) mark.Scale = vec3(fromMiddle > UIMiniMap::LimitLength / 2 - EnemyInset - 0.5f ? 0.55f : 1);
    if (kind != Kind::Mark) return;
    const bool isAtRim = fromMiddle > UIMiniMap::LimitLength / 2 - markDiff;
    Marks::Turn(mark, isAtRim ? Marks::Angle(at - vec2(UIMiniMap::SelfPoint)) + 90 : 0);
}

} // namespace client
