#pragma once
#include <span>

#include "sim/tables/table.h"

// Loot qualities: weighted lists of props. Drawing uses the frame's generator: simulation thread only.
namespace sim {

// A prop and its amount.
struct PropInfo {
    int32_t Id = 0;
    int32_t Val = 0;
};

struct QualityData {
    int32_t Id = 0;
    std::string Name;
    bool IsMutex = false; // a request returns each prop at most once, if the list has enough of them
    // pairs (prop, weight) or triples (prop, weight, amount), depending on the function that reads them
    std::string Weights;
    RECORD(QualityData, 0, Id, Name, IsMutex, Weights)

    std::vector<int32_t> _weights; // parsed from Weights
};

class QualityConfig : public SimAsset {
  public:
    std::vector<QualityData> Qualities;
    TABLE(QualityConfig, Qualities)

    static void InitConfig(FrameCore& f);
    static const QualityData& GetQualityDataById(int32_t qualityId);

    static int32_t GetQualityId(Frame& f, std::span<const int32_t> pairs); // 0 if nothing can be drawn
    // Draws prop ids until the list has `count` of them.
    static void GetResourceByQuality(Frame& f, int32_t count, std::vector<int32_t>& list, const QualityData& data);
    static std::vector<int32_t> GetResourceByQualityId(Frame& f, int32_t count, int32_t qualityId);
    // Appends `count` props with their amounts; a prop can repeat.
    static void GetNewResourceByQualityId(Frame& f, int32_t count, int32_t qualityId, std::vector<PropInfo>& back);
    // Appends up to `count` props, until the list has limitCount.
    static void GetTempResourceByQualityId(Frame& f, std::vector<PropInfo>& list, int32_t count, int32_t qualityId,
                                           int32_t limitCount);
    // Draws one of the triples (prop, weight, amount) and appends it. isMutex: also removes it from the triples.
    static bool GetTemp(Frame& f, std::vector<PropInfo>& list, std::vector<int32_t>& triples, bool isMutex);
    static bool InTempPropInfo(const std::vector<PropInfo>& list, int32_t propId);
};

} // namespace sim
