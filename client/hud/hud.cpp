#include "client/hud/hud.h"

#include <algorithm>
#include <cstdio>
#include <glm/gtc/quaternion.hpp>

#include "client/bridge/numbers.h"
#include "client/framework/object_tools.h"
#include "client/framework/vorlan_tools.h"
#include "client/hud/panels.h"
#include "client/input/control.h"
#include "client/util/sounds.h"
#include "client/views/camera_follow.h"
#include "client/views/looks.h"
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

COMPONENT(HealthBar, Component, fill, armor, lost, title)
COMPONENT(DamageNumber, Component, label)
COMPONENT(WeaponSlot, Component, mark, title, ammo, icon, fill)
COMPONENT(BattleHud, Component, alive, timer, kills, health, armorText, message, tip, healthFill, armorFill, hurt,
          hitMark, feed, weapons, messageBox, tipBox, world, cursor, pickBox, life, empty, clipRing, from, pick)

// Texts that change often are written in place: no new memory once they have grown.
template <class... A>
static void Write(std::string& to, const char* format, A... a) {
    char line[200];
    to.assign(line, size_t(std::snprintf(line, sizeof line, format, a...)));
}

HealthBar* HealthBar::Make(Object& target, const char* name, bool own) {
    Object& bar = Instantiate(Template(own ? "UI/Hud|OwnBar" : "UI/Hud|Bar"), BattleHud::Instance->world.Get());
    bar.Get<WorldPoint>()->target = &target;
    auto* view = bar.Get<HealthBar>();
    view->title->text = name;
    return view;
}
void HealthBar::Set(const sim::Damageable& h, bool hidden) {
    Health = float(h.Health + h.ReplyHealth) / float(std::max(1, h.MaxHealth));
    fill->fillAmount = Health;
    armor->fillAmount = h.MaxArmor ? float(h.Armor) / float(h.MaxArmor) : 0;
    Owner().Get<Group>()->alpha = hidden ? 0 : 1; // the layer owns Visible
}
void HealthBar::OnFrame() {
    // In a crowd only the name under the mouse can be read.
    title->Area().Visible = glm::distance(Owner().Rect->World.Center, Control::Pointer(*Canvas::Main)) < 75;
    lost->fillAmount +=
        (Health - lost->fillAmount) * std::min(1.f, Time::Delta() * (Health < lost->fillAmount ? 4 : 50));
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
    SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(this, [this](sim::EventAvatarPropertyChange& e) {
        if (e.Val >= 0 || (e.Type != sim::RecoverType::Health && e.Type != sim::RecoverType::Armor &&
                           e.Type != sim::RecoverType::ReplyHealth))
            return;
        EntityViewBase* target = EntityViewUpdaterPool::ViewOf(e.Target);
        if (!target) return;
        bool onMe = e.Target == Battle::Own(), byMe = e.Source == Battle::Own() && !onMe;
        if (!onMe && !byMe) return;
        if (byMe) DamageNumber::Show(e.Target, target->Owner().Position + glm::vec3(0, 2.2f, 0), -e.Val);
        (onMe ? HurtShown : HitShown) = 1;
        if (EntityViewBase* source = EntityViewUpdaterPool::ViewOf(e.Source); onMe && source) {
            glm::vec3 way = source->Owner().Position - target->Owner().Position;
            from->alpha = 1;
            from->Owner().Rotation = glm::angleAxis(-std::atan2(way.x, way.z), glm::vec3(0, 0, 1));
        }
        Sounds::Play(onMe ? "HitTaken" : "HitGiven");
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
        if (e.Victim == Battle::Own()) {
            Sounds::Play("Defeat");
        } else if (e.Killer == Battle::Own()) {
            Sounds::Play("Kill");
            char text[80];
            std::snprintf(text, sizeof text, "You took out %s", Battle::NameOf(e.Victim));
            Say(text, 2.5f);
        }
    });
    SimEventDispatcher::Subscribe<sim::EventGameStart>(this, [this](auto&) { Say("Last one standing wins", 3); });
}
void BattleHud::OnDestroy() {
    Instance = nullptr;
    SimEventDispatcher::UnsubscribeAll(this);
}
void BattleHud::Say(const char* text, float seconds) {
    message->text = text;
    m_said = seconds;
    messageBox->Rect->Visible = true;
}

static Ref<Object> s_all;
static void ShowAll() {
    if (!s_all) s_all = ObjectTools::AddUIGameObject(&Template("UI/Hud|All"), "UIGame35");
    if (s_all) s_all->SetActive(true);
}
static void HideAll() {
    if (s_all) s_all->Destroy();
    s_all = nullptr;
}
[[maybe_unused]] static const bool s_isKnown = Panels::Add(Panels::Info, &ShowAll, &HideAll);

void BattleHud::OnFrame() {
    if (!VorlanTools::GetFrameVerified()) return;
    sim::Frame& f = Battle::Frame();
    EntityHandle own = Battle::Own();
    int start = f.Global()->GameStartTick, second = start ? (f.Number() - start) / 30 : 0;
    if (second != m_second) m_second = second, Write(timer->text, "%d:%02d", second / 60, second % 60);
    if (int n = f.SurvivalTeamCount(); n != m_alive) m_alive = n, Write(alive->text, "%d", n);
    if (const auto* kda = f.TryGet<sim::KdaRecord>(own); kda && kda->CurrData.KillNum != m_kills)
        Write(kills->text, "%d", m_kills = kda->CurrData.KillNum);
    if (const auto* h = f.TryGet<sim::Damageable>(own)) {
        int life = std::max(0, h->Health + h->ReplyHealth);
        if (life != m_life) m_life = life, Write(health->text, "%d", life);
        healthFill->fillAmount = float(life) / float(std::max(1, h->MaxHealth));
        healthFill->color = Color::Parse(healthFill->fillAmount < .3f ? "Foe" : "Life");
        armorFill->fillAmount = h->MaxArmor ? float(h->Armor) / float(h->MaxArmor) : 0;
    }
    if (const auto* w = f.TryGet<sim::WeaponContainer>(own)) {
        const sim::WeaponInst* slots[] = {&w->First, &w->Second};
        for (size_t i = 0; i < 2; ++i) {
            bool inHand = w->CurIndex == int(i) + 1;
            float reload = inHand && w->ReloadTime > 0 && slots[i]->ReloadTime
                               ? 1 - float(w->ReloadTime) / float(slots[i]->ReloadTime)
                               : 0;
            if (inHand) {
                clipRing->fillAmount =
                    reload > 0 ? reload : float(slots[i]->BulletNum) / float(std::max(1, slots[i]->ClipSize));
                clipRing->color.A = reload > 0 ? 130 : 255;
                empty->Rect->Visible = slots[i]->BulletNum < slots[i]->ConsumeBulletNum && reload == 0;
            }
            weapons->Children()[i]->Get<WeaponSlot>()->Set(slots[i]->WeaponId, slots[i]->BulletNum, slots[i]->ClipSize,
                                                           inHand, reload);
        }
    }
    float dt = Time::Delta();
    from->alpha = std::max(0.f, from->alpha - dt * 1.2f);
    if (auto* me = EntityViewUpdaterPool::ViewOf(own)) { // the layout knows the camera only later: this lags by a frame
        glm::vec4 p = Camera::Main->ViewProjection() * glm::vec4(me->Owner().Position + glm::vec3(0, 1, 0), 1);
        from->Owner().Rect->Position = vec2(p) / p.w * .5f * Canvas::Main->Size;
    }
    HurtShown = std::max(0.f, HurtShown - dt * 2.5f), HitShown = std::max(0.f, HitShown - dt * 5);
    hurt->color.A = uint8_t(HurtShown * 150), hitMark->color.A = uint8_t(HitShown * 255);
    cursor->Rect->Position = Control::Pointer(*Canvas::Main);
    cursor->Rect->Visible = Control::HasMouse();
    if ((m_said -= dt) < 0) messageBox->Rect->Visible = false;
    // What lies in reach
    const char* thing = Control::Reachable();
    pickBox->Rect->Visible = thing;
    if (thing && pick->text.find(thing) == std::string::npos)
        pick->text = std::string("<color=#FFC933>E</color>  ") + thing;
    if (f.GameStatus() < sim::GameStatus::Gaming) {
        // Everybody may already walk, nobody may shoot.
        int left = std::max(1, 11 - f.Number() / 30);
        if (left != m_wait) m_wait = left, Write(message->text, "Look around: it starts in %d", left);
        messageBox->Rect->Visible = true;
    }
    tipBox->Rect->Visible = f.GameStatus() == sim::GameStatus::Gaming && second < 12;
}

} // namespace client
