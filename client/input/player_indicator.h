#pragma once
#include "client/input/indicator_shapes.h"

// The signs around a watched player: the current spread of their shots, and the direction of the nearest enemy who is
// off the screen. The player's own hero has the BattleIndicator instead.
namespace sim {
struct WeaponContainer;
struct WeaponData;
} // namespace sim
namespace client {

class PlayerIndicator : public engine::Component {
  public:
    static constexpr const char *AnglePath = "Assets/Packages/Prefabs/Models/Indicator/AngleIndicator.prefab",
                                *EnemyPath = "Assets/Packages/Prefabs/Models/Indicator/EnemyIndicator.prefab";

    // Called once per frame by the view of each character.
    static void Show(sim::Frame& frame, engine::Object& view, lockstep::EntityHandle entity);

    void InitEntity(lockstep::EntityHandle entity) { m_entityRef = entity; }
    void InitAllIndicators(); // creates both signs, hidden
    void UpdateEnemyIndicator(sim::Frame& frame);
    void UpdateWeaponAttackOffsetAngle(const sim::WeaponContainer& hands, const sim::WeaponData& data,
                                       lockstep::FixedNum range, bool isShow, bool isCancel);
    static bool IsThrowing(sim::Frame& frame, lockstep::EntityHandle entity);

  private:
    void UpdateWeapon(sim::Frame& frame);
    engine::Ref<engine::Object> m_AngleIndicatorObj, m_enemyIndicator;
    engine::Ref<AngleIndicator> m_AngleIndicator;
    lockstep::EntityHandle m_entityRef;
};

} // namespace client
