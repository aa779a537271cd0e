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

// What the views need to know of each player's character, gathered once per view update: who it is, where, and how
// the followed player's team sees it, which sight.h finds out.
//     const RoomData* data = RoomData::GetData(entity);      if (data && data->InCamera) ...
// Records go with their entities: don't keep them over frames.
namespace sim {
class Frame;
enum class CombatState : int32_t;
} // namespace sim
namespace client {

class BuildingView;
class RoundBuildingView;

// How the followed player's team sees a character that hides.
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
    std::string Name, NickName; // as shown, and plain
    client::InvisibleType InvisibleType = InvisibleType::None;
    bool InScoutRange = false, IsFirstScout = false;         // of the followed squad; new there
    bool InSelfScoutRange = false, IsSelfFirstScout = false; // of the followed player
    int Flag = 0;                                            // squad
    bool InCamera = false, InCamera2 = false;                // nearly on the screen; not even at its rim
    sim::CombatState State{};
    lockstep::FixedVector3 Point;
    lockstep::FixedNum ViewRadius;                    // 0: dead
    std::vector<engine::Ref<BuildingView>> Buildings; // it is in or near
    std::vector<engine::Ref<RoundBuildingView>> RoundBuildings;
    bool InShotRange = false; // its shots are shown at the rim; every second update
    int LastShotTick = 0;
    bool CanBeingScout = true;
    bool BeFound = false; // an enemy sees this team-mate although it hides
    lockstep::FixedNum ViewBlockRadius;
    bool InBlindSpot = false;
    bool ViewBlockBeFound = false; // too close for the blind spot to help
    bool IsDisguise = false;
    std::string PersonalizeModelName;
    int Index = 0;                                                        // within the squad
    bool IsInTheDark() const { return InBlindSpot && !ViewBlockBeFound; } // where the followed player can't see
    bool IsHidden() const { return IsInTheDark() || InvisibleType == client::InvisibleType::Absolutely; }
    bool IsSeen() const; // by the player, on the screen and as who he is

    // Null: no player's character.
    static RoomData* GetData(lockstep::EntityHandle entity);
    static RoomData* GetData(int userId); // below 0: the own user
    static RoomData* MainData();          // of the followed entity
    using Players = common::OrderedMap<lockstep::EntityHandle, std::unique_ptr<RoomData>>;
    static const Players& PlayerDict();
    static const std::vector<PlayerPointData>& Teams();
    static const std::vector<PlayerPointData>& Enemies();            // the nearest to the followed one first
    static const std::vector<lockstep::EntityHandle>& BeFoundList(); // revealed to all

    // Called by the follow camera.
    static RoomData* UpdateEntityData(lockstep::EntityHandle entity);
    static void UpdatePlayerData();
    static void UpdatePlayerPoints();

    // The own character. The callback is told each time another entity becomes it.
    static void InitSelf(std::function<void(lockstep::EntityHandle)> callback);
    static bool SelfIsInit();
    static bool IsSelfDead();
};

} // namespace client
