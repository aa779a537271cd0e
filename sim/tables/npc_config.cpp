#include "sim/tables/npc_config.h"

#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/model/patrol.h"
#include "sim/tables/table_load.h"

namespace sim {

namespace {

std::shared_ptr<const NpcConfig> s_npcTable;
TableIndex<NpcData> s_npcDatasDb;
TableIndex<NpcSpell> s_npcSpellsDb;
TableStatics s_npcStatics(s_npcTable, s_npcDatasDb, s_npcSpellsDb, NpcConfig::OpenNpc1, NpcConfig::ThreatValidFrame);

} // namespace

TABLE_ASSET(NpcConfig)

void NpcConfig::InitConfig(FrameCore& f) {
    if (s_npcTable) return;
    auto table = FindInvariantTable<NpcConfig>(f, "NpcConfig");
    TableIndex<NpcSpell> spells(table);
    s_npcDatasDb = BuildIndex(table, table->NpcDatas, &NpcData::Id, [&](NpcData& data) {
        for (const NpcSpell& spell : data.NpcSpells) {
            LoadingField = &spell.SpellId;
            spells.Add(GenerateNpcSpellLookupId(data.Id, spell.SpellId), spell);
        }
    });
    s_npcSpellsDb = std::move(spells);
    s_npcTable = table;
    OpenNpc1 = table->OpenNpc;
    ThreatValidFrame = table->m_ThreatValidFrame;
}

const std::vector<NpcData>& NpcConfig::NpcLookup() {
    static const std::vector<NpcData> none;
    return s_npcTable ? s_npcTable->NpcDatas : none;
}
const NpcData& NpcConfig::GetNpcData(int32_t npcId) {
    return s_npcDatasDb.Get(npcId, "NpcConfig__GetNpcData__NotFound__");
}
const NpcData* NpcConfig::TryGetNpcData(int32_t npcId) { return s_npcDatasDb.Find(npcId); }

const NpcData& NpcConfig::GetNpcData(ThreadFrameView f, EntityHandle entity) {
    static const NpcData empty;
    const Npc* npc = f->TryGet<Npc>(entity);
    return npc ? GetNpcData(npc->Id) : empty;
}
const NpcData* NpcConfig::TryGetNpcData(ThreadFrameView f, EntityHandle entity) {
    const Npc* npc = f->TryGet<Npc>(entity);
    return npc ? TryGetNpcData(npc->Id) : nullptr;
}

const NpcSpell& NpcConfig::GetSpellConfig(int32_t npcId, int32_t spellId) {
    int32_t key = GenerateNpcSpellLookupId(npcId, spellId);
    if (const NpcSpell* spell = s_npcSpellsDb.Find(key)) return *spell;
    throw common::KeyNotFoundError("NpcConfig__GetNpcSpell__NotFound__id" + std::to_string(key) + "__NpcId__" +
                                   std::to_string(npcId) + "__SpellId__" + std::to_string(spellId));
}

static FixedNum PatrolSpeedOf(const NpcData& data) {
    return data.PatrolSpeed.Raw < 1 ? data.MoveSpeed : data.PatrolSpeed;
}
FixedNum NpcConfig::GetPatrolSpeed(int32_t npcId) { return PatrolSpeedOf(GetNpcData(npcId)); }
FixedNum NpcConfig::GetPatrolSpeed(ThreadFrameView f, EntityHandle entity) {
    return PatrolSpeedOf(GetNpcData(f, entity));
}

FixedVector3 NpcConfig::GetNpcObjectLaunchPoint(ThreadFrameView f, EntityHandle entity, FixedVector3 dir) {
    return FixedQuaternion::LookRotation(dir) * GetNpcLaunchPoint(f, entity);
}
FixedVector3 NpcConfig::GetNpcWorldLaunchPoint(ThreadFrameView f, EntityHandle entity, FixedVector3 dir) {
    const Pose3D* pose = f->TryGet<Pose3D>(entity);
    return pose ? pose->Position + GetNpcObjectLaunchPoint(f, entity, dir) : FixedVector3();
}

Patrol NpcConfig::CreatePatrol(Frame& f, int32_t wayPathId, int32_t idx) { return {f.Number(), wayPathId, idx, 1}; }

} // namespace sim
