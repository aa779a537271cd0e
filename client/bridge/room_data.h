#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/enum_names.h"
#include "common/ordered_map.h"
#include "engine/scene/ref.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// What views need to know of each player's character, updated with each view update: who and where it is, and how the
// followed player's team sees it (sight.h).
//     const RoomData* data = RoomData::GetData(entity);      if (data && data->InCamera) ...
// A record is deleted with its entity: don't keep it over frames.
namespace sim {
class Frame;
enum class CombatState : int32_t;
} // namespace sim
namespace client {

class BuildingView;
class RoundBuildingView;

// How visible a hiding character is to the followed player's team.
enum class InvisibleType : int32_t { None, TeamVisible, RangeVisible, Absolutely };
ENUM_NAMES(InvisibleType, None, TeamVisible, RangeVisible, Absolutely)

struct PlayerPointData {
    lockstep::EntityHandle Entity;
    lockstep::FixedVector2 Point;
    bool InCamera = false;
};

struct RoomData {
    lockstep::EntityHandle Entity;
    int UserId = 0, AvatarId = 0;
    std::string Name, NickName; // as displayed; without additions
    client::InvisibleType InvisibleType = InvisibleType::None;
    bool InScoutRange = false, IsFirstScout = false; // in the followed squad's scout range; just entered it
    // In the followed player's scout range while off the screen; just entered it.
    bool InSelfScoutRange = false, IsSelfFirstScout = false;
    int Flag = 0;                             // squad
    bool InCamera = false, InCamera2 = false; // on the screen or just outside it; on the screen, but not at its edge
    sim::CombatState State{};
    lockstep::FixedVector3 Point;
    lockstep::FixedNum ViewRadius;                    // 0: dead
    std::vector<engine::Ref<BuildingView>> Buildings; // that it is in or near
    std::vector<engine::Ref<RoundBuildingView>> RoundBuildings;
    bool InShotRange = false; // its shots are shown at the screen's edge; true in every second update at most
    int LastShotTick = 0;
    bool CanBeingScout = true;
    bool BeFound = false; // an enemy sees this teammate although it hides
    lockstep::FixedNum ViewBlockRadius;
    bool InBlindSpot = false;
    // Seen in spite of obstacles: this character by the followed player, or the followed player by an enemy.
    bool ViewBlockBeFound = false;
    bool IsDisguise = false;
    std::string PersonalizeModelName;
    int Index = 0;                                                        // within the squad
    bool IsInTheDark() const { return InBlindSpot && !ViewBlockBeFound; } // obstacles hide it from the followed player
    bool IsHidden() const { return IsInTheDark() || InvisibleType == client::InvisibleType::Absolutely; }
    bool IsSeen() const; // on the screen, neither hidden nor in disguise

    // Null: not a player's character.
    static RoomData* GetData(lockstep::EntityHandle entity);
    static RoomData* GetData(int userId); // below 0: the local user
    static RoomData* MainData();          // of the followed entity
    using Players = common::OrderedMap<lockstep::EntityHandle, std::unique_ptr<RoomData>>;
    static const Players& PlayerDict();
    static const std::vector<PlayerPointData>& Teams();
    static const std::vector<PlayerPointData>& Enemies();            // sorted by distance to the followed entity
    static const std::vector<lockstep::EntityHandle>& BeFoundList(); // revealed to all

    // Called by CameraFollow.
    static RoomData* UpdateEntityData(lockstep::EntityHandle entity);
    static void UpdatePlayerData();
    static void UpdatePlayerPoints();

    // The player's own character. The callback is called each time another entity becomes it.
    static void InitSelf(std::function<void(lockstep::EntityHandle)> callback);
    static bool SelfIsInit();
    static bool IsSelfDead();
};

} // namespace client
