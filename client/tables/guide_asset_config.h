#pragma once
#include "client/tables/table.h"
#include "common/event.h"

namespace client {

struct GuideData {
    std::string key;
    int32_t KeyId = 0;     // index in the list + 100
    int32_t openStars = 0; // number of stars required
    std::string logKey;
    RECORD(GuideData, 0, key, openStars, logKey)
    bool IsNull() const { return key.empty(); }
};

// The lobby's tutorial: ordered steps, each requiring a number of stars. Scripts report the completed steps.
class GuideAssetConfig : public ClientTable<GuideAssetConfig> {
  public:
    bool openGuide = false;
    std::vector<GuideData> guideList;
    int32_t stars = 3; // shown after the tutorial battle
    int32_t passExp = 40;
    RECORD(GuideAssetConfig, 0, openGuide, guideList, stars, passExp)
    static constexpr const char* Path = "Assets/Packages/Configs/GuideAssetConfig.asset";

    static const GuideData& GetData(const std::string& key); // empty key: the last completed step
    static std::string Type();                               // the last completed step, or the first one
    static std::string CurrType();                           // the current step
    static std::string NextType();
    static bool IsEnd();                     // no step is available now
    static bool IsLast() { return IsEnd(); } // alias for scripts
    static bool IsCompleted(const std::string& key);
    // Whether the step comes after the last completed one; without onlyBefore, also true for that one.
    static bool IsBefore(std::string_view key, bool onlyBefore);
    static inline common::Event<> StepDone;        // raised after "GuideIndexChange", to update the tutorial's display
    static void SetIndex(int32_t id, bool isTold); // marks a step as completed
    static void SetCompleteIds(std::string_view ids, bool skip);
};

} // namespace client
