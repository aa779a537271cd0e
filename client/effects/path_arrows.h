#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/framework/pool_base.h"
#include "common/enum_names.h"
#include "engine/animation/curve.h"
#include "engine/reflect/class_info.h"
#include "engine/render/material.h"

// Rows of arrows on the ground that guide the followed player. A pulse of light runs along them, and arrows that the
// player has passed are hidden.
namespace engine {
struct Renderer;
}
namespace lockstep {
struct PathfinderComponent;
}
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

// Base class of arrow rows: the player to guide, the pulse, and the progress along the row.
class ArrowTrail : public engine::Component {
  public:
    float Speed = 1, Interval = 1; // Speed: of the pulse; Interval: number of pulses along the row
    EntityViewBase* Self() const { return m_reference.Get(); }
    void OnEnable() override;
    void OnDisable() override;

  protected:
    virtual void OnUpdateCamera(sim::Frame& frame);
    void FindReference();
    void Pulse(engine::Renderer& arrow, engine::PropertyBlock& values, size_t index, size_t capacity) const;
    struct ArrowInfo {
        glm::vec3 Position{0}, Vector{0}; // Vector: to the next one
        float Projection = 0;             // progress along the row: dot(Position - start, end - start)
    };
    // Moves m_index by one if the player has passed this arrow or gone back behind it, and hides or shows the arrow.
    // False: the index is unchanged.
    bool StepProgress(engine::Renderer& arrow, const ArrowInfo& info, glm::vec3 first, glm::vec3 end, int last);
    int m_index = 0; // the first arrow that the player hasn't passed

  private:
    Ref<EntityViewBase> m_reference;
};

enum class PathType : int32_t { Line, Fixed, Dynamic }; // Dynamic: a path from the simulation's pathfinder
ENUM_NAMES(PathType, Line, Fixed, Dynamic)

// Arrows on the way to a target, created when they are first needed:
//     PathArrowController::SetTargetPoint(safePlace);      // zero: no target
class PathArrowController : public ArrowTrail {
  public:
    static constexpr const char* Path = "Assets/Packages/Effect/Prefabs/PathArrowController.prefab";
    static void Init(); // creates the instance, which serves all battles
    static void SetTargetPoint(glm::vec3 point);

    engine::Asset<Object> ArrowRef, TargetRef; // TargetRef: a marker at the target, optional
    PathType Type = PathType::Line;
    float ArrowInterval = 1, Range = 12; // Range: distance from the arrows at which the path is computed again

    int Count() const { return m_count; }
    using ArrowTrail::ArrowInfo;
    const std::vector<ArrowInfo>& Arrows() const { return m_arrowInfos; }
    void ClearArrows();
    void QLogPath(sim::Frame& frame) const; // logs the path of the simulation's pathfinder, from its end

    void OnFrame() override;
    void OnDisable() override;

  protected:
    void OnUpdateCamera(sim::Frame& frame) override;

  private:
    static constexpr float CommandInterval = 0.1f;
    using Pool = common::ObjectPoolInst<Ref<engine::Renderer>>;
    Ref<engine::Renderer> CreateArrowGameObject();
    static void SetArrowTransform(engine::Renderer* arrow, bool show, glm::vec3 position = {}, glm::vec3 forward = {});
    const lockstep::PathfinderComponent* Pathfinder(sim::Frame& frame) const;
    bool CheckPathPoints(sim::Frame& frame);
    void UpdatePath();
    void UpdatePathPoints(sim::Frame& frame);
    void LayStretch(glm::vec3 from, glm::vec3 to, glm::vec3 start, glm::vec3 whole);
    void UpdateProgress();
    void UpdateTargetPrefab();

    glm::vec3 m_targetPoint{0};
    float m_commandInterval = 0;
    int m_count = 0;
    bool m_repath = false;
    std::vector<Ref<engine::Renderer>> m_arrows = std::vector<Ref<engine::Renderer>>(8);
    std::vector<engine::PropertyBlock> m_blocks = std::vector<engine::PropertyBlock>(8);
    std::vector<ArrowInfo> m_arrowInfos;
    std::unique_ptr<Pool> m_arrowPool;
    Ref<Object> m_targetPrefab;
};

// A row of arrows that is a part of the scene. They may fade in one after another.
class ScanGlowController : public ArrowTrail {
  public:
    std::vector<Ref<engine::Renderer>> ArrowArr;
    Ref<Object> Destination; // the end of the row, optional
    bool EnableShowAnim = false;
    engine::Curve ShowAnimAlpha = engine::Curve::EaseInOut(0, 0, 1, 1);
    float BlendTime = 0.1f;

    float ShowAnimTotalTime() const;
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

  private:
    void UpdateVecArray();
    void ShowAlpha();
    bool UpdateProgress();
    std::vector<engine::PropertyBlock> m_blocks;
    std::vector<glm::vec3> m_vectors;
    std::vector<float> m_lengths;
    float m_singleTime = 0;
    double m_showEnd = -1;
};

} // namespace client
