#include "tools/training/perspective.h"

#include <cmath>

#include "tools/training/battle_actuator.h"
#include "tools/training/duv_agent.h"

namespace training {

using learning::Actions;
using TrainingUtils::SectorCount, TrainingUtils::SectorDegrees, TrainingUtils::Normalized;

namespace {

// Indices in a record of the entity sensors, see SensorEntity::Serialize.
enum { Ray, Health, Armor, X, Z, ForwardX, ForwardZ, VelocityX, VelocityZ, Range, Bullets, RecordSize = 15 };

struct ActionChoice {
    int State, Aim; // choices in the actuator's branches; Aim -1: any that the mask allows
};
// Weapon switches are left out: the mask blocks switching back for m_MinSwitchInterval, and agents learn nothing
// unarmed.
constexpr ActionChoice ActionChoices[] = {
    {kd_FsmState_Idle, kd_AimState_Invalid},  {kd_FsmState_Aim, kd_AimState_Weapon},
    {kd_FsmState_Attack, kd_AimState_Weapon}, {kd_FsmState_Aim, kd_AimState_Throw},
    {kd_FsmState_Throw, kd_AimState_Throw},   {kd_FsmState_Aim, kd_AimState_Spell},
    {kd_FsmState_Spell, kd_AimState_Spell},   {kd_FsmState_Pick, -1}};
constexpr int ActionChoiceCount = int(std::size(ActionChoices));
// Degrees to aim beside the enemy, to hit it while it moves.
constexpr float Offsets[] = {-16, -9, -4, 0, 4, 9, 16};
constexpr int OffsetCount = int(std::size(Offsets));
enum Branch { ActionBranch, MoveBranch, AimBranch, BranchCount };

// Start of each actuator branch in the action mask.
constexpr size_t StateMask = 0, AimMask = kd_FsmState_Count, MoveMask = AimMask + kd_AimState_Count,
                 AttackMask = MoveMask + kd_MoveState_Count;
bool IsAllowed(std::span<const uint8_t> mask, size_t at) { return mask.empty() || mask[at]; }

struct InSector {
    int Sector;
    float Within; // -1 to 1
};
InSector Split(float polar) {
    const float angle = std::fmod(std::fmod(polar + 90, 360.0f) + 360, 360.0f);
    const int sector = std::min(int(angle / SectorDegrees), SectorCount - 1);
    return {sector, std::clamp((angle / SectorDegrees - float(sector)) * 2 - 1, -1.0f, 1.0f)};
}
bool IsPresent(const float* prop) { return prop[0] != 0 || prop[1] != 0 || prop[3] != 0; }
float PolarOf(float x, float z) { return TrainingUtils::Cartesian2DToPolar({x, z}).Y; }
float AngleBetween(float a, float b) { return std::remainder(a - b, 360.0f); }

} // namespace

const learning::ActionSpec& Perspective::Spec() {
    static const learning::ActionSpec spec{0, {ActionChoiceCount, kd_MoveState_Count, OffsetCount}};
    return spec;
}

constexpr int SelfSize = 12, EnemySize = 13, OtherSize = 3;
// Factors that scale ModeSensor's observations after the first two to about 1: nearness of the settlement area, ban,
// distance and price of three generators, carried value, both scores, values that four enemies carry.
constexpr float ModeScales[] = {1, 1, 5, 0.2f, 5, 0.2f, 5, 0.2f, 10, 1, 1, 0.1f, 0.1f, 0.1f, 0.1f};

Perspective::Perspective(const DUVAgent& agent, std::shared_ptr<learning::Decider> inner) : m_inner(std::move(inner)) {
    size_t at = 0;
    bool isFull = true;
    for (const auto& sensor : agent.Sensors()) {
        const size_t size = size_t(sensor->Size());
        if (sensor->Name() == agent.Settings().m_SelfSensorName) {
            m_self = {at, size, 1};
        } else if (sensor->Name() == agent.Settings().m_EnemySensorName) {
            m_enemies = {at, RecordSize, size / RecordSize};
            isFull = size % RecordSize == 0;
        } else if (sensor->Name() == agent.Settings().m_MoveSensorName) {
            m_rays = {at, 2, size / 2};
        } else if (sensor->Name() == agent.Settings().Actuator.m_PropSensor) {
            m_props = {at, PropSensor::MaxCapacity, size / PropSensor::MaxCapacity};
        } else if (dynamic_cast<const ModeSensor*>(sensor.get())) {
            m_mode = {at, size, 1};
        } else {
            m_others.push_back({at, size, 1});
        }
        at += size;
    }
    if (m_self.Size != RecordSize || !isFull)
        throw common::DataError("relative observations need self and enemy sensors with full records");
    m_size = SelfSize + int(m_rays.Size * m_rays.Count) + int(m_props.Size * m_props.Count) + kd_FsmState_Count;
    if (m_enemies.Count > 0) m_size += EnemySize + OtherSize * int(m_enemies.Count - 1);
    if (m_mode.Count > 0) m_size += 2 + int(m_mode.Size);
    for (const Part& part : m_others) m_size += int(part.Size);
}

// Enemy is the nearest one in a sector that the mask allows to attack, else the nearest one.
Perspective::View Perspective::Of(std::span<const float> seen, std::span<const uint8_t> mask) const {
    View view{&seen[m_self.At], nullptr, 0, 90};
    view.Aim = PolarOf(view.Self[ForwardX], view.Self[ForwardZ]);
    if (m_props.Count > 0)
        if (const float* prop = &seen[m_props.At]; IsPresent(prop))
            view.Aim = PolarOf(prop[0] - view.Self[X], prop[1] - view.Self[Z]);
    bool isTarget = false;
    for (size_t i = 0; i < m_enemies.Count && !isTarget; ++i) {
        const float* enemy = &seen[m_enemies.At + i * RecordSize];
        if (enemy[Health] <= 0) continue;
        const float angle = PolarOf(enemy[X] - view.Self[X], enemy[Z] - view.Self[Z]);
        isTarget = !mask.empty() && mask[AttackMask + size_t(Split(angle).Sector)];
        if (!view.Enemy || isTarget) {
            view.Enemy = enemy;
            view.Aim = angle;
        }
    }
    if (m_mode.Count == 0) view.Ahead = view.Aim;
    return view;
}

void Perspective::ToRelative(std::span<const float> seen, std::span<const uint8_t> mask, std::span<float> told,
                             std::span<uint8_t> allowed) {
    const View view = Of(seen, mask);
    const float *self = view.Self, *enemy = view.Enemy;
    const Vec2 ahead = TrainingUtils::PolarToCartesian2D(1, view.Ahead);
    std::fill(told.begin(), told.end(), 0.0f);
    size_t next = 0;
    auto put = [&](float value) { told[next++] = value; };
    auto putVector = [&](float x, float z, float scale) {
        put((x * ahead.X + z * ahead.Y) * scale);
        put((z * ahead.X - x * ahead.Y) * scale);
    };
    // Scales everything to about -1 to 1: characters have some 1000 points of health, the map extends 20 units to each
    // side.
    constexpr float Length = Normalized / 20, Speed = Normalized / 5, Shots = 0.1f, Reach = 0.05f, Life = 0.1f;
    auto putBody = [&](const float* who) { // 8 values
        put(who[Health] * Life);
        put(who[Armor] * Life);
        putVector(who[ForwardX], who[ForwardZ], Normalized);
        putVector(who[VelocityX], who[VelocityZ], Speed);
        put(who[Bullets] * Shots);
        put(who == self ? who[Range] * Reach : who[Range]);
    };
    putBody(self);
    putVector(self[X], self[Z], Length);
    put(ahead.X);
    put(ahead.Y);
    if (enemy) {
        putBody(enemy);
        const float distance = std::hypot(enemy[X] - self[X], enemy[Z] - self[Z]) * Normalized;
        put(1);
        put(enemy[Ray]);
        put(distance * Reach);
        put(distance < self[Range]);
        put(std::min(self[Range] / std::max(distance, 0.1f), 3.0f) / 3);
    } else if (m_enemies.Count > 0) {
        next += EnemySize;
    }
    size_t others = std::max(m_enemies.Count, size_t(1)) - 1;
    for (size_t i = 0; i < m_enemies.Count && others > 0; ++i) {
        const float* other = &seen[m_enemies.At + i * RecordSize];
        if (other == enemy || other[Health] <= 0) continue;
        putVector(other[X] - self[X], other[Z] - self[Z], Length);
        put(other[Ray]);
        --others;
    }
    next += others * OtherSize;
    for (size_t i = 0; i < m_rays.Count; ++i) {
        const float* ray = &seen[m_rays.At + i * 2];
        put(ray[0]);
        put(ray[1] * 0.1f);
    }
    for (size_t i = 0; i < m_props.Count; ++i) { // position, seconds until it is open, unobstructed part of the way
        const float* prop = &seen[m_props.At + i * m_props.Size];
        const float there = IsPresent(prop);
        putVector((prop[0] - self[X]) * there, (prop[1] - self[Z]) * there, Length);
        put(prop[2]);
        put(prop[3]);
    }
    if (m_mode.Count > 0) {
        const float *mode = &seen[m_mode.At], *other = enemy ? enemy : self;
        putVector(other[X] - self[X], other[Z] - self[Z], Length);
        putVector(mode[0] - self[X], mode[1] - self[Z], Length);
        for (size_t i = 0; i < std::size(ModeScales); ++i) put(mode[i + 2] * ModeScales[i]);
    }
    for (size_t i = 0; i < kd_FsmState_Count; ++i) put(IsAllowed(mask, StateMask + i));
    for (const Part& part : m_others)
        for (size_t i = 0; i < part.Size; ++i) put(seen[part.At + i]);

    if (allowed.empty()) return;
    for (int i = 0; i < ActionChoiceCount; ++i) {
        const ActionChoice& choice = ActionChoices[i];
        allowed[size_t(i)] = IsAllowed(mask, StateMask + size_t(choice.State)) &&
                             (choice.Aim < 0 || IsAllowed(mask, AimMask + size_t(choice.Aim)));
    }
    uint8_t* moves = &allowed[ActionChoiceCount];
    moves[0] = IsAllowed(mask, MoveMask);
    for (int i = 0; i < SectorCount; ++i)
        moves[i + 1] = IsAllowed(mask, MoveMask + 1 + size_t(Split(view.Ahead + SectorDegrees * float(i)).Sector));
    std::fill(allowed.begin() + ActionChoiceCount + kd_MoveState_Count, allowed.end(), uint8_t(1));
}

void Perspective::ToActions(std::span<const float> seen, std::span<const uint8_t> mask, std::span<const int32_t> answer,
                            const Actions& actions) {
    const View view = Of(seen, mask);
    const ActionChoice& choice = ActionChoices[answer[ActionBranch]];
    int aim = std::max(choice.Aim, 0);
    while (choice.Aim < 0 && aim + 1 < kd_AimState_Count && !IsAllowed(mask, AimMask + size_t(aim))) ++aim;
    actions.Discrete[kd_FsmState_Index] = choice.State;
    actions.Discrete[kd_AimState_Index] = aim;

    const int direction = answer[MoveBranch];
    const InSector move = Split(view.Ahead + SectorDegrees * float(direction - 1));
    actions.Discrete[kd_MoveState_Index] = direction ? move.Sector + 1 : kd_MoveState_Idle;
    actions.Continuous[kc_Move] = move.Within;

    // If the mask doesn't allow the sector, aim at the nearest edge of the enemy's sector.
    const float angle = view.Aim + Offsets[answer[AimBranch]];
    InSector shot = Split(angle);
    if (!IsAllowed(mask, AttackMask + size_t(shot.Sector)))
        shot = {Split(view.Aim).Sector, Offsets[answer[AimBranch]] < 0 ? -1.0f : 1.0f};
    actions.Discrete[kd_AttackState_Index] = shot.Sector;
    actions.Continuous[kc_Attack] = shot.Within;
    actions.Continuous[kc_Spell] = actions.Continuous[kc_Throw] = std::remainder((angle - 90) / 180, 2.0f);
}

void Perspective::FromActions(std::span<const float> seen, const Actions& actions, std::span<int32_t> answer) {
    const View view = Of(seen, {});
    const int state = actions.Discrete[kd_FsmState_Index], aim = actions.Discrete[kd_AimState_Index];
    answer[ActionBranch] = 0;
    for (int i = 0; i < ActionChoiceCount; ++i)
        if (ActionChoices[i].State == state && (ActionChoices[i].Aim < 0 || ActionChoices[i].Aim == aim))
            answer[ActionBranch] = i;
    auto polar = [](float value, int sector) { return (value * 0.5f + 0.5f + float(sector)) * SectorDegrees - 90; };
    const int sector = actions.Discrete[kd_MoveState_Index];
    const float beside = AngleBetween(polar(actions.Continuous[kc_Move], sector - 1), view.Ahead);
    answer[MoveBranch] = sector ? 1 + (int(std::lround(beside / SectorDegrees)) + SectorCount) % SectorCount : 0;
    const float angle = aim == kd_AimState_Spell ? actions.Continuous[kc_Spell] * 180 + 90
                        : aim == kd_AimState_Throw
                            ? actions.Continuous[kc_Throw] * 180 + 90
                            : polar(actions.Continuous[kc_Attack], actions.Discrete[kd_AttackState_Index]);
    const float off = AngleBetween(angle, view.Aim);
    answer[AimBranch] =
        int32_t(std::min_element(std::begin(Offsets), std::end(Offsets),
                                 [&](float a, float b) { return std::abs(a - off) < std::abs(b - off); }) -
                std::begin(Offsets));
}

bool Perspective::Decide(const std::string& behaviour, learning::Table& table) {
    m_relative.Resize(table.Rows, m_size, Spec());
    m_relative.Reward = table.Reward;
    m_relative.End = table.End;
    m_relative.Asks = table.Asks;
    for (int row = 0; row < table.Rows; ++row) {
        if (table.Asks[size_t(row)])
            ToRelative(table.ObservationsOf(row), table.MaskOf(row), m_relative.ObservationsOf(row),
                       m_relative.MaskOf(row));
        if (table.End[size_t(row)]) ToRelative(table.FinalOf(row), {}, m_relative.FinalOf(row), {});
    }
    if (!m_inner->Decide(NameOf(behaviour), m_relative)) return false;
    for (int row = 0; row < table.Rows; ++row)
        if (table.Asks[size_t(row)])
            ToActions(table.ObservationsOf(row), table.MaskOf(row), m_relative.ActionsOf(row).Discrete,
                      table.ActionsOf(row));
    return true;
}

} // namespace training
