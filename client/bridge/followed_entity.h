#pragma once
#include <vector>

#include "common/event.h"
#include "common/lifetimes.h"
#include "engine/scene/ref.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

namespace sim {
class Frame;
}
namespace client {

class DuvFov;

// The player's own character, and the entity that the battle's camera follows. They are the same until the player dies,
// watches others, or the battle ends. Other code asks the derived class: CameraFollow::Self(). Like all views, it reads
// the verified frame, never a prediction.
class FollowedEntity {
  public:
    static lockstep::EntityHandle Self() { return s_selfEntity; } // the player's character; stays after its death
    static lockstep::EntityHandle Followed() { return s_entity; }
    static bool IsSelf(lockstep::EntityHandle entity, sim::Frame* frame = nullptr); // null: the verified frame
    static bool IsFollow(lockstep::EntityHandle entity);
    static bool IsFollowSelf();
    // Whether this squad is allied with the player's own (isSelf) or with the followed entity's.
    static bool IsFlag(int flag, bool isSelf);
    static bool IsTeam() { return s_flag == s_selfFlag; } // the followed entity belongs to the player's squad
    static int SelfFlag() { return s_selfFlag; }          // the player's squad; -1: not known yet
    static int Flag() { return s_flag; }                  // the followed entity's squad
    static int GetEntityInput(bool isSelf);               // input slot of the player's or the followed entity; -1: none
    static bool OpenNewbieTip();                          // whether tips for beginners may be shown now
    static DuvFov* PlayerFov();                           // of the followed entity; null: it has none
    static void SetPlayerFov(DuvFov* fov);
    static void UpdateMainEntity(sim::Frame& frame, lockstep::EntityHandle entity); // raises OnUpdateCamera
    static void UpdatePlayerFov(sim::Frame& frame, lockstep::EntityHandle entity);
    static bool CheckInSelfScoutRange(sim::Frame& frame, lockstep::EntityHandle entity);
    static inline common::Event<sim::Frame&> OnUpdateCamera;          // the followed entity has changed
    static inline common::Event<lockstep::EntityHandle> OnSelfEntity; // the player's character was created or replaced

    // Spectating: watching other players.
    using Entities = std::vector<lockstep::EntityHandle>;
    // Whether other squads may be watched once no teammate is alive.
    static inline auto& IsWatchOther = common::PerBattle<bool>();
    static inline auto& TeamList = common::PerBattle<Entities>();     // allied with the followed entity
    static inline auto& OtherList = common::PerBattle<Entities>();    // all other players
    static inline auto& WatchedList = common::PerBattle<Entities>();  // already watched in the current round
    static inline auto& CanWatchList = common::PerBattle<Entities>(); // as of the last search for a player to watch

  protected: // called by the camera
    static void BecomeSelf(sim::Frame& frame, lockstep::EntityHandle entity);
    // Chooses the entity to follow. With findNext, it is another one than before: the killer, if the player may watch
    // them.
    static void ChooseFollowed(sim::Frame& frame, bool findNext, lockstep::EntityHandle killer);
    static void UpdateFlag(sim::Frame& frame);
    // False: there is no other character to watch.
    static bool StartWatching(sim::Frame& frame, lockstep::EntityHandle killer);
    static void WatchWinner(sim::Frame& frame);

  private:
    static void UpdateCanWatch(sim::Frame& frame);
    static void CanWatchAdd(sim::Frame& frame, lockstep::EntityHandle entity);
    static lockstep::EntityHandle GetNextFollowEntity(sim::Frame& frame);

    static inline auto& s_selfEntity = common::PerBattle<lockstep::EntityHandle>();
    static inline auto& s_entity = common::PerBattle<lockstep::EntityHandle>();
    static inline auto& s_selfFlag = common::PerBattle<int>(-1);
    static inline auto& s_flag = common::PerBattle<int>(-1);
    static inline auto& s_playerFov = common::PerBattle<engine::Ref<DuvFov>>();
    static inline auto& s_inWatching = common::PerBattle<bool>();
    static inline auto& s_watchFrom = common::PerBattle<lockstep::FixedVector2>();
};

} // namespace client
