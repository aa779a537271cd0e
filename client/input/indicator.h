#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/lifetimes.h"
#include "engine/reflect/color.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"
#include "sim/model/obstacle.h"

// The base class of all aim shapes on the ground. BattleIndicator places a shape below the node that faces the aim
// direction; then the shape finds the obstacles and the targets of the action.
namespace sim {
class Frame;
}
namespace client {

class IIndicator : public engine::Component {
  public:
    using vec3 = glm::vec3;
    using Color = engine::Color;
    static constexpr Color White{255, 255, 255, 255}, Red{237, 51, 14, 255}; // possible and impossible actions

    // The targets that the aimed action would hit, the nearest first. Until this frame's shapes are cast, those of the
    // last frame.
    static const std::vector<lockstep::EntityHandle>& TargetEntities() { return s_TargetEntities; }
    static void PushAimTarget(lockstep::EntityHandle entity);
    static bool IsAimTarget(lockstep::EntityHandle entity);
    static void ClearAimTarget() { s_TargetEntities.clear(); }
    static vec3 GetDir(float radians);
    // Whether the entity stops a shot. type: what the entity is, set in any case.
    static bool IsObstacle(sim::Frame& frame, lockstep::EntityHandle entity, bool isPenetrateWall, bool isPenetrate,
                           sim::ObstacleType& type);

    vec3 Dir() const; // the direction that the parent faces
    void SetDir(vec3 dir) { m_Dir = dir; }
    vec3 Pos() const { return Owner().WorldPosition(); }
    void SetPos(vec3 pos); // Offset and Display are added
    engine::Color Tint;
    std::string BaseMap; // name of the ground mark's shape; empty: the template's
    vec3 Scale{1};       // x: width or diameter, y: length or diameter
    vec3 Offset{0};      // start of the action, relative to the aiming character
    vec3 Display{0};     // further offset, only for drawing
    float Angle = 60;    // degrees
    int RayCount = 0;    // 0: obstacles are ignored
    int AimCount = 0;    // maximum number of targets to find

    virtual void Cast(sim::Frame&) {} // called once per frame, after the shape is placed

  protected:
    vec3 m_Dir{0, 0, 1};

  private:
    static inline auto& s_TargetEntities = common::PerBattle<std::vector<lockstep::EntityHandle>>();
};

} // namespace client
