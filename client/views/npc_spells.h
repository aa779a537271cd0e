#pragma once
#include <map>
#include <memory>

#include "client/effects/particle_controller.h"
#include "sim/model/npc_spell.h"

// What one sees of an elite monster's spells: a sign where one begins, what flies from there, and the blow.
namespace client {
using namespace engine;

struct SpellEffect {
    int32_t LookupId = 0; // of the monster's kind and the spell
    sim::SpellStatus LastStatus{};
    Ref<Object> NoticeObj, RunningObj, EffectObj; // each may be none
    Ref<ParticleController> EffectCtrl;
};

class NpcSpells {
  public:
    ~NpcSpells() { Clear(); }
    void Update(int32_t npcId, const sim::SpellInfo& spells);
    void Clear(); // all effects go back to their pools
    int Count() const { return int(m_live.size()); }

  private:
    std::map<int32_t, std::unique_ptr<SpellEffect>> m_live; // by the spell's instance
};

} // namespace client
