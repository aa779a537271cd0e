#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/visibility.h"
#include "engine/reflect/class_info.h"
#include "lockstep/frame/handles.h"
#include "sim/model/combat_state.h"
#include "sim/tables/weapon_type.h"

// On a hero's battle model: tells its animator what he does, from the battle's frame and events. The controller, which
// the kind of weapon in his hand chooses, makes movements of that (content/Animations/Hero.json).
namespace engine {
class Animator;
}
namespace sim {
class Frame;
struct Movable;
struct WeaponData;
class EventTriggerAttack;
class EventTriggerThrow;
class EventTriggerSwitch;
class EventAbilityEnd;
} // namespace sim
namespace client {

class AudioSourceInfo;

struct WeaponAnimPack {
    sim::WeaponType weaponType{};
    std::string ac;
    RECORD(WeaponAnimPack, 0, weaponType, ac)
};

class PlayerAcUpdater : public SimViewCallbacks, public IVisibility {
  public:
    // Of the template.
    Ref<engine::Animator> animator;
    std::vector<WeaponAnimPack> animPacks, anim1Packs; // for each of the two ways in which a graph lets him move
    sim::WeaponType defaultType{};                     // whose controller the animator has
    Ref<AudioSourceInfo> MoveAudio;
    float strideSpeed = 1;        // 1/s
    Ref<Object> _footprintRoot;   // shows while he runs
    float footPrintDistance = .5; // farther in one update is no step
    float baseSpeed = 3.5;        // the speed at which the clips were made
    std::string specialAnimKey;   // a variable of the state graphs that the animator has too
    bool useMove = true;

    lockstep::EntityHandle Entity;
    void UpdateVisibility(bool visible, bool force) override; // the first call begins it
    void UpdateAimPacks(sim::Frame& frame, lockstep::EntityHandle entity);
    void PlayMoveAudio();

    void OnEnable() override;
    void OnDisable() override; // one that waits for its next battle hears nothing
    void OnUpdateView(sim::Frame& frame) override;
    bool HasWon() const { return m_hasWon; } // and is glad about it

  private:
    void AttackEvent(sim::EventTriggerAttack& event);
    void ThrowEvent(sim::EventTriggerThrow& event);
    void SwitchEvent(sim::EventTriggerSwitch& event);
    void AbilityEndEvent(sim::EventAbilityEnd& event);
    void GameEndEvent();

    struct Moves {
        float Speed = 0, Ratio = 0;
    };
    const sim::WeaponData* Weapon(sim::Frame& frame) const; // in his hand; null: none
    bool Install(const std::vector<WeaponAnimPack>& packs, sim::WeaponType type);
    Moves ShowMoves(sim::Frame& frame, const sim::Movable& movable);
    void ShowFootprints(sim::Frame& frame, bool isMoving);
    void ShowState(sim::Frame& frame, sim::CombatState state);
    void ShowAbility(sim::Frame& frame, sim::CombatState state);
    void ShowConsumables(sim::Frame& frame, sim::CombatState state);

    sim::CombatState m_previousState{};
    int m_packTick = 0; // when the weapon was last looked at
    bool m_isPlayingAbility = false, m_isPlayingAbilityLoop = false, m_hasInterval = false, m_reloadTrigger = false;
    float m_aimQuitTimer = 0, m_atkQuitTimer = 0, m_reloadTimer = 0; // s left
    int32_t m_animIndex = 0;
    const std::vector<WeaponAnimPack>* m_animPacks = &animPacks;
    float m_currentStride = 0;
    glm::vec2 m_previousFootprintPos{0};
    bool m_visible = false, m_hasWon = false;
};

} // namespace client
