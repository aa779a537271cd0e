#include "common/errors.h"
#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/path_find_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/env_info_system.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/env_info.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/qrandom.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/weapon_config.h"

// AI actions of a shooting bot: pursue a target, aim, fire, and move to positions to attack from. Such a position lies
// beside the last segment of the path to the target, so the bot first searches this path without moving.
namespace sim {

enum class ShootType : int32_t {
    Default,
    Rush, // runs straight at the target
    Aim   // aims longer, and also at targets behind cover
};
ENUM_NAMES(ShootType, Default, Rush, Aim)

namespace {

constexpr FixedVector3 Unset = FixedVector3::MaxValue();

struct AttackTargetEx : BotAction<Condition, AIAgent, Pose3D> {
    static constexpr int32_t SampleFrame = 30; // ticks between two path searches

    AIValueParam<EntityHandle> Target;
    AIValueParam<FixedNum> Precision = FixedNum(50); // percent; at 100 every shot is aimed exactly
    AIValueParam<FixedNum> MaxOffset = FixedNum(30), MaxRotate = FixedNum(30); // degrees
    AIValueParam<FixedNum> StrafeSpeed = FixedNum(1);
    sim::ShootType ShootType = sim::ShootType::Default;
    FixedNum Value = FixedNum(3) / 4;           // distance to keep from the target, as a fraction of the attack range
    FixedNum Range = 1;                         // radius in which the attack position is drawn
    FixedNum AimDistance = 1;                   // distance at which aiming begins, as a fraction of the attack range
    int32_t AimFrame = 10, AttackInterval = 10; // ticks, multiplied by the factors of the bot's level
    int32_t MoveInterval = 25;                  // ticks between two choices of an attack position
    int32_t DelayStop = 10;                     // ticks for which it keeps attacking once its line of fire is blocked
    AI_ASSET(AttackTargetEx, BotAction, Target, Precision, MaxOffset, MaxRotate, StrafeSpeed, ShootType, Value, Range,
             AimDistance, AimFrame, AttackInterval, MoveInterval, DelayStop)

    void Act(const Bot& bot, AIAgent& agent, Pose3D&) const override {
        if (!bot(Excute)) return;
        PursuitInfo& pursuit = agent.AIEnvInfo.PursuitInfo;
        if (DelayStop > 0 && agent.AIEnvInfo.IgnoreInfo.IgnoreCheck <= 0) {
            agent.AIInput.ADirection = {};
            agent.AIInput.Type = InputType::Invalid;
        }
        if (!HasTarget(bot, agent)) {
            PathFindSystem::StopMove(bot.View, bot.Self);
            if (auto* movable = bot.TryGet<Movable>()) movable->Move = {};
            agent.AIInput.MDirection = {}; // movement input of an avatar
            ClearTarget(agent);
            return;
        }
        const Pose3D* targetPose = bot.View->TryGet<Pose3D>(pursuit.Target);
        if (!targetPose) return;
        Fight fight{bot, agent, pursuit, agent.CalcAttackPosNodeData, pursuit.Target, targetPose->Position};
        fight.Seen = EnvInfoSystem::GetEnvRangeEntity(bot.View, bot.Self, fight.Target, EnvEntityType::Enemy, true,
                                                      StealthType::Default, PeculiarType::Ignore, true);
        ProfilerScope scope("AttackTargetEx Update");
        fight.SqrDistance = AvatarEx::CalcSqrDistanceToEntity(bot.View, bot.Self, fight.Target);
        fight.HasMoved = fight.Samples.EnemyPos == Unset ||
                         (fight.Samples.EnemyPos - fight.TargetPosition).SqrLength() > FixedNum(1) / 4;
        if (fight.HasMoved) fight.Samples.EnemyPos = fight.TargetPosition;
        fight.IsMoveDue = pursuit.MoveFrame < 1;
        const Npc* npc = bot.TryGet<Npc>();
        FixedNum range = npc ? NpcConfig::GetNpcAttackRange(npc->Id) : WeaponConfig::GetRange(bot.View, bot.Self);
        fight.SqrRange = range * range;
        Skill skill = FindSkill(bot, agent);

        auto direction = [&] {
            return AvatarEx::PrecomputeAttackDir(bot.View, bot.Self, fight.Target, skill.Precision, skill.MaxOffset,
                                                 skill.MaxRotate, skill.StrafeSpeed, IsShowLog());
        };
        FixedVector2 aim;
        bool aims = MayAim(fight, skill);
        if (aims) {
            aim = direction();
            Aim(fight, aim);
        }
        bool fires = MayFire(fight, skill);
        if (fires) {
            if (aim == FixedVector2::Zero()) aim = direction();
            Fire(fight, aim);
        }

        bool isRush = ShootType == sim::ShootType::Rush;
        if ((!isRush && IsSampleDue(fight)) || fight.SqrDistance.Raw < 6553) ResetSample(fight);
        if (isRush) {
            Rush(fight);
        } else {
            FindPath(fight);
            ReadPathEnd(fight);
            ChoosePosition(fight);
        }
        if (IsAtPosition(fight) && !aims && !fires) pursuit.MoveFrame -= 2;
    }

  private:
    struct Skill {
        FixedNum Precision, MaxOffset, MaxRotate, StrafeSpeed;
        int32_t AimFrame = 0, AttackInterval = 0;
    };
    struct Fight {
        const Bot& Self;
        AIAgent& Agent;
        PursuitInfo& Pursuit;
        AICalcAttackPosNode& Samples;
        EntityHandle Target;
        FixedVector3 TargetPosition;
        EnvEntity Seen{};                   // what the bot perceives of the target
        FixedNum SqrDistance{}, SqrRange{}; // squared distance to the target; squared attack range
        bool HasMoved = false;              // whether the target has left the position last stored for it
        bool IsMoveDue = false;
        std::optional<bool> Clear{};

        // Whether the line of fire is clear; computed on first use.
        bool IsClear() {
            if (!Clear)
                Clear = Seen.Entity ? !Seen.HasHit : AvatarEx::CheckHitTarget(Self.View, Self.Self, Target, false);
            return *Clear;
        }
    };
    template <class... Values>
    void Log(const Bot& bot, std::string_view text, const Values&... values) const {
        if (IsShowLog()) LogUtils::AIInfo(common::Format(text, bot.Self.Index, bot.Tick(), values...));
    }

    // Updates the pursued target. Returns false if there is none.
    bool HasTarget(const Bot& bot, AIAgent& agent) const {
        PursuitInfo& pursuit = agent.AIEnvInfo.PursuitInfo;
        EntityHandle target = bot(Target);
        if (target) {
            if (target != pursuit.Target) pursuit.FovPosition = {};
            pursuit.Target = target;
        }
        if (target == agent.AIEnvInfo.IgnoreInfo.Entity) pursuit.Target = {}; // also if both are empty
        if (!pursuit.Target)
            Log(bot, "[Entity_{0}][{1}]GOAP: AttackTargetEx Loss Target!");
        else if (target != pursuit.Target)
            Log(bot, "[Entity_{0}][{1}]GOAP: AttackTargetEx Got New Target [Entity_{2}]!", pursuit.Target.Index);
        return bool(pursuit.Target);
    }
    static void ClearTarget(AIAgent& agent) {
        agent.CalcAttackPosNodeData = {Unset, Unset, Unset, Unset};
        PursuitInfo& pursuit = agent.AIEnvInfo.PursuitInfo;
        pursuit.Position = Unset;
        pursuit.Target = {};
        pursuit.AimFrame = pursuit.SampleFrame = pursuit.LockAtkDir = agent.AIEnvInfo.IgnoreInfo.IgnoreCheck = 0;
    }

    // Aiming parameters: the asset's values times the factors of the bot's level.
    Skill FindSkill(const Bot& bot, const AIAgent& agent) const {
        Skill skill;
        skill.Precision = bot(Precision);
        skill.MaxOffset = bot(MaxOffset);
        skill.MaxRotate = bot(MaxRotate);
        skill.StrafeSpeed = bot(StrafeSpeed);
        if (agent.AIInfo.Level >= 0) {
            const AILevelData& level = AILevelConfig::GetAILevelDataByEntity(bot.View, bot.Self);
            skill.Precision *= level.Precision;
            skill.MaxOffset *= level.MaxOffset;
            skill.MaxRotate *= level.MaxRotate;
            skill.StrafeSpeed *= level.StrafeSpeed;
            skill.AimFrame = (level.AimFrame * AimFrame).CeilToInt();
            skill.AttackInterval = (level.AttackInterval * AttackInterval).CeilToInt();
        }
        if (ShootType == sim::ShootType::Aim) skill.AimFrame = std::max(skill.AimFrame, 60);
        if (skill.StrafeSpeed == 0) skill.StrafeSpeed = 1;
        Log(bot, "[Entity_{0}][{1}]GOAP: CalcAttackParams AI Level:{2}, Precision:{3}, MaxOffset:{4}, MaxRotate:{5}",
            agent.AIInfo.Level, skill.Precision, skill.MaxOffset, skill.MaxRotate);
        return skill;
    }
    static int32_t DrawAround(const Bot& bot, int32_t ticks) {
        QRandom* random = nullptr;
        QRandom::Check(bot.View, bot.Self, random);
        return random ? random->Next(ticks / 2, ticks * 3 / 2) : ticks;
    }
    bool IsStopDelayed(const Fight& fight) const {
        return DelayStop > 0 && fight.Agent.AIEnvInfo.IgnoreInfo.IgnoreCheck > 0;
    }
    bool MayAim(Fight& fight, const Skill& skill) const {
        if (skill.AttackInterval > 0 && fight.Pursuit.AttackInterval > 0) return false;
        bool isStopDelayed = IsStopDelayed(fight),
             isFar = fight.SqrDistance > fight.SqrRange * (AimDistance * AimDistance);
        if (isFar && !isStopDelayed) return false;
        bool isClear = fight.IsClear() || ShootType == sim::ShootType::Aim;
        if (!isStopDelayed && !isClear) return false;
        if (skill.AimFrame > 0 && fight.Pursuit.AimFrame <= 0)
            fight.Pursuit.AimFrame = DrawAround(fight.Self, skill.AimFrame);
        if (!isFar && isClear) fight.Agent.AIEnvInfo.IgnoreInfo.IgnoreCheck = DelayStop;
        return true;
    }
    bool MayFire(Fight& fight, const Skill& skill) const {
        if (skill.AttackInterval > 0 && fight.Pursuit.AttackInterval > 0) return false;
        bool isStopDelayed = IsStopDelayed(fight), isInRange = fight.SqrDistance <= fight.SqrRange;
        if (!isInRange && !isStopDelayed) return false;
        if (!isStopDelayed && !fight.IsClear()) return false;
        if (skill.AimFrame > 0 && fight.Pursuit.AimFrame > 3) return false;
        if (isInRange && fight.IsClear()) fight.Agent.AIEnvInfo.IgnoreInfo.IgnoreCheck = DelayStop;
        fight.Pursuit.AttackInterval = DrawAround(fight.Self, skill.AttackInterval);
        return true;
    }
    void Aim(Fight& fight, FixedVector2 direction) const {
        fight.Pursuit.LockAtkDir = AICoreSystem::LockAtkDirFrame;
        fight.Agent.AIInput.ADirection = direction;
        fight.Agent.AIInput.Type = InputType::Attack;
        Log(fight.Self, "[Entity_{0}][{1}]GOAP: AttackTargetEx Aim Target->{2}", direction);
    }
    static void Fire(Fight& fight, FixedVector2 direction) {
        const Bot& bot = fight.Self;
        if (!bot.View->Has<Avatar>(bot.Self)) return;
        fight.Pursuit.LockAtkDir = AICoreSystem::LockAtkDirFrame;
        switch (WeaponEx::GetWeaponOptType(bot.View, bot.Self, WeaponHoldType::Current)) {
        case WeaponOptType::Single:
            AIAgent::SendAICommandAttack(bot.View, bot.Self, direction);
            break;
        case WeaponOptType::Continuation:
            fight.Agent.AIInput.ADirection = direction;
            fight.Agent.AIInput.Type = InputType::Attack;
            break;
        default:
            throw common::ArgumentOutOfRangeError("WeaponOptType");
        }
    }

    // Whether to search a new path to the target.
    static bool IsSampleDue(const Fight& fight) {
        return fight.Pursuit.SampleFrame <= 0 &&
               (fight.HasMoved || fight.Samples.SampleStart == Unset || fight.Samples.SampleEnd == Unset);
    }
    static void ResetSample(Fight& fight) {
        fight.Samples.SamplePos =
            AvatarEx::GetNearTargetPosition(fight.Self.View, fight.Self.Self, fight.Target, FixedNum::Half(), 0);
        fight.Samples.SampleStart = fight.Samples.SampleEnd = fight.Pursuit.Position = Unset;
    }
    void FindPath(Fight& fight) const {
        const AICalcAttackPosNode& samples = fight.Samples;
        if (fight.Pursuit.SampleFrame > 0 || samples.SamplePos == Unset || samples.SampleStart != Unset ||
            samples.SampleEnd != Unset)
            return;
        fight.Agent.EnableMove = false;
        fight.Pursuit.SampleFrame = SampleFrame;
        Log(fight.Self, "[Entity_{0}][{1}]GOAP: AttackTargetEx Calc WayPoint To SamplePos->{2}", samples.SamplePos);
        PathFindSystem::MoveToTarget(fight.Self.View, fight.Self.Self, samples.SamplePos);
    }
    void ReadPathEnd(Fight& fight) const {
        AICalcAttackPosNode& samples = fight.Samples;
        const Bot& bot = fight.Self;
        if (samples.SampleStart != Unset || samples.SampleEnd != Unset) return;
        int count = PathFindSystem::GetWaypointCount(bot.View, bot.Self);
        if (count < 1) return;
        samples.SamplePos = Unset;
        samples.SampleStart = PathFindSystem::GetWaypoint(bot.View, bot.Self, count - 1);
        samples.SampleEnd = PathFindSystem::GetWaypoint(bot.View, bot.Self, std::max(count - 2, 0));
        Log(bot, "[Entity_{0}][{1}]GOAP: AttackTargetEx Update Sample Point Start->{2} End->{3}", samples.SampleStart,
            samples.SampleEnd);
    }

    // Chooses a position close to the target, without a path search.
    void Rush(Fight& fight) const {
        if (!fight.HasMoved && !fight.IsMoveDue) return;
        fight.Pursuit.MoveFrame = MoveInterval;
        fight.Pursuit.Position =
            AvatarEx::GetNearTargetPosition(fight.Self.View, fight.Self.Self, fight.Target, Value, Range);
        Log(fight.Self, "[Entity_{0}][{1}]GOAP: AttackTargetEx Update Rush Position->{2}", fight.Pursuit.Position);
        UpdateSeenPosition(fight);
    }
    void ChoosePosition(Fight& fight) const {
        const AICalcAttackPosNode& samples = fight.Samples;
        if ((!fight.HasMoved && !fight.IsMoveDue) || samples.SampleStart == Unset || samples.SampleEnd == Unset) return;
        FixedVector3 place =
            AvatarEx::GetAttackTargetPos(fight.Self.View, fight.Self.Self, fight.Target, CalcType::Ratio,
                                         samples.SampleStart, samples.SampleEnd, Value, Range, fight.Seen, false);
        Log(fight.Self, "[Entity_{0}][{1}]GOAP: AttackTargetEx Update Attack Position->{2}", place);
        fight.Pursuit.MoveFrame = MoveInterval;
        fight.Agent.EnableMove = true;
        fight.Pursuit.Position = place;
        UpdateSeenPosition(fight);
    }
    static void UpdateSeenPosition(Fight& fight) {
        if (fight.Seen.InFov && fight.Seen.Entity) fight.Pursuit.FovPosition = fight.TargetPosition;
    }
    // Whether the bot has reached its attack position. If not, it moves there.
    bool IsAtPosition(Fight& fight) const {
        const Bot& bot = fight.Self;
        FixedVector3 place = fight.Pursuit.Position;
        if (place == Unset) return false;
        FixedNum sqrDistance = CommonEx::CalcSqrDistanceToPosition(bot.View, bot.Self, place);
        if (sqrDistance < AICoreSystem::ArrivedThreshold * AICoreSystem::ArrivedThreshold) return true;
        Log(bot, "[Entity_{0}][{1}]GOAP: AttackTargetEx Move To Attack Position->{2}", place);
        // When close, and between two shots, the bot keeps its current path.
        if (sqrDistance > 1 || fight.Pursuit.AttackInterval < 1)
            PathFindSystem::MoveToTarget(bot.View, bot.Self, place);
        return false;
    }
};

// Writes a position to attack from to the blackboard, for other actions to move to. Runs even while Excute is false; if
// true, the position is computed anew.
struct CalcAttackPos : BotAction<Condition, AIAgent> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    AIBlackboardValueKey TargetKey; // used if Target is empty
    sim::CalcType CalcType = sim::CalcType::Ratio;
    FixedNum Value = FixedNum(3) / 4;
    FixedNum Range = 1;
    AIBlackboardValueKey TargetPosKey, AttackPosKey;
    AI_ACTION(CalcAttackPos, Target, TargetKey, CalcType, Value, Range, TargetPosKey, AttackPosKey)

    void Act(const Bot& bot, AIAgent& agent) const override {
        ThreadFrameView f = bot.View;
        EntityHandle self = bot.Self;
        bool anew = bot(Excute);
        EntityHandle target = bot(Target);
        if (!target && !TargetKey.Key.empty()) target = bot.Blackboard->GetEntityRef(f, TargetKey);
        const Pose3D* pose = f->TryGet<Pose3D>(target);
        if (!pose) return;

        AICalcAttackPosNode& samples = agent.CalcAttackPosNodeData;
        if ((anew && pose->Position != samples.EnemyPos) || samples.SamplePos == Unset) {
            {
                ProfilerScope scope("CalcAttackPos GetNearTargetPosition");
                samples.SamplePos = AvatarEx::GetNearTargetPosition(f, self, target, 0, 0);
                bot.Blackboard->Set(f, TargetPosKey, samples.SamplePos);
            }
            samples.EnemyPos = pose->Position;
            samples.SampleStart = samples.SampleEnd = Unset;
            bot.Blackboard->Set(f, AttackPosKey, Unset);
        }

        int count = PathFindSystem::GetWaypointCount(f, self);
        FixedVector3 goal = PathFindSystem::GetMoveTarget(f, self);
        if (count > 0 && samples.SamplePos != Unset && (goal - samples.SamplePos).SqrLength() <= FixedNum::Half() &&
            samples.SampleStart == Unset && samples.SampleEnd == Unset) {
            samples.SampleStart = PathFindSystem::GetWaypoint(f, self, count - 1);
            samples.SampleEnd = PathFindSystem::GetWaypoint(f, self, std::max(count - 2, 0));
        }

        bool isUnknown = bot.Blackboard->GetVector3(f, AttackPosKey) == Unset;
        if (isUnknown && samples.SamplePos != Unset &&
            !AvatarEx::CheckArrivedPosition(f, self, samples.SamplePos, AICoreSystem::ArrivedThreshold, IsShowLog())) {
            agent.EnableMove = false;
            PathFindSystem::MoveToTarget(f, self, samples.SamplePos);
        }
        if ((anew || isUnknown) && (samples.SampleStart != Unset || samples.SampleEnd != Unset)) {
            ProfilerScope scope("CalcAttackPos GetAttackTargetPos");
            bot.Blackboard->Set(f, AttackPosKey,
                                AvatarEx::GetAttackTargetPos(f, self, target, CalcType, samples.SampleStart,
                                                             samples.SampleEnd, Value, Range, {}, ShowLog));
        }
    }
};

} // namespace
} // namespace sim
