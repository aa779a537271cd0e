#pragma once
#include <vector>

#include "common/event.h"
#include "common/lasting.h"
#include "engine/scene/ref.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

namespace sim {
class Frame;
}
namespace client {

class DuvFov;

// Who the player is and whom the battle's camera shows. Both are the same until the player dies, watches others, or the
// battle ends. Everybody asks for it by the camera's name: CameraFollow::Self(). Like all views it reads the verified
// frame: what a prediction makes up is never shown.
class FollowedEntity {
  public:
    static lockstep::EntityHandle Self() { return s_selfEntity; } // the player's character; stays after its death
    static lockstep::EntityHandle Followed() { return s_entity; }
    static bool IsSelf(lockstep::EntityHandle entity, sim::Frame* frame = nullptr); // null: the current one
    static bool IsFollow(lockstep::EntityHandle entity);
    static bool IsFollowSelf();
    static bool IsFlag(int flag, bool isSelf);            // on the side of that one
    static bool IsTeam() { return s_flag == s_selfFlag; } // a team-mate is followed, or the player
    static int SelfFlag() { return s_selfFlag; }          // -1: not known yet
    static int Flag() { return s_flag; }
    static int GetEntityInput(bool isSelf); // its player's index; -1: none
    static bool OpenNewbieTip();            // tips for beginners may show now
    static DuvFov* PlayerFov();             // of the followed entity; null: it has none
    static void SetPlayerFov(DuvFov* fov);
    static void UpdateMainEntity(sim::Frame& frame, lockstep::EntityHandle entity); // raises OnUpdateCamera
    static void UpdatePlayerFov(sim::Frame& frame, lockstep::EntityHandle entity);
    static bool CheckInSelfScoutRange(sim::Frame& frame, lockstep::EntityHandle entity);
    static inline common::Event<sim::Frame&> OnUpdateCamera;          // another one is followed
    static inline common::Event<lockstep::EntityHandle> OnSelfEntity; // the player got a character, or another one

    // Watching others. The lists are empty until they are asked for.
    using Entities = std::vector<lockstep::EntityHandle>;
    static inline auto& IsWatchOther = common::PerBattle<bool>(); // also other squads, once no team-mate is alive
    static inline auto& TeamList = common::PerBattle<Entities>();
    static inline auto& OtherList = common::PerBattle<Entities>(); // players by the followed one's squad
    static inline auto& WatchedList = common::PerBattle<Entities>();
    static inline auto& CanWatchList = common::PerBattle<Entities>();

  protected: // the camera tells what happens
    static void BecomeSelf(sim::Frame& frame, lockstep::EntityHandle entity);
    // Whom to show now. When somebody else is wanted, the killer if he may be watched.
    static void ChooseFollowed(sim::Frame& frame, bool findNext, lockstep::EntityHandle killer);
    static void UpdateFlag(sim::Frame& frame);
    static bool StartWatching(sim::Frame& frame, lockstep::EntityHandle killer); // false: there is nobody else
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
