#pragma once
#include <span>

#include "sim/tables/arguments.h"
#include "sim/tables/table.h"
#include "sim/tables/weapon_type.h"

// Avatars that players can choose, and settings that all avatars share.
namespace sim {

// Settings of the character controller.
struct MoveData {
    FixedNum Radius = FixedNum(2) / 5;
    FixedNum Radius2 = FixedNum(2) / 5;
    FixedNum MaxPenetration;
    FixedNum PenetrationCorrection;
    int32_t MaxContacts = 10;
    int32_t LayerMask = -1;
    FixedNum Acceleration = 52;
    FixedNum Braking = 52;
    FixedNum Acceleration2 = 1;
    FixedNum Angle = 90;
    RECORD(MoveData, 0, Radius, Radius2, MaxPenetration, PenetrationCorrection, MaxContacts, LayerMask, Acceleration,
           Braking, Acceleration2, Angle)
};

struct AvatarLaunchPointData {
    sim::WeaponType WeaponType{};
    FixedVector3 LaunchPoint;
    RECORD(AvatarLaunchPointData, 0, WeaponType, LaunchPoint)
};

struct AvatarData {
    int32_t Id = 0;
    std::string Name;
    int32_t DamageableId = 1;
    int32_t MoveId = 1;
    int32_t TotalRescuedTime = 150; // ticks that a rescue takes
    std::string FallDeductHealths;
    int32_t RescuedTime = 3; // number of possible rescues
    int32_t ReviveTime = 0;  // number of possible revivals
    int32_t RescuedHealth = 90;
    FixedNum FallSpeed = FixedNum::Half();
    int32_t FallHealth = 0;
    int32_t GhostHealth = 0;
    int32_t Vigor = 100;
    int32_t ConsumeVigor = 1;
    int32_t ReciverVigor = 166;
    FixedNum RunSpeed = FixedNum::Half();
    int32_t Mass = 0;
    FixedNum MoveSpeed;
    FixedNum RotateSpeed;
    FixedNum ViewRadius;
    FixedNum ViewBlockRadius;
    FixedNum ViewHeight = 12;
    FixedNum PickUpFactor = 1;
    FixedNum UseDrugFactor = 1;
    int32_t DefaultWeaponId = 0;
    std::string WeaponIds;
    std::string PropIds; // pairs of prop id and count
    FixedNum PropMaxRadius = 10;
    FixedNum PropMinRadius = 10;
    std::string ExtraProps; // props dropped at death: pairs of prop id and count
    std::string GraphId;
    FixedNum ScoutDistance = 4;
    FixedNum SeparationDistance = 6;
    FixedVector3 LaunchPoint;
    std::vector<AvatarLaunchPointData> LaunchPoints;
    int32_t AbilityId = 0;
    std::vector<AssetId> GOAPRootGUID;
    std::vector<AssetId> GOAPBbiGUID;
    FixedNum RangeThreshold = 1000;
    RECORD(AvatarData, 0, Id, Name, DamageableId, MoveId, TotalRescuedTime, FallDeductHealths, RescuedTime, ReviveTime,
           RescuedHealth, FallSpeed, FallHealth, GhostHealth, Vigor, ConsumeVigor, ReciverVigor, RunSpeed, Mass,
           MoveSpeed, RotateSpeed, ViewRadius, ViewBlockRadius, ViewHeight, PickUpFactor, UseDrugFactor,
           DefaultWeaponId, WeaponIds, PropIds, PropMaxRadius, PropMinRadius, ExtraProps, GraphId, ScoutDistance,
           SeparationDistance, LaunchPoint, LaunchPoints, AbilityId, GOAPRootGUID, GOAPBbiGUID, RangeThreshold)

    // Parsed from the text fields with the same names; GraphIds from GraphId.
    std::vector<int32_t> _FallDeductHealths;
    std::vector<ArgumentValue> _WeaponIds, _PropIds, _ExtraProps;
    std::vector<int32_t> GraphIds;

    // Asset ids for the bots' planner.
    const std::vector<AssetId>& RootGUIDs() const { return GOAPRootGUID; }
    const std::vector<AssetId>& BbiGUIDs() const { return GOAPBbiGUID; }
};

class AvatarConfig : public SimAsset {
  public:
    sim::MoveData MoveData;
    bool SignalRotate = true;
    bool m_ForceAIManaged = false;
    FixedNum RotateSpeed = 20;
    int32_t RepelTime = 3;
    int32_t GraphId = 0;
    FixedNum RescuedDistance;
    FixedNum MaxSpeed = 3000;
    int32_t CueInterval = 90;
    int32_t CueShowTime = 300;
    int32_t HeadIconMaxCount = 1;
    int32_t HeadFrameMaxCount = 1;
    int32_t HarmKeepTick = 300;
    int32_t PlaneId = 220003;
    std::vector<AvatarData> Avatars;
    TABLE(AvatarConfig, MoveData, SignalRotate, m_ForceAIManaged, RotateSpeed, RepelTime, GraphId, RescuedDistance,
          MaxSpeed, CueInterval, CueShowTime, HeadIconMaxCount, HeadFrameMaxCount, HarmKeepTick, PlaneId, Avatars)
    void Loaded(AssetRegistry& assets) override;

    static inline sim::MoveData MoveData1; // settings of the character controller
    static inline FixedNum MaxSpeed1;
    static inline FixedNum RescuedDistance1;
    static inline int32_t CueInterval1 = 0;
    static inline int32_t CueShowTime1 = 0;
    static inline int32_t HeadIconMaxCount1 = 0;
    static inline int32_t HeadFrameMaxCount1 = 0;
    static inline int32_t HarmKeepTick1 = 0;
    static int32_t GetRepelTime();
    static int32_t GetGraphId(); // state graph that every avatar runs
    static FixedNum RotateSpeed2();
    static bool SignalRotate2();
    static bool ForceAIManaged();

    static void InitConfig(FrameCore& f);
    static void InitConfig(const std::shared_ptr<AvatarConfig>& table); // for use without a frame
    static const AvatarData& GetAvatarData(int32_t id);
    static const std::vector<AvatarData>& RoleDict(); // all records, in table order
    static const std::vector<int32_t>& AvatarIds();
    // Start position of the avatar's shots with a weapon, in the avatar's local space.
    static const FixedVector3& GetLaunchPoint(int32_t avatarId, int32_t weaponId);

    // Initialises the components of a new or reset avatar from its record, including weapons, props, modifiers and
    // graphs.
    static void CreateAvatarInst(Frame& f, EntityHandle entity, const AvatarData& data, int32_t userId, int32_t level,
                                 int32_t skinId, int32_t deathBoxSkinId, int32_t killEffectId,
                                 std::span<const int32_t> propSkinIds, std::span<const int32_t> equipmentIds);
    static void InitAvatar(Frame& f, EntityHandle entity, const AvatarData& data,
                           std::span<const int32_t> equipmentIds);
};

} // namespace sim
