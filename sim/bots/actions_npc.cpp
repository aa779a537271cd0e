#include "sim/actors/npc_thread_update_system.h"
#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/match/avatar_ex.h"

// AI actions for NPCs: pursuit, ammunition and speed.
namespace sim {
namespace {

template <class... Values>
void Log(std::string_view text, const Values&... values) {
    if (LogUtils::EnableAIInfo()) AICoreSystem::LogAI(common::Format(text, values...));
}

struct SetNpcPursuitAttacker : BotAction<Condition> {
    AIValueParam<EntityHandle> Attacker = EntityHandle::None();
    AI_ACTION(SetNpcPursuitAttacker, Attacker)

    void Act(const Bot& bot) const override {
        if (bot(Excute)) AICoreSystem::SetPursuitAttacker(bot.View, bot.Self, bot(Attacker));
    }
};

struct SetNpcPursuitTarget : BotAction<Condition> {
    AIValueParam<EntityHandle> Target = EntityHandle::None(); // none: the last attacker
    AI_ACTION(SetNpcPursuitTarget, Target)

    void Act(const Bot& bot) const override {
        if (bot(Excute)) AICoreSystem::SetPursuitTarget(bot.View, bot.Self, bot(Target));
    }
};

struct SetNpcPursuitPosition : BotAction<Condition> {
    AIValueParam<FixedVector3> Value; // zero: clears the position
    AI_ACTION(SetNpcPursuitPosition, Value)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        FixedVector3 position = bot(Value);
        if (position == FixedVector3()) position = FixedVector3::MaxValue();
        AICoreSystem::SetPursuitPosition(bot.View, bot.Self, position);
        Log("[Entity_{0}]GOAP:Set Npc Pursuit Position->{1}", bot.Self.Index, position);
    }
};

struct CostNpcDurability : BotAction<Condition> {
    AIValueParam<int32_t> Value = 1;
    AI_ACTION(CostNpcDurability, Value)

    void Act(const Bot& bot) const override {
        int32_t durability = AICoreSystem::GetDurability(bot.View, bot.Self);
        if (durability <= 0 || !bot(Excute)) return;
        AICoreSystem::CostDurability(bot.View, bot.Self, bot(Value));
        Log("[Entity_{0}]GOAP:Cost Npc Durability->{1}", bot.Self.Index, durability);
    }
};

struct RecoverNpcDurability : BotAction<Condition> {
    AIValueParam<int32_t> Value = 1;
    AI_ACTION(RecoverNpcDurability, Value)

    void Act(const Bot& bot) const override {
        if (AICoreSystem::GetDurability(bot.View, bot.Self) > 999 || !bot(Excute)) return;
        AICoreSystem::RecoverDurability(bot.View, bot.Self, bot(Value));
        Log("[Entity_{0}]GOAP:Recover Npc Durability->{1}", bot.Self.Index,
            AICoreSystem::GetDurability(bot.View, bot.Self));
    }
};

struct ConsumeNpcBullet : BotAction<Condition> {
    AIValueParam<int32_t> Value;
    AI_ACTION(ConsumeNpcBullet, Value)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        int32_t count = bot(Value);
        Log("[Entity_{0}]GOAP:Consume Npc Bullet->{1}", bot.Self.Index, count);
        NpcThreadUpdateSystem::ConsumeNpcBullet(bot.View, bot.Self, count);
    }
};

struct ReloadNpcBullet : BotAction<Condition> {
    AI_ACTION(ReloadNpcBullet)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        Log("[Entity_{0}]GOAP:Reload Npc Bullet!", bot.Self.Index);
        NpcThreadUpdateSystem::ReloadNpcBullet(bot.View, bot.Self);
    }
};

struct SetNpcMoveSpeed : BotAction<Condition> {
    AIValueParam<FixedNum> Value; // 0: unchanged
    AI_ACTION(SetNpcMoveSpeed, Value)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        FixedNum speed = bot(Value);
        if (speed == 0) return;
        AvatarEx::SetMoveSpeed(bot.View, bot.Self, speed);
        Log("[Entity_{0}]GOAP:Set Npc MoveSpeed->{1}!", bot.Self.Index, speed);
    }
};

} // namespace
} // namespace sim
