#pragma once
#include <glm/vec2.hpp>
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/widgets/marks.h"
#include "engine/reflect/color.h"
#include "engine/ui/graphic.h"
#include "lockstep/frame/handles.h"

// The players on the maps: the followed player's squad with its map marks and voice commands, and the enemies that it
// has spotted.
namespace sim {
class Frame;
struct SquadFlag;
} // namespace sim
namespace engine {
struct Image;
}
namespace client {

using engine::Object, engine::Ref;

struct RoomData;

// The players on the big map. Before the battle it shows only the squad's map marks.
class UIMapAvatarControl : public SimViewCallbacks {
  public:
    // One icon for each squad member.
    std::vector<Ref<Object>> iconsRect, deathsRect, marksRect, helpsRect, warnsRect, ressRect;
    Ref<Object> enemyRect, enemyParent;     // template of the enemy icons, and their parent
    Ref<engine::Image> markLine;            // line from the followed player to their map mark
    float markDiff = 12;                    // marks within this distance of the minimap's rim point outwards
    float markLength = 6, markInterval = 6; // length of markLine's dashes and of the gaps between them, in UI units
    engine::Color markColor{255, 255, 255, 255};

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    enum class Kind { Member, Mark, Cue, Enemy };
    virtual size_t ParkedEnemies() const { return 21; }
    virtual bool ShowsPlayers(sim::Frame& frame) const; // false: only map marks are shown
    virtual bool ShowsLine(sim::Frame& frame) const;
    virtual glm::vec2 ToMap(glm::vec2 world) const;
    virtual void SetSelfPoint(glm::vec2 point) const;
    virtual void Clamp(Object& mark, Kind kind) const;
    virtual glm::vec2 LineEnd(glm::vec2 point) const { return point; }

  private:
    void ClearEnemies();
    void UpdateSquad(sim::Frame& frame, bool onlyMarks);
    void UpdateMember(sim::Frame& frame, lockstep::EntityHandle member, size_t slot, bool onlyMarks);
    void UpdateEnemies(sim::Frame& frame);
    void UpdateMarkLine(sim::Frame& frame);
    void Place(Object& mark, glm::vec2 world, Kind kind) const;

    std::vector<lockstep::EntityHandle> TeamList, OtherList, m_slots;
    struct Enemy {
        lockstep::EntityHandle Entity;
        Ref<Object> Icon;
        bool IsSeen;
    };
    std::vector<Enemy> EnemyDict; // few entries: searched one by one
    std::unique_ptr<Marks::Pool> m_enemyPool;
    engine::MaterialPtr m_mDottedLine;
};

// The players on the minimap. Icons outside its area are moved to its rim.
class UIMiniAvatarControl : public UIMapAvatarControl {
  protected:
    size_t ParkedEnemies() const override { return 40; }
    bool ShowsPlayers(sim::Frame&) const override { return true; }
    bool ShowsLine(sim::Frame& frame) const override;
    glm::vec2 ToMap(glm::vec2 world) const override;
    void SetSelfPoint(glm::vec2 point) const override;
    void Clamp(Object& mark, Kind kind) const override;
    glm::vec2 LineEnd(glm::vec2 point) const override;
};

} // namespace client
