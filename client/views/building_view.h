#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/render/material.h"
#include "engine/scene/object.h"
#include "sim/tables/interaction_config.h"

// Buildings whose roofs and upper floors fade, so that the rooms are visible, while a member of the followed player's
// team or the point that the camera looks at is inside.
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

enum class ColliderType : uint8_t { Rect, Circular };
ENUM_NAMES(ColliderType, Rect, Circular)
struct BuildingColliderData { // in the building's local space
    ColliderType Type = ColliderType::Rect;
    glm::vec3 Center{0}, Extents{0}; // Extents: full width and depth; for a circle, X is the radius
    RECORD(BuildingColliderData, 0, Type, Center, Extents)
};

// Base of both kinds of buildings: shows and hides their parts.
class FadingBuilding : public engine::Component {
  public:
    std::vector<Ref<Object>> buildingTops, buildingBottoms; // roofs; parts that are visible while the roofs are hidden
    float animationTime = 1, targetAlpha = 0;               // seconds of the fade; opacity at its end
    bool useGradual = false;                                // the roofs fade; else they disappear at once

    bool IsHidden() const { return m_hide; }
    void UpdateDing(bool hide);
    void Fade(float seconds); // advances the fade
    void OnAwake() override;
    void OnFrame() override;

  private:
    void SetAlpha(std::vector<engine::Material*>& materials, float alpha, int queue, float solidFrom);
    std::vector<engine::Material*> m_topMaterials, m_doorMaterials;
    bool m_hide = false, m_isInit = false;
    float m_curTime = 0;
};

class BuildingView : public FadingBuilding {
  public:
    static constexpr const char* DoorTag = "Door"; // tag of roof parts with half the opacity
    static inline std::vector<BuildingView*> BuildingViews;

    int id = 0;
    BuildingColliderData inData, outData;       // area to enter; slightly larger area to leave
    std::vector<glm::vec2> inPoints, outPoints; // both areas as polygons, in local space; if set, used instead

    // Updates the list of buildings that a player is in. Checks a tenth of all buildings per tick, or all at once.
    static void UpdateBuildings(sim::Frame& frame, lockstep::FixedVector3 target, std::vector<Ref<BuildingView>>& list,
                                lockstep::FixedNum extra, bool isAll);
    static void UpdateState(const std::vector<lockstep::EntityHandle>& teamList);
    static bool IsCovered(glm::vec3 point); // whether a closed roof hides this point
    static lockstep::FixedVector3 March(lockstep::FixedVector3 from, lockstep::FixedVector3 to,
                                        lockstep::FixedNum distance);
    static bool CheckBuilding(lockstep::FixedVector3 target, lockstep::FixedVector3 point,
                              lockstep::FixedVector3 angles, const BuildingColliderData& collider);

    void OnAwake() override;
    void OnEnable() override { BuildingViews.push_back(this); }
    void OnDisable() override { std::erase(BuildingViews, this); }

  private:
    struct Footprint {
        std::vector<sim::LineData> Lines; // in world space
        lockstep::FixedVector2 Center;
        lockstep::FixedNum Radius;
        bool Contains(lockstep::FixedVector2 point) const;
    };
    Footprint FootprintOf(const std::vector<glm::vec2>& points) const;
    Footprint m_in, m_out;
};

// A round building.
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

// An outline for editing maps. It has no effect in a battle.
struct ConstraintView : engine::Component {
    int id = 0;
    std::vector<glm::vec2> points;
};

} // namespace client
