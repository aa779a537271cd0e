#include "tools/battle/narrator.h"

#include <cstdio>
#include <set>

#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/npc_config.h"

namespace tools {

using namespace sim;

void Narrator::OnEvent(const SimEventBase& event) {
    if (event.Id != EventKdaBillboard::ID) return;
    const auto& kill = static_cast<const EventKdaBillboard&>(event);
    Print(common::Format("{0} {1} {2}", Name(kill.Killer), kill.IsFall ? "downs" : "kills", Name(kill.Victim)));
}

void Narrator::Tick() {
    Frame& frame = m_battle.Frame();
    if (m_battle.Status() != m_status) {
        m_status = m_battle.Status();
        Print("-- " + std::string(m_status) + " --");
        if (frame.GameStatus() == GameStatus::End && !m_buffs.empty()) Print("Buffs: " + Listed(m_buffs).substr(2));
    }
    CountBuffs();
    if (frame.GameStatus() != GameStatus::Gaming || frame.Number() % 300 != 0) return;
    int alive = 0;
    std::set<int32_t> teams;
    for (auto [entity, squad] : frame.All<SquadFlag>()) {
        const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
        if (!fsm || !frame.Has<Avatar>(entity) || fsm->State == CombatState::Death) continue;
        ++alive;
        teams.insert(squad->Flag);
    }
    const PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
    Print(common::Format("{0} players in {1} teams alive, circle {2}", alive, int(teams.size()),
                         circle ? circle->CurrRadius.ToInt() : 0) +
          Monsters());
}

void Narrator::Print(const std::string& line) {
    const int seconds = m_battle.Frame().Number() / m_battle.Frame().UpdateRate();
    std::printf("%2d:%02d  %s\n", seconds / 60, seconds % 60, line.c_str());
    std::fflush(stdout);
}

std::string Narrator::Monsters() {
    std::map<std::string, int> counts;
    for (auto [entity, npc] : m_battle.Frame().All<Npc>()) ++counts[Name(entity)];
    return Listed(counts);
}

void Narrator::CountBuffs() {
    Frame& frame = m_battle.Frame();
    for (auto [entity, container] : frame.All<BuffContainer>())
        for (auto [id, buff] : frame.Resolve(container->BuffDict))
            if (buff.RefreshTick == frame.Number()) ++m_buffs[BuffConfig::GetBuffDataById(buff.BuffId).Name];
}

std::string Narrator::Listed(const std::map<std::string, int>& counts) {
    std::string text;
    for (const auto& [name, count] : counts) text += common::Format(", {0} x {1}", count, name);
    return text;
}

std::string Narrator::Name(EntityHandle entity) {
    Frame& frame = m_battle.Frame();
    if (const Avatar* avatar = frame.TryGet<Avatar>(entity)) {
        const InputLink* link = frame.TryGet<InputLink>(entity);
        return common::Format("{0} ({1})", AvatarConfig::GetAvatarData(avatar->AvatarId).Name, link ? link->UserId : 0);
    }
    if (frame.Has<PoisonCircle>(entity)) return "The circle";
    const NpcData* monster = NpcConfig::TryGetNpcData(frame, entity);
    return monster ? monster->Name : "Something";
}

} // namespace tools
