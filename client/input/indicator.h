#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/lasting.h"
#include "engine/reflect/color.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"
#include "sim/model/obstacle.h"

// What all pictures of an aim on the ground share. A shape is placed by the manager below the node that looks where the
// player aims; then it finds out what stops it and whom the action would hit.
namespace sim {
class Frame;
}
namespace client {

class IIndicator : public engine::Component {
  public:
    using vec3 = glm::vec3;
    using Color = engine::Color;
    static constexpr Color White{255, 255, 255, 255}, Red{237, 51, 14, 255}; // it can be done, it can't

    // Whom the aimed action would hit, the nearest first; of the last frame until this one's shapes are done.
    static const std::vector<lockstep::EntityHandle>& TargetEntities() { return s_TargetEntities; }
    static void PushAimTarget(lockstep::EntityHandle entity);
    static bool IsAimTarget(lockstep::EntityHandle entity);
    static void ClearAimTarget() { s_TargetEntities.clear(); }
    static vec3 GetDir(float radians);
    // Whether it ends a shot; type: what it is, also when it doesn't.
    static bool IsObstacle(sim::Frame& frame, lockstep::EntityHandle entity, bool isPenetrateWall, bool isPenetrate,
                           sim::ObstacleType& type);

    vec3 Dir() const; // where its parent looks
    void SetDir(vec3 dir) { m_Dir = dir; }
    vec3 Pos() const { return Owner().WorldPosition(); }
    void SetPos(vec3 pos); // the shape stands there, moved by its offsets
    engine::Color Tint;
    std::string BaseMap; // the mark that it is drawn with, by name; empty: the template's
    vec3 Scale{1};       // x: width or diameter, y: length or diameter
    vec3 Offset{0};      // where the action starts, as seen by who aims
    vec3 Display{0};     // more of it, for the picture only
    float Angle = 60;    // degrees
    int RayCount = 0;    // 0: nothing stops it
    int AimCount = 0;    // how many targets it tells

    virtual void Cast(sim::Frame&) {} // once a frame, when it stands where it should

  protected:
    vec3 m_Dir{0, 0, 1};

  private:
    static inline auto& s_TargetEntities = common::PerBattle<std::vector<lockstep::EntityHandle>>();
};

} // namespace client
