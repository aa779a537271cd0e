#include "client/hud/hud.h"

#include <algorithm>
#include <cstdio>

#include "client/framework/vorlan_tools.h"
#include "client/input/control.h"
#include "client/util/sounds.h"
#include "client/views/views.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
using namespace lockstep;

COMPONENT(DamageNumber, Component, label)
COMPONENT(BattleHud, Component, world)

// Texts that change often are written in place: no new memory once they have grown.
template <class... A>
static void Write(std::string& to, const char* format, A... a) {
    char line[200];
    to.assign(line, size_t(std::snprintf(line, sizeof line, format, a...)));
}

// Hits that follow at once add up: one number that grows.
void DamageNumber::Show(EntityHandle on, glm::vec3 at, int amount) {
    static std::vector<Ref<DamageNumber>> pool;
    DamageNumber* free = nullptr;
    for (auto& each : pool) {
        if (!each) continue;
        if (!each->Owner().IsActive())
            free = each.Get();
        else if (each->On == on && each->Age < .4f) {
            free = each.Get(), amount += free->Amount;
            break;
        }
    }
    if (!free)
        pool.push_back(
            free = Instantiate(Template("UI/Hud|Damage"), BattleHud::Instance->world.Get()).Get<DamageNumber>());
    static int count;
    if (!free->Owner().IsActive()) free->Drift = float(++count % 5 - 2);
    free->Age = 0, free->On = on, free->Amount = amount;
    free->Owner().Get<WorldPoint>()->At = at;
    Write(free->label->text, "%d", amount);
    free->Owner().SetActive(true);
}
void DamageNumber::OnFrame() {
    Age += Time::Delta();
    Owner().Get<WorldPoint>()->Shift = {Drift * 22 * std::min(1.f, Age * 4),
                                        70 * std::min(1.f, Age * 2.2f) - 30 * Age * Age};
    Owner().Scale = glm::vec3(Age < .08f ? 1.5f : 1);
    Owner().Get<Group>()->alpha = std::clamp((.95f - Age) * 4, 0.f, 1.f);
    if (Age > .95f) Owner().SetActive(false);
}

BattleHud* BattleHud::Instance;
void BattleHud::OnAwake() {
    Instance = this;
    SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(this, [](sim::EventAvatarPropertyChange& e) {
        if (e.Val >= 0 || (e.Type != sim::RecoverType::Health && e.Type != sim::RecoverType::Armor &&
                           e.Type != sim::RecoverType::ReplyHealth))
            return;
        EntityViewBase* target = EntityViewUpdaterPool::ViewOf(e.Target);
        if (!target) return;
        bool onMe = e.Target == Battle::Own(), byMe = e.Source == Battle::Own() && !onMe;
        if (byMe) DamageNumber::Show(e.Target, target->Owner().Position + glm::vec3(0, 2.2f, 0), -e.Val);
        if (onMe || byMe) Sounds::Play(onMe ? "HitTaken" : "HitGiven");
    });
    SimEventDispatcher::Subscribe<sim::EventAvatarKill>(this, [](sim::EventAvatarKill& e) {
        if (e.Victim == Battle::Own())
            Sounds::Play("Defeat");
        else if (e.Killer == Battle::Own())
            Sounds::Play("Kill");
    });
}
void BattleHud::OnDestroy() {
    Instance = nullptr;
    SimEventDispatcher::UnsubscribeAll(this);
}

} // namespace client
