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

// Component of a character's battle model: sets the parameters of its animator by the frame and events of the battle.
// The weapon type selects the animator's controller (content/Animations/Hero.json).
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

using engine::Object, engine::Ref;

class AudioSourceInfo;

struct WeaponAnimPack {
    sim::WeaponType weaponType{};
    std::string ac;
    RECORD(WeaponAnimPack, 0, weaponType, ac)
};

class PlayerAcUpdater : public SimViewCallbacks, public IVisibility {
  public:
    // Settings of the template.
    Ref<engine::Animator> animator;
    // Controllers by weapon type, for AcState 0 and 1, which the state graphs set.
    std::vector<WeaponAnimPack> animPacks, anim1Packs;
    sim::WeaponType defaultType{}; // of the current controller
    Ref<AudioSourceInfo> MoveAudio;
    float strideSpeed = 1;        // 1/s, how fast MoveX and MoveZ follow a change of speed
    Ref<Object> _footprintRoot;   // visible while the character runs
    float footPrintDistance = .5; // a longer distance per update is a teleport, and shows no footprints
    float baseSpeed = 3.5;        // movement speed that the clips are made for
    std::string specialAnimKey; // variable of the state graphs that is copied to the animator's parameter of this name
    bool useMove = true;

    lockstep::EntityHandle Entity;
    void UpdateVisibility(bool visible, bool force) override; // the first call starts the animator
    void UpdateAimPacks(sim::Frame& frame, lockstep::EntityHandle entity);
    void PlayMoveAudio();

    void OnEnable() override;
    void OnDisable() override; // unsubscribes: pooled models receive no events
    void OnUpdateView(sim::Frame& frame) override;
    bool HasWon() const { return m_hasWon; } // plays the victory animation

  private:
    void AttackEvent(sim::EventTriggerAttack& event);
    void ThrowEvent(sim::EventTriggerThrow& event);
    void SwitchEvent(sim::EventTriggerSwitch& event);
    void AbilityEndEvent(sim::EventAbilityEnd& event);
    void GameEndEvent();

    struct Moves {
        float Speed = 0, Ratio = 0;
    };
    const sim::WeaponData* Weapon(sim::Frame& frame) const; // in the character's hand; null: none
    bool Install(const std::vector<WeaponAnimPack>& packs, sim::WeaponType type);
    Moves ShowMoves(sim::Frame& frame, const sim::Movable& movable);
    void ShowFootprints(sim::Frame& frame, bool isMoving);
    void ShowState(sim::Frame& frame, sim::CombatState state);
    void ShowAbility(sim::Frame& frame, sim::CombatState state);
    void ShowConsumables(sim::Frame& frame, sim::CombatState state);

    sim::CombatState m_previousState{};
    int m_packTick = 0; // tick of the last check of the weapon type
    bool m_isPlayingAbility = false, m_isPlayingAbilityLoop = false, m_hasInterval = false, m_reloadTrigger = false;
    float m_aimQuitTimer = 0, m_atkQuitTimer = 0, m_reloadTimer = 0; // s left
    int32_t m_animIndex = 0;
    const std::vector<WeaponAnimPack>* m_animPacks = &animPacks;
    float m_currentStride = 0;
    glm::vec2 m_previousFootprintPos{0};
    bool m_visible = false, m_hasWon = false;
};

} // namespace client
