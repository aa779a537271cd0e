#pragma once
#include "common/enum_names.h"
#include "sim/model/game_model.h"
#include "sim/tables/table.h"

// Game mode, phase durations and spawn points of a scene.
namespace sim {

enum class RebirthType : int32_t { None, Random, Fixed, SafeRandom, Initial };
ENUM_NAMES(RebirthType, None, Random, Fixed, SafeRandom, Initial)

struct BirthGroupData {
    int32_t Id = 0;
    std::string Name;
    FixedVector2 Center;
    std::vector<FixedVector2> Points; // X and Z in world space
    FixedVector2 UIPoint;
    RECORD(BirthGroupData, 0, Id, Name, Center, Points, UIPoint)

    bool IsNull() const { return Id == 0; }
    FixedVector2 Point(int32_t index) const { return Points.at(size_t(index)); }
};

// Found by SimulationSettings::MapName, as is ChallengeConfig. The other tables of a scene are the map's, unless there
// is one for that name, too. So a scene can have its own rules on another scene's map.
class BirthConfig : public SimAsset {
  public:
    FixedNum Length = 246; // edge length of the map
    sim::GameModel GameModel{};
    int32_t WaitTime = 300;        // in ticks
    int32_t BanInteractTime = 300; // in ticks
    int32_t BanWaitTime = 100;     // in ticks
    bool m_IsAITraining = false;
    int32_t RebirthInterval = 180; // in ticks
    sim::RebirthType RebirthType{};
    std::vector<BirthGroupData> Groups;
    TABLE(BirthConfig, Length, GameModel, WaitTime, BanInteractTime, BanWaitTime, m_IsAITraining, RebirthInterval,
          RebirthType, Groups)

    // Values of the current scene; the initial values apply until a table is loaded.
    static inline PerScene<FixedNum> Length1;
    static inline PerScene<sim::GameModel> GameModel1;
    static bool IsChallenge() { return GameModel1 == sim::GameModel::Challenge; }
    static inline PerScene<int32_t> WaitTime1{300};
    static inline PerScene<int32_t> BanInteractTime1{300};
    static inline PerScene<int32_t> BanWaitTime1{300};
    static inline PerScene<int32_t> RebirthInterval1{180};
    static inline PerScene<sim::RebirthType> RebirthType1;
    static inline PerScene<bool> IsAITraining;

    static void InitConfig(FrameCore& f);
    static const std::vector<BirthGroupData>& AllGroups();
    static const BirthGroupData& GetData(int32_t groupId); // all zero if not found
    static FixedVector2 GetPoint(int32_t groupId, int32_t index);
    // Appends the spawn groups; with `safe`, only those inside the poison circle. Returns false if `safe` is set and
    // there is no circle.
    static bool GetGroups(Frame& f, std::vector<const BirthGroupData*>& list, bool safe);
    // Draw an unused group or point at random, and clear the list of used ones once all are used. candidates: null or
    // empty means all groups. Simulation thread only.
    static int32_t GetRandomGroupId(Frame& f, std::vector<int32_t>& used,
                                    const std::vector<const BirthGroupData*>* candidates = nullptr);
    static int32_t GetRandomPointIndex(Frame& f, std::vector<int32_t>& used, int32_t groupId);
};

} // namespace sim
