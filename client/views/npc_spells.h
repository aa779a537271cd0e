#pragma once
#include <map>
#include <memory>

#include "client/effects/particle_controller.h"
#include "sim/model/npc_spell.h"

// Effects of elite NPCs' spells: the warning at the start, the projectile, and the impact.
namespace client {
using engine::Object, engine::Ref;

struct SpellEffect {
    int32_t LookupId = 0; // combines the ids of the NPC and the spell
    sim::SpellStatus LastStatus{};
    Ref<Object> NoticeObj, RunningObj, EffectObj; // each may be null
    Ref<ParticleController> EffectCtrl;
};

class NpcSpells {
  public:
    ~NpcSpells() { Clear(); }
    void Update(int32_t npcId, const sim::SpellInfo& spells);
    void Clear(); // returns all effects to their pools
    int Count() const { return int(m_live.size()); }

  private:
    std::map<int32_t, std::unique_ptr<SpellEffect>> m_live; // by the spell's InstId
};

} // namespace client
