#pragma once
#include <span>

#include "sim/tables/table.h"

// Loot qualities: weighted lists of props. Draws take the frame's generator: simulation thread only.
namespace sim {

// A prop and how much of it.
struct PropInfo {
    int32_t Id = 0;
    int32_t Val = 0;
};

struct QualityData {
    int32_t Id = 0;
    std::string Name;
    bool IsMutex = false; // no prop twice in a request, when the list is long enough
    std::string Weights;  // pairs (prop, weight) or triples (prop, weight, amount), as its reader expects
    RECORD(QualityData, 0, Id, Name, IsMutex, Weights)

    std::vector<int32_t> _weights; // parsed
};

class QualityConfig : public SimAsset {
  public:
    std::vector<QualityData> Qualities;
    TABLE(QualityConfig, Qualities)

    static void InitConfig(FrameCore& f);
    static const QualityData& GetQualityDataById(int32_t qualityId);

    static int32_t GetQualityId(Frame& f, std::span<const int32_t> pairs); // 0 when none can be drawn
    // Draws prop ids into the list until it has count of them.
    static void GetResourceByQuality(Frame& f, int32_t count, std::vector<int32_t>& list, const QualityData& data);
    static std::vector<int32_t> GetResourceByQualityId(Frame& f, int32_t count, int32_t qualityId);
    // Appends count props with their amounts; repeats are allowed.
    static void GetNewResourceByQualityId(Frame& f, int32_t count, int32_t qualityId, std::vector<PropInfo>& back);
    // Appends up to count props, until the list has limitCount.
    static void GetTempResourceByQualityId(Frame& f, std::vector<PropInfo>& list, int32_t count, int32_t qualityId,
                                           int32_t limitCount);
    // Appends one of the triples (prop, weight, amount); isMutex: and takes it out of them.
    static bool GetTemp(Frame& f, std::vector<PropInfo>& list, std::vector<int32_t>& triples, bool isMutex);
    static bool InTempPropInfo(const std::vector<PropInfo>& list, int32_t propId);
};

} // namespace sim
