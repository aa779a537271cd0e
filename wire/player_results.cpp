#include "wire/player_results.h"

#include "sim/match/frame_extensions.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/birth_config.h"

namespace wire {

BattlePlayerResult PlayerResultOf(sim::Frame& f, lockstep::EntityHandle entity) {
    const sim::Avatar& avatar = f.Get<sim::Avatar>(entity);
    const sim::KdaRecordData& data = f.Get<sim::KdaRecord>(entity).ResultData;
    const sim::AIAgent* agent = f.TryGet<sim::AIAgent>(entity);
    bool isVersus = sim::BirthConfig::GameModel1 == sim::GameModel::Versus;
    BattlePlayerResult result;
    result.Id = avatar.UserId;
    result.AvatarId = avatar.AvatarId;
    result.SkinId = avatar.SkinId;
    result.Art = agent && agent->AIType == sim::AvatarAIType::GOAP;
    result.TeamId = f.Get<sim::SquadFlag>(entity).Flag;
    result.SelfRank = data.PersonalRank;
    result.TeamRank = data.Rank;
    result.KillNum = data.KillNum;
    result.SkillHarm = data.AbilityHarmVal;
    result.TacHarm = data.TacHarmVal;
    result.Cure = data.TreatVal;
    result.Bear = data.BearVal;
    result.SkillKillNum = data.AbilityKillNum;
    result.TacKillNum = data.TacKillNum;
    result.SurviveTime = data.SurvivalTime;
    result.UseTacNum = data.TacUseNum;
    result.PickNum = isVersus ? data.VersusScore : data.PickCount;
    result.KillNpcNum = data.NpcKillCount;
    result.KillEliteNpcNum = data.EliteNpcKillCount;
    result.TotalHarmVal = data.TotalHarmVal;
    result.NpcHarmVal = data.NpcHarmVal;
    result.WeaponHarm = {data.Weapon1HarmVal, data.Weapon2HarmVal, data.Weapon3HarmVal, data.Weapon4HarmVal,
                         data.Weapon5HarmVal, data.Weapon6HarmVal, data.Weapon7HarmVal};
    result.WeaponKill = {data.Weapon1KillVal, data.Weapon2KillVal, data.Weapon3KillVal, data.Weapon4KillVal,
                         data.Weapon5KillVal, data.Weapon6KillVal, data.Weapon7KillVal};
    return result;
}

BattleResult BattleResultOf(sim::Frame& f) {
    BattleResult result{sim::FrameExtensions::InEnd(f), {}, f.Number(), {}};
    for (auto [entity, avatar] : f.All<sim::Avatar>())
        if (f.Has<sim::KdaRecord>(entity) && f.Has<sim::SquadFlag>(entity))
            result.Players.push_back(PlayerResultOf(f, entity));
    // A player's record gets the time only at their death, but those who leave alive are paid for it, too.
    if (sim::FrameExtensions::InGaming(f))
        for (BattlePlayerResult& player : result.Players)
            if (player.SelfRank == 0) player.SurviveTime = f.Number() - f.Global()->GameStartTick;
    return result;
}

} // namespace wire
