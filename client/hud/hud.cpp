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
COMPONENT(WeaponSlot, Component, mark, title, ammo, icon, fill)
COMPONENT(BattleHud, Component, feed, weapons, world, pickBox, pick)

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

static const char* IconOf(int id) {
    static const char* const icons[] = {"Pistol", "Shotgun", "Rifle", "Smg", "Sniper"};
    return id / 1000 >= 12 && id / 1000 <= 16 ? icons[id / 1000 - 12] : nullptr;
}
void WeaponSlot::Set(int id, int bullets, int clip, bool inHand, float reload) {
    static const char* const names[] = {"PISTOL", "SHOTGUN", "RIFLE", "SMG", "LONG RIFLE"};
    if (id != Id) {
        Id = id;
        const char* sprite = IconOf(id);
        icon->Area().Visible = sprite;
        if (sprite) icon->sprite = sprite;
        title->text = sprite ? names[id / 1000 - 12] : "empty";
    }
    if (bullets != Bullets) {
        Bullets = bullets;
        clip ? Write(ammo->text,
                     bullets * 4 < clip ? "<color=#FF6A4D>%d</color><size=20><color=#A9BBDD>/%d"
                                        : "%d<size=20><color=#A9BBDD>/%d",
                     bullets, clip)
             : Write(ammo->text, "");
    }
    fill->fillAmount = reload > 0 ? reload : clip ? float(bullets) / float(clip) : 0;
    fill->color = reload > 0 ? Color{255, 255, 255} : Color{255, 201, 51};
    mark->Rect->Visible = inHand;
    Owner().Scale = glm::vec3(inHand ? 1 : .86f);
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
    SimEventDispatcher::Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& e) {
        Object& line = Instantiate(Template("UI/Kit|Kill"), feed.Get());
        auto write = [&](const char* place, EntityHandle who) {
            Text& text = *line.Find(place)->Get<Text>();
            text.text = Battle::NameOf(who);
            if (!*Battle::NameOf(who)) text.text = "Poison";
            text.color = who == Battle::Own() ? Color::Parse("Own") : Color::Parse("Snow");
        };
        write("Killer", e.Killer), write("Victim", e.Victim);
        const auto* hands = Battle::Frame().TryGet<sim::WeaponContainer>(e.Killer);
        const char* icon = e.HarmSource == sim::HarmSource::Weapon && hands
                               ? IconOf((hands->CurIndex == 1   ? hands->First
                                         : hands->CurIndex == 2 ? hands->Second
                                                                : hands->Default)
                                            .WeaponId)
                               : nullptr;
        line.Find("Weapon")->Get<Image>()->sprite = icon ? icon : "Skull";
        if (feed->Children().size() > 4) feed->Children()[0]->Destroy();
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

void BattleHud::OnFrame() {
    if (!VorlanTools::GetFrameVerified()) return;
    const auto* fsm = Battle::Frame().TryGet<sim::CombatFsm>(Battle::Own());
    weapons->Rect->Visible = fsm && fsm->State != sim::CombatState::Death;
    if (const auto* w = Battle::Frame().TryGet<sim::WeaponContainer>(Battle::Own())) {
        const sim::WeaponInst* slots[] = {&w->First, &w->Second};
        for (size_t i = 0; i < 2; ++i) {
            bool inHand = w->CurIndex == int(i) + 1;
            float reload = inHand && w->ReloadTime > 0 && slots[i]->ReloadTime
                               ? 1 - float(w->ReloadTime) / float(slots[i]->ReloadTime)
                               : 0;
            weapons->Children()[i]->Get<WeaponSlot>()->Set(slots[i]->WeaponId, slots[i]->BulletNum, slots[i]->ClipSize,
                                                           inHand, reload);
        }
    }
    const char* thing = Control::Reachable();
    pickBox->Rect->Visible = thing;
    if (thing && pick->text.find(thing) == std::string::npos)
        pick->text = std::string("<color=#FFC933>E</color>  ") + thing;
}

} // namespace client
