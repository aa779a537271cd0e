#pragma once
#include "client/input/indicator_shapes.h"

// What shows around a fighter whom the player watches: how far his shots may stray now, and where the next enemy is
// that the picture doesn't show. The own hero has the BattleIndicator for that.
namespace sim {
struct WeaponContainer;
struct WeaponData;
} // namespace sim
namespace client {

class PlayerIndicator : public engine::Component {
  public:
    static constexpr const char *AnglePath = "Assets/Packages/Prefabs/Models/Indicator/AngleIndicator.prefab",
                                *EnemyPath = "Assets/Packages/Prefabs/Models/Indicator/EnemyIndicator.prefab";

    // Once a frame, by each fighter's view.
    static void Show(sim::Frame& frame, engine::Object& view, lockstep::EntityHandle entity);

    void InitEntity(lockstep::EntityHandle entity) { m_entityRef = entity; }
    void InitAllIndicators(); // both, hidden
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
