#include "sim/commands/surrender.h"

#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/kda_record_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/harm.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/tables/birth_config.h"

namespace sim {

void CommandSurrender::Check(Frame& frame, EntityHandle entity) {
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!FrameExtensions::InGaming(frame) || IsDead(frame, entity) || !avatar ||
        frame.Number() < avatar->ForbiddenSurrenderTick)
        return;
    if (!Get(frame, entity)) return;
    if (InputLink* link = frame.TryGet<InputLink>(entity)) link->IsLeave = true;
    KdaRecord* record = frame.TryGet<KdaRecord>(entity);
    if (BirthConfig::GameModel1 == GameModel::Reward && record) {
        record->CurrData.RewardScore = 0;
        record->CurrData.SurvivalTime = frame.Number() - frame.Global()->GameStartTick;
        KdaRecordSystem::UpdateRewardRank(frame);
    }
    const Damageable* damageable = frame.TryGet<Damageable>(entity);
    if (!damageable) return;
    HarmInfo harm{HarmSource::Poison, damageable->Health + damageable->ReplyHealth, false, WeaponHarmType::Default,
                  frame.Global()->PoisonCircleEntity};
    CombatUtils::ReceiveDamage(frame, entity, harm, 0, 0, true);
}

} // namespace sim
