#include "common/errors.h"
#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/match/ability_ex.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/knapsack.h"
#include "sim/model/npc.h"
#include "sim/model/weapon.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/weapon_config.h"

// AI actions for combat: aiming, attacking, casting, throwing, reloading and switching weapons.
namespace sim {
namespace {

FixedVector2 DirectionTo(const Pose3D& from, FixedVector3 to) { return (to.XZ() - from.Position.XZ()).Normalized(); }

struct AimTarget : BotAction<Condition, AIAgent, Pose3D> {
    AIValueParam<EntityHandle> Target;
    AI_ACTION(AimTarget, Target)

    void Act(const Bot& bot, AIAgent& agent, Pose3D& pose) const override {
        if (!bot(Excute)) return;
        const Pose3D* target = bot.View->TryGet<Pose3D>(bot(Target));
        if (!target) return;
        agent.AIEnvInfo.PursuitInfo.LockAtkDir = AICoreSystem::LockAtkDirFrame;
        FixedVector2 direction = DirectionTo(pose, target->Position);
        agent.AIInput.ADirection = direction;
        agent.AIInput.Type = InputType::Attack;
        if (bot.TryGet<Npc>()) AvatarEx::RotateToDir(bot.View, bot.Self, direction);
    }
};

struct AttackTarget : BotAction<Condition, AIAgent, Avatar> {
    AIValueParam<FixedNum> Precision = FixedNum(50); // percent; at 100 every shot is aimed exactly
    AIValueParam<FixedNum> MaxOffset = FixedNum(30), MaxRotate = FixedNum(30); // degrees
    AIValueParam<FixedNum> StrafeSpeed = FixedNum(1);
    AIValueParam<EntityHandle> Target;
    AI_ACTION(AttackTarget, Precision, MaxOffset, MaxRotate, StrafeSpeed, Target)
    AI_REFS(Excute, Target, Precision, MaxOffset, MaxRotate, StrafeSpeed)

    void Act(const Bot& bot, AIAgent& agent, Avatar&) const override {
        if (!bot(Excute)) return;
        EntityHandle target = bot(Target);
        if (!target) return;
        FixedNum precision = bot(Precision), maxOffset = bot(MaxOffset), maxRotate = bot(MaxRotate),
                 strafeSpeed = bot(StrafeSpeed);
        if (IsShowLog())
            AICoreSystem::LogAI(
                common::Format("[Entity_{0}]GOAP:Attack Target [Entity_{1}]", bot.Self.Index, target.Index));
        agent.AIEnvInfo.PursuitInfo.LockAtkDir = AICoreSystem::LockAtkDirFrame;
        if (agent.AIInfo.Level >= 0) {
            const AILevelData& level = AILevelConfig::GetAILevelDataByEntity(bot.View, bot.Self);
            precision *= level.Precision;
            maxOffset *= level.MaxOffset;
            maxRotate *= level.MaxRotate;
            strafeSpeed *= level.StrafeSpeed;
        }
        switch (WeaponEx::GetWeaponOptType(bot.View, bot.Self, WeaponHoldType::Current)) {
        case WeaponOptType::Single:
            AvatarEx::SendAICommandAttack(bot.View, bot.Self, target, precision, maxOffset, maxRotate, strafeSpeed,
                                          false);
            break;
        case WeaponOptType::Continuation:
            agent.AIInput.ADirection = AvatarEx::PrecomputeAttackDir(bot.View, bot.Self, target, precision, maxOffset,
                                                                     maxRotate, strafeSpeed, false);
            agent.AIInput.Type = InputType::Attack;
            break;
        default:
            throw common::ArgumentOutOfRangeError("WeaponOptType");
        }
    }
};

struct CastSpellToTarget : BotAction<AIAction, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ACTION(CastSpellToTarget, Target)

    void Act(const Bot& bot, GOAPAgent&) const override {
        if (EntityHandle target = bot(Target)) AvatarEx::CastSpellToTarget(bot.View, bot.Self, target);
    }
};

struct CastSpellAction : BotAction<Condition, AbilityContainer, Pose3D> {
    AIValueParam<FixedVector3> Position;
    AI_ASSET(CastSpellAction, BotAction, Position)
    std::string_view ScopeName() const override { return "CastSpell Update"; }

    void Act(const Bot& bot, AbilityContainer& abilities, Pose3D& pose) const override {
        if (!bot(Excute)) return;
        FixedVector3 position = bot(Position);
        const AbilityData& ability = AbilityConfig::GetAbilityDataById(abilities.Id);
        if (IsShowLog())
            AICoreSystem::LogAI(common::Format("[Entity_{0}][{1}]GOAP: Cast Spell", bot.Self.Index, bot.Tick()));
        FixedVector2 direction;
        if (ability.IndicatorID > 0) {
            const IndicatorData& indicator = IndicatorConfig::GetIndicatorDataById(ability.IndicatorID);
            switch (indicator.RenderType) {
            case RenderType::None:
            case RenderType::Sector:
            case RenderType::Rect:
                direction = DirectionTo(pose, position);
                break;
            case RenderType::Point:
            case RenderType::Model:
                direction = AbilityEx::ConvertToDirection(pose.Position, position,
                                                          indicator.GetEffectRange(bot.View, bot.Self));
                break;
            default:
                throw common::ArgumentOutOfRangeError("RenderType");
            }
        }
        AIAgent::SendAICommandSpell(bot.View, bot.Self, direction);
    }
};

struct ThrowTactical : BotAction<Condition, Pose3D> {
    AIValueParam<FixedVector3> Position;
    AI_ACTION(ThrowTactical, Position)

    void Act(const Bot& bot, Pose3D& pose) const override {
        if (!bot(Excute)) return;
        const Knapsack* knapsack = bot.TryGet<Knapsack>();
        if (!knapsack || !knapsack->TacId) return;
        FixedVector3 position = bot(Position);
        AIAgent::SendAICommandTacticalPropUse(
            bot.View, bot.Self, AbilityEx::ConvertToDirection(pose.Position, position, knapsack->ThrowDistance));
    }
};

// Evaluates its parameters only: no bullet is created.
struct ShootBullet : BotAction<Condition, Pose3D> {
    AIValueParam<FixedVector3> Direction = FixedVector3();
    AIValueParam<int32_t> BulletId, BulletDamage;
    AIValueParam<FixedVector3> LaunchPoint = FixedVector3();
    AI_ACTION(ShootBullet, Direction, BulletId, BulletDamage, LaunchPoint)
    AI_REFS(Excute, LaunchPoint, Direction, BulletId, BulletDamage)

    void Act(const Bot& bot, Pose3D&) const override {
        if (!bot(Excute)) return;
        bot(Direction);
        bot(LaunchPoint);
        bot(BulletId);
        bot(BulletDamage);
    }
};

struct WeaponReload : BotAction<Condition> {
    AI_ACTION(WeaponReload)

    void Act(const Bot& bot) const override {
        if (bot(Excute)) AIAgent::SendAICommandReload(bot.View, bot.Self);
    }
};

struct WeaponSwitch : BotAction<Condition> {
    AI_ACTION(WeaponSwitch)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        const WeaponInst& weapon = WeaponEx::GetCanSwitchWeapon(bot.View, bot.Self);
        if (!weapon.IsNull()) AIAgent::SendAICommandSwitch(bot.View, bot.Self, weapon.Index);
    }
};

// Sends an attack event to the bot's state graphs. Without a target, the bot itself is the target.
struct TriggerAttack : BotAction<Condition, AIAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(TriggerAttack, BotAction, Target)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        agent.AIEventInfo.Target = bot.OrSelf(Target);
        agent.AIEventInfo.Event = AIEvent::Attack;
    }
};

struct TriggerPrepareAttack : BotAction<Condition, AIAgent> {
    AIValueParam<EntityHandle> Target;
    sim::AIEvent AIEvent = sim::AIEvent::PreAttack;
    AI_ASSET(TriggerPrepareAttack, BotAction, Target, AIEvent)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        agent.AIEventInfo.Target = bot(Target);
        agent.AIEventInfo.Event = AIEvent;
    }
};

} // namespace
} // namespace sim
