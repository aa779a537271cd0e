#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

#include "client/framework/battle_panel.h"
#include "client/hud/signal_items.h"
#include "client/widgets/marks.h"
#include "common/lifetimes.h"
#include "lockstep/math/vector.h"

// Off-screen indicators, at the screen's edge: shots, footsteps, teammates, the nearest loot box, and the way out of
// the poison.
//     UISignalControl::Show();
namespace sim {
class Frame;
class EventTriggerAttack;
class EventGunSound;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

struct PlayerPointData;

class UISignalControl : public engine::Component, public BattlePanel<UISignalControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/SignalNode.prefab", *Layer = "UIGame34";
    static void Hide();
    // The player's squad, and all other players. Both are empty unless the player's own hero is followed.
    static inline auto& Teams = common::PerBattle<std::vector<lockstep::EntityHandle>>();
    static inline auto& Others = common::PerBattle<std::vector<lockstep::EntityHandle>>();
    static inline auto& BoxInstId = common::PerBattle<int32_t>(); // id of the indicated loot box; 0: none
    // 0: no loot box is near, 1: one is near, 2: its indicator shows.
    static inline auto& BoxShowState = common::PerBattle<int32_t>();

    Ref<Object> showNode; // hidden during the waiting screens at the start, and while the big map is open
    float h = 1.7f;       // height of the indicated points above the ground, in world units
    // signal_shots.cpp
    Ref<Object> gunTran, gunItem, shotTran, shotItem;
    int32_t showNum = 30;
    // signal_marks.cpp
    int32_t footMaxNum = 0; // 0: any number of enemies
    Ref<Object> footTran, footItem, teamFootTran, teamFootItem;
    float footRadius = 100; // maximum distance of enemies' footstep indicators from the player's hero, in UI units
    glm::vec2 footOffset{0};
    // signal_goals.cpp
    Ref<UIBoxItem> boxItem;
    float boxMinDistance = 0, boxMaxDistance = 45; // of the indicated loot box from the player, in world units
    float boxRadius = 100; // maximum distance of the box indicator from the player's hero, in UI units
    glm::vec2 boxOffset{0};
    int32_t maxGameTick = 4200; // ticks after the waiting phase until which the box indicator shows
    Ref<UIPoisonItem> poisonItem;
    bool lineCenter = true; // the way out of the poison leads to the next zone's centre; false: to its edge

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    glm::vec2 GetPos(glm::vec3 world) const; // position on this panel
    glm::vec2 GetPos(glm::vec2 ground) const { return GetPos(glm::vec3(ground.x, h, ground.y)); }
    static glm::vec2 GroundOf(const RoomData& data);
    glm::vec2 Limit(glm::vec2 point, float inset) const;

    void OnAttack(sim::EventTriggerAttack& event);
    void OnGunSound(sim::EventGunSound& event);
    void UpdateShots();
    void RemoveShot(UIShotItem& item);
    void RemoveGunSound(UIGunSoundItem& item);
    void ClearShots();

    struct Foot {
        lockstep::EntityHandle Entity;
        Ref<UIFootItem> Item;
        bool IsTeam;
    };
    void UpdateAvatars(sim::Frame& frame);
    void UpdateFoot(sim::Frame& frame, const PlayerPointData& player);
    void PlaceFoot(Foot& foot, bool isNew);
    glm::vec2 PlaceMate(glm::vec2 at, const SignalItem& item, bool isNew);
    bool IsClear(glm::vec2 place) const;
    Foot* FindFoot(lockstep::EntityHandle entity);
    void RemoveFoot(lockstep::EntityHandle entity);
    void Recycle(const Foot& foot);
    void ClearFeet();
    void UpdateBox(sim::Frame& frame);
    int32_t FindBox(sim::Frame& frame, glm::vec2 from, float& distance);
    void PlaceBox(glm::vec2 own, bool isNew);
    void UpdatePoison(sim::Frame& frame);

    std::vector<Ref<UIGunSoundItem>> GunDict; // one for each shooter
    std::vector<Ref<UIShotItem>> m_shotList;  // the oldest first
    std::vector<Foot> m_feet;
    std::unique_ptr<Marks::Pool> m_gunPool, m_shotPool, m_footPool, m_teamFootPool;
    int m_enemyCount = 0, m_bountyCount = 0; // reset in each frame
    std::vector<glm::vec2> m_taken;          // positions of the teammates' indicators in this frame
    bool m_isEnemyInView = false;
    glm::vec3 m_boxV3{0};
};

} // namespace client
