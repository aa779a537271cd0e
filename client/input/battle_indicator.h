#pragma once
#include <array>
#include <unordered_map>

#include "client/input/indicator_shapes.h"
#include "sim/tables/indicator_config.h"

// Draws the player's aim on the ground: the range, the hit area and the landing point. Also draws the signs around the
// player's hero: the move direction, the nearest enemy, and the teammate who can revive them.
namespace client {

class ArrowController;
class EntityViewBase;

class BattleIndicator : public engine::Component {
  public:
    using vec3 = glm::vec3;
    enum class Category : uint8_t { None, Weapon, Ability, Tactical };
    static constexpr const char* RootPath = "Assets/Packages/Prefabs/Models/Indicator/BattleIndicator.prefab";
    static constexpr float AnchorHeight = 0.08f;
    static constexpr int LateOrder = 10; // after the camera and all views are placed

    static BattleIndicator* Instance(); // created on the first call
    static engine::Object* Root();      // active while a battle runs
    static void Hide();
    static BattleIndicator* Find() { return s_instance.Get(); } // null: not created yet

    // Set by the template: the shapes and signs.
    engine::Ref<engine::Object> universal, enemy, self, selfArrow, teammate;
    engine::Ref<ArrowController> teammateArrow;
    engine::Ref<CircleIndicator> range, circle;
    engine::Ref<RectIndicator> rect, anchor;
    engine::Ref<LocusIndicator> locus;
    engine::Ref<AngleIndicator> angle;

    const sim::IndicatorData& CurIndicatorData() const { return m_CurIndicatorData; }
    int ID() const { return m_ID; }
    void SetID(int id);
    lockstep::EntityHandle Entity(); // the player's own hero
    EntityViewBase* EntityView();    // null: the hero has no view, or no battle is running
    vec3 Dir() const;
    void SetDir(vec3 dir); // length: how far the stick is pushed
    bool Valid = false;    // whether the aimed action is possible
    bool IsWeapon() const { return m_Category == Category::Weapon; }
    IIndicator* Effect() const { return m_Effect.Get(); } // the shape in use; null: none

    void OnAwake() override;
    void OnDestroy() override;
    void OnDisable() override;
    void OnLateFrame() override;

  private:
    void ReadControl(sim::Frame& frame);
    void ReadWeapon(sim::Frame& frame, glm::vec2 facing);
    void Aim(int id, bool isDirectional, glm::vec2 axis, glm::vec2 facing, float ahead = 0);
    void Refresh(sim::Frame& frame);
    void RefreshRange(sim::Frame& frame);
    void RefreshEffect(sim::Frame& frame);
    void RefreshModel();
    static glm::vec3 Flat(glm::vec2 direction) { return {direction.x, 0, direction.y}; }
    std::array<IIndicator*, 4> Shapes() const; // null: the shape isn't in use
    void HideAim();
    void Place(sim::Frame& frame);
    void Tint();
    void ShowSpread(sim::Frame& frame);
    // own_signs.cpp
    void ShowEnemy(sim::Frame& frame);
    void ShowSelf(sim::Frame& frame);
    void ShowTeammate(sim::Frame& frame);

    static inline engine::Ref<BattleIndicator> s_instance;
    sim::IndicatorData m_CurIndicatorData;
    engine::Ref<IIndicator> m_Effect;
    engine::Ref<engine::Object> m_CurRenderModel;
    std::unordered_map<int, engine::Ref<engine::Object>> m_models;
    bool m_refresh = false;
    int m_ID = 0;
    lockstep::EntityHandle m_Entity;
    engine::Ref<EntityViewBase> m_EntityView;
    vec3 m_Dir{0};
    Category m_Category = Category::None;
};

} // namespace client
