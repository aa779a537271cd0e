#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <string>
#include <vector>

#include "common/enum_names.h"
#include "common/event.h"
#include "common/lasting.h"
#include "common/ordered_map.h"
#include "engine/scene/ref.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// What the views need to know of each player's character, gathered once per view update: who it is, where, and how
// the followed player's team sees it.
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
struct PlayerGrasslandData {
    glm::vec3 V3{0};
    float ViewRadius = 0;
};

struct RoomData {
    lockstep::EntityHandle Entity;
    int UserId = 0, AvatarId = 0;
    std::string Name, NickName; // as shown, and plain
    client::InvisibleType InvisibleType = InvisibleType::None;
    bool InScoutRange = false, IsFirstScout = false;             // of the followed squad; new there
    bool InSelfScoutRange = false, IsSelfFirstScout = false;     // of the followed player
    int Flag = 0;                                                // squad
    bool InCamera = false, InCamera2 = false, InCamera3 = false; // with ever smaller parts of the picture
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
    int Index = 0;       // within the squad
    bool IsSeen() const; // by the player, on the screen and as who he is

    // Null: no player's character.
    static RoomData* GetData(lockstep::EntityHandle entity);
    static RoomData* GetData(int userId); // below 0: the own user
    static inline auto& PlayerDict =
        common::PerBattle<common::OrderedMap<lockstep::EntityHandle, std::unique_ptr<RoomData>>>();
    static inline auto& MainData = common::PerBattle<RoomData*>(); // of the followed entity
    static inline auto& Teams = common::PerBattle<std::vector<PlayerPointData>>();
    static inline auto& Enemies =
        common::PerBattle<std::vector<PlayerPointData>>(); // the nearest to the followed one first
    static inline auto& PlayerGList = common::PerBattle<std::vector<PlayerGrasslandData>>();
    static inline auto& BeFoundList = common::PerBattle<std::vector<lockstep::EntityHandle>>(); // revealed to all
    static inline auto& InSelfScoutRangeCount = common::PerBattle<int>(); // enemies on the screen or near

    // Called by the follow camera.
    static RoomData* UpdateEntityData(lockstep::EntityHandle entity);
    static void UpdatePlayerData();
    static void UpdatePlayerPoints();
    static void UpdatePlayerGrassLand(sim::Frame& frame, const std::vector<lockstep::EntityHandle>& teams);
    static void UpdateVisibility(sim::Frame& frame); // last: who sees whom

    // The own character. The callback is told each time another entity becomes it.
    static void InitSelf(std::function<void(lockstep::EntityHandle)> callback);
    static void SetSelf(sim::Frame& frame, lockstep::EntityHandle entity);
    static bool HasSelf() { return s_hasSelf; }
    static bool SelfIsInit();
    static bool IsSelfDead();

    // On the screen; margins are parts of it, below 0 beyond the rim.
    static bool CheckInMainCamera(glm::vec3 point, float disX, float disY);
    static bool CheckInMainCamera2(glm::vec3 viewportPoint, float disX, float disY);
    static bool CheckInCamera2(glm::vec3 point) { return CheckInMainCamera(point, 0.02f, 0.02f); }
    static bool CheckInCamera3(glm::vec3 point) { return CheckInMainCamera(point, 0.05f, 0.03f); }

    static bool CheckInScoutRange(sim::Frame& frame, lockstep::EntityHandle entity,
                                  const std::vector<lockstep::EntityHandle>& teams);
    static client::InvisibleType UpdateTeamInvisibleType(sim::Frame& frame, lockstep::EntityHandle entity, bool hasFsm);
    static client::InvisibleType UpdateOtherInvisibleType(sim::Frame& frame,
                                                          const std::vector<lockstep::EntityHandle>& teams,
                                                          lockstep::EntityHandle entity, bool hasData);

    // room_data_aim.cpp: whom the player would hit.
    static std::vector<lockstep::EntityHandle> AimTargets(); // on the weapon's lines now, the nearest first
    // How far a shot gets before it meets an enemy.
    static lockstep::FixedNum GetNearDistanceByWeapon(sim::Frame& frame, lockstep::EntityHandle entity,
                                                      lockstep::FixedVector2 direction, lockstep::FixedNum range);
    static glm::vec2 GetNearestInCamera(bool isWeapon, float range); // where a tap aims; zero: nobody is there
    static glm::vec2 GetNearestInCamera3(glm::vec2 forward, float width, float length, lockstep::EntityHandle& target);
    static glm::vec2 GetNearEnemyDirection(sim::Frame& frame); // zero while one is on the screen

    // The first and the last step of finding out who sees whom: for houses, which open to the team, and for grass,
    // which parts around it.
    static inline common::Event<sim::Frame&, const std::vector<lockstep::EntityHandle>&> OnTeamMoved, OnTeamSeen;

    // Of the client's tables.
    static inline auto& MarksRobots = common::PerGame<bool>(); // with their level, in names
    static inline auto& GetShotRange =
        common::PerGame<std::function<lockstep::FixedNum(int avatarId)>>(); // none: shots aren't shown
    // Where the shape under the aim begins, within the shooter's space; none: at the shooter.
    static inline auto& GetIndicatorOffset =
        common::PerGame<std::function<lockstep::FixedVector3(sim::Frame&, lockstep::EntityHandle)>>();

    // Switches for tests.
    static bool IsTest() { return TempTest || s_isTest; }
    static void SetIsTest(bool on) { s_isTest = on; }
    static inline auto& TempTest = common::PerGame<bool>();
    static inline auto& AutoScout = common::PerGame<bool>();
    static inline auto& AutoRunning = common::PerGame<bool>();
    static bool AutoAim(); // shots of the own player find enemies wherever they are
    static void SetAutoAim(bool on) { s_autoAim = on; }
    static inline auto& SelfNickName = common::PerBattle<std::string>();

  private:
    static inline auto& s_selfEntity = common::PerBattle<lockstep::EntityHandle>();
    static inline auto& s_onSelfEntityChange = common::PerBattle<std::function<void(lockstep::EntityHandle)>>();
    static inline auto& s_hasSelf = common::PerBattle<bool>();
    static inline auto& s_isTest = common::PerGame<bool>();
    static inline auto& s_autoAim = common::PerGame<bool>();
};

} // namespace client
