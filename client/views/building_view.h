#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/render/material.h"
#include "engine/scene/object.h"
#include "sim/tables/interaction_config.h"

// Roofs and upper floors that hide nobody of the followed player's team: while one of them is inside, or the camera
// looks in, they fade and the rooms show.
namespace sim {
class Frame;
}
namespace client {

using namespace engine;

enum class ColliderType : uint8_t { Rect, Circular };
ENUM_NAMES(ColliderType, Rect, Circular)
struct BuildingColliderData { // within the building's own space
    ColliderType Type = ColliderType::Rect;
    glm::vec3 Center{0}, Extents{0}; // full width and depth; of a circle, the radius is X
    RECORD(BuildingColliderData, 0, Type, Center, Extents)
};

// What both kinds of buildings do with their parts.
class FadingBuilding : public Component {
  public:
    std::vector<Ref<Object>> buildingTops, buildingBottoms; // hiding, and shown instead
    float animationTime = 1, targetAlpha = 0;
    bool useGradual = false; // fades; else its parts are switched

    bool IsHidden() const { return m_hide; }
    void UpdateDing(bool hide);
    void Fade(float seconds); // by so much further
    void OnAwake() override;
    void OnFrame() override;

  private:
    void SetAlpha(std::vector<Material*>& materials, float alpha, int queue, float solidFrom);
    std::vector<Material*> m_topMaterials, m_doorMaterials;
    bool m_hide = false, m_isInit = false;
    float m_curTime = 0;
};

class BuildingView : public FadingBuilding {
  public:
    static constexpr const char* DoorTag = "Door"; // half as visible as the rest
    static inline std::vector<BuildingView*> BuildingViews;

    int id = 0;
    BuildingColliderData inData, outData;       // to enter and, a little larger, to leave
    std::vector<glm::vec2> inPoints, outPoints; // or polygons, within the building's own space

    // Which buildings a player is in. One in ten is looked at each tick, or all.
    static void UpdateBuildings(sim::Frame& frame, lockstep::FixedVector3 target, std::vector<Ref<BuildingView>>& list,
                                lockstep::FixedNum extra, bool isAll);
    static void UpdateState(const std::vector<lockstep::EntityHandle>& teamList);
    static bool IsCovered(glm::vec3 point); // a closed roof hides what is there
    static lockstep::FixedVector3 March(lockstep::FixedVector3 from, lockstep::FixedVector3 to,
                                        lockstep::FixedNum distance);
    static bool CheckBuilding(lockstep::FixedVector3 target, lockstep::FixedVector3 point,
                              lockstep::FixedVector3 angles, const BuildingColliderData& collider);

    void OnAwake() override;
    void OnEnable() override { BuildingViews.push_back(this); }
    void OnDisable() override { std::erase(BuildingViews, this); }

  private:
    struct Footprint {
        std::vector<sim::LineData> Lines; // in the world
        lockstep::FixedVector2 Center;
        lockstep::FixedNum Radius;
        bool Holds(lockstep::FixedVector2 point) const;
    };
    Footprint FootprintOf(const std::vector<glm::vec2>& points) const;
    Footprint m_in, m_out;
};

// A round one.
class RoundBuildingView : public FadingBuilding {
  public:
    static inline std::vector<RoundBuildingView*> BuildingViews;
    float inRadius = 0, outRadius = 0;

    static void UpdateBuildings(sim::Frame& frame, lockstep::FixedVector3 target,
                                std::vector<Ref<RoundBuildingView>>& list, lockstep::FixedNum extra, bool isAll);
    static void UpdateState(const std::vector<lockstep::EntityHandle>& teamList);

    void OnEnable() override { BuildingViews.push_back(this); }
    void OnDisable() override { std::erase(BuildingViews, this); }
};

// An outline that maps are drawn up with; in a battle it does nothing.
struct ConstraintView : Component {
    int id = 0;
    std::vector<glm::vec2> points;
};

} // namespace client
