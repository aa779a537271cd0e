#pragma once
#include "client/tables/table.h"
#include "common/event.h"

namespace client {

struct GuideData {
    std::string key;
    int32_t KeyId = 0;     // 100 and its place in the list
    int32_t openStars = 0; // it comes when the player has that many
    std::string logKey;
    RECORD(GuideData, 0, key, openStars, logKey)
    bool IsNull() const { return key.empty(); }
};

// The lobby's guide: steps in order, each from a number of stars on. The scripts say which are done.
class GuideAssetConfig : public ClientTable<GuideAssetConfig> {
  public:
    bool openGuide = false;
    std::vector<GuideData> guideList;
    int32_t stars = 3; // shown after the guide's battle
    int32_t passExp = 40;
    RECORD(GuideAssetConfig, 0, openGuide, guideList, stars, passExp)
    static constexpr const char* Path = "Assets/Packages/Configs/GuideAssetConfig.asset";

    static const GuideData& GetData(const std::string& key); // of the last completed step for an empty key
    static std::string Type();                               // the last completed step, else the first one
    static std::string CurrType();                           // the step that is due
    static std::string NextType();
    static bool IsEnd();                     // nothing is due now
    static bool IsLast() { return IsEnd(); } // the same, for scripts
    static bool IsCompleted(const std::string& key);
    static bool IsBefore(std::string_view key, bool onlyBefore); // a step is to come; else also: it is the last one
    static inline common::Event<> StepDone;        // after "GuideIndexChange": what the guide shows may change
    static void SetIndex(int32_t id, bool isTold); // a step is completed
    static void SetCompleteIds(std::string_view ids, bool skip);
};

} // namespace client
