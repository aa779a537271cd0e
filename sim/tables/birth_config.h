#pragma once
#include "common/enum_names.h"
#include "sim/model/game_model.h"
#include "sim/tables/table.h"

// A scene's mode, the lengths of its phases and the places where avatars start.
namespace sim {

enum class RebirthType : int32_t { None, Random, Fixed, SafeRandom, Initial };
ENUM_NAMES(RebirthType, None, Random, Fixed, SafeRandom, Initial)

struct BirthGroupData {
    int32_t Id = 0;
    std::string Name;
    FixedVector2 Center;
    std::vector<FixedVector2> Points; // world X and Z
    FixedVector2 UIPoint;
    RECORD(BirthGroupData, 0, Id, Name, Center, Points, UIPoint)

    bool IsNull() const { return Id == 0; }
    FixedVector2 Point(int32_t index) const { return Points.at(size_t(index)); }
};

// Found under the map's name, where the other tables of a scene are found under the scene's.
class BirthConfig : public SimAsset {
  public:
    FixedNum Length = 246; // of the map's edge
    sim::GameModel GameModel{};
    int32_t WaitTime = 300; // ticks
    int32_t BanInteractTime = 300;
    int32_t BanWaitTime = 100;
    bool m_IsAITraining = false;
    int32_t RebirthInterval = 180;
    sim::RebirthType RebirthType{};
    std::vector<BirthGroupData> Groups;
    TABLE(BirthConfig, Length, GameModel, WaitTime, BanInteractTime, BanWaitTime, m_IsAITraining, RebirthInterval,
          RebirthType, Groups)

    // Those in force, and these before any table was loaded.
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
    static const BirthGroupData& GetData(int32_t groupId); // all zero when there is none
    static FixedVector2 GetPoint(int32_t groupId, int32_t index);
    // Appends the groups, with safe only those in the poison circle; false when safe and there is no circle.
    static bool GetGroups(Frame& f, std::vector<const BirthGroupData*>& list, bool safe);
    // One draw each, among what isn't used yet; once all is used, the used list is emptied. Candidates: null or empty
    // for all groups. Simulation thread only.
    static int32_t GetRandomGroupId(Frame& f, std::vector<int32_t>& used,
                                    const std::vector<const BirthGroupData*>* candidates = nullptr);
    static int32_t GetRandomPointIndex(Frame& f, std::vector<int32_t>& used, int32_t groupId);
};

} // namespace sim
