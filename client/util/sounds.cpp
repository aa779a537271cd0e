#include "client/util/sounds.h"

#include "client/bridge/battle.h"
#include "client/bridge/numbers.h"
#include "client/util/audio_manager.h"
#include "client/views/entity_view_pool.h"
#include "client/views/player_view.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
void Sounds::Play(const char* name) { engine::Audio::Play(name); }
void Sounds::PlayAt(const char* name, glm::vec3 at, bool own) {
    if (own)
        engine::Audio::Play(name);
    else
        engine::Audio::PlayAt(name, at);
}

struct BattleSound : Component {
    void OnAwake() override {
        using lockstep::SimEventDispatcher::Subscribe;
        auto at = [](lockstep::EntityHandle e, const char* name) {
            if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(e))
                Sounds::PlayAt(name, view->Owner().Position, e == Battle::Followed());
        };
        Subscribe<sim::EventOnAttack>(this, [at](sim::EventOnAttack& e) {
            static const char* const guns[] = {"Pistol", "Shotgun", "Rifle", "SubmachineGun", "LongRifle"};
            const PlayerView* view = PlayerView::GetView(e.Entity);
            const int kind = view && view->Weapon() ? view->Weapon()->WeaponId() / 1000 : 0;
            if (kind >= 12 && kind <= 16) at(e.Entity, guns[kind - 12]);
        });
        Subscribe<sim::EventReloadBullet>(this, [at](sim::EventReloadBullet& e) { at(e.Entity, "Reload"); });
        Subscribe<sim::EventSwitchWeapon>(this, [at](sim::EventSwitchWeapon& e) { at(e.Entity, "Switch"); });
        Subscribe<sim::EventSelectProp>(this, [at](sim::EventSelectProp& e) { at(e.Entity, "PickUp"); });
        Subscribe<sim::EventOnBoxOpen>(this, [](sim::EventOnBoxOpen& e) {
            for (auto&& [id, box] : Battle::Frame().Resolve(Battle::Frame().Global()->PropBoxDict))
                if (id == e.InstId) Sounds::PlayAt("Chest", {ToFloat(box.Vector2.X), 0, ToFloat(box.Vector2.Y)}, false);
        });
        Subscribe<sim::EventAvatarPropertyChange>(this, [](sim::EventAvatarPropertyChange& e) {
            const bool isHarm = e.Type == sim::RecoverType::Health || e.Type == sim::RecoverType::Armor ||
                                e.Type == sim::RecoverType::ReplyHealth;
            if (e.Val >= 0 || !isHarm || !EntityViewUpdaterPool::ViewOf(e.Target)) return;
            if (e.Target == Battle::Own())
                Sounds::Play("HitTaken");
            else if (e.Source == Battle::Own())
                Sounds::Play("HitGiven");
        });
        Subscribe<sim::EventAvatarKill>(this, [](sim::EventAvatarKill& e) {
            if (e.Victim == Battle::Own())
                Sounds::Play("Defeat");
            else if (e.Killer == Battle::Own())
                Sounds::Play("Kill");
        });
    }
    void OnDestroy() override { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
};
COMPONENT(BattleSound, Component)
} // namespace client
